// Prepares a fresh checkout and runs all checks and tests. The last line is "N passed, N failed".
import { join } from "node:path";
import { installPackages, prepareBrowser, prepareTestTools, run } from "./prepare.mjs";
import { ROOT } from "./root.mjs";

installPackages();
await prepareBrowser();
prepareTestTools();
// Runs in a separate process, because a production build would put this process and the tests in production mode too.
run("node", ["tools/build.mjs"]);
// Otherwise the first test files that need this edition would each build it.
run("node", ["tools/build.mjs", "PK", join(ROOT, "build", "PK")]);
const { runStaticChecks } = await import("./static-checks.mjs");
const { runTests } = await import("./run-tests.mjs");
verdict([await runStaticChecks(), runTests()]);

function verdict(results) {
  const passed = results.reduce((sum, result) => sum + result.passed, 0);
  const failed = results.reduce((sum, result) => sum + result.failed, 0);
  console.log(`${passed} passed, ${failed} failed`);
  process.exit(failed === 0 ? 0 : 1);
}
