import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ROOT } from "./root.mjs";

/** Runs the named test projects, or all of them, and returns how many tests passed and failed. */
export function runTests(projects = []) {
  const folder = mkdtempSync(join(tmpdir(), "till-tests-"));
  const report = join(folder, "report.json");
  const args = ["run", "--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const { status } = spawnSync(
    join(ROOT, "node_modules", ".bin", "vitest"),
    [...args, ...projects.flatMap((name) => ["--project", name])],
    { cwd: ROOT, stdio: "inherit", shell: process.platform === "win32" },
  );
  try {
    const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(readFileSync(report, "utf8"));
    // A file that does not load, or an error outside any test, fails the run without failing a test.
    return { passed, failed: status === 0 ? failed : Math.max(failed, 1) };
  } catch {
    return { passed: 0, failed: 1 };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
