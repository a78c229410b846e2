// The quick checks, to run every few minutes: format, lint, types and the unit tests that need no browser.
import { generate } from "./build.mjs";
import { installPackages } from "./prepare.mjs";
import { runTests } from "./run-tests.mjs";
import { runStaticChecks } from "./static-checks.mjs";

installPackages();
generate();
const checks = await runStaticChecks();
const tests = runTests(["domain"]);
const failed = checks.failed + tests.failed;
console.log(`${checks.passed + tests.passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);
