// The benchmarks: each figure beside a baseline from the same run, and the limits that they must keep.
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { installPackages, prepareBrowser, prepareTestTools, run } from "./prepare.mjs";
import { ROOT } from "./root.mjs";

installPackages();
await prepareBrowser();
prepareTestTools();
run("node", ["tools/build.mjs"]);
const { status } = spawnSync(
  join(ROOT, "node_modules", ".bin", "vitest"),
  ["run", "--config", "tests/bench/vitest.config.ts", "--root", ROOT, ...process.argv.slice(2)],
  { cwd: ROOT, stdio: "inherit", shell: process.platform === "win32" },
);
process.exit(status ?? 1);
