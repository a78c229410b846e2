// From a bare checkout to a verdict. The last line is "N passed, N failed".
import { buildHost, buildPages, generate } from "./build.mjs";
import { installPackages, prepareBrowser } from "./prepare.mjs";

installPackages();
await prepareBrowser();
await generate();
await Promise.all([buildHost(), buildPages()]);
const { runStaticChecks } = await import("./static-checks.mjs");
const { runTests } = await import("./run-tests.mjs");
verdict([await runStaticChecks(), runTests()]);

function verdict(results) {
  const passed = results.reduce((sum, result) => sum + result.passed, 0);
  const failed = results.reduce((sum, result) => sum + result.failed, 0);
  console.log(`${passed} passed, ${failed} failed`);
  process.exit(failed === 0 ? 0 : 1);
}
