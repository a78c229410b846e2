// From a bare checkout to a verdict. The last line is "N passed, N failed".
import { installPackages, prepareBrowser, prepareTestTools, run } from "./prepare.mjs";

installPackages();
await prepareBrowser();
prepareTestTools();
// A process of its own: building pages for production would make this one, and the tests after it, production too.
run("node", ["tools/build.mjs"]);
const { runStaticChecks } = await import("./static-checks.mjs");
const { runTests } = await import("./run-tests.mjs");
verdict([await runStaticChecks(), runTests()]);

function verdict(results) {
  const passed = results.reduce((sum, result) => sum + result.passed, 0);
  const failed = results.reduce((sum, result) => sum + result.failed, 0);
  console.log(`${passed} passed, ${failed} failed`);
  process.exit(failed === 0 ? 0 : 1);
}
