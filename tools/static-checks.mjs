import { spawn } from "node:child_process";
import { join } from "node:path";
import { ROOT } from "./root.mjs";

const CHECKS = [
  ["format", ["oxfmt", "--check"]],
  ["lint", ["oxlint"]],
  ["types of the host", ["tsc", "-p", "tsconfig.host.json"]],
  ["types of the pages", ["tsc", "-p", "tsconfig.pages.json"]],
];

/** Runs every check in parallel, and returns those that failed. */
export async function runStaticChecks() {
  const results = await Promise.all(CHECKS.map(([name, [tool, ...args]]) => check(name, tool, args)));
  return { passed: results.filter(Boolean).length, failed: results.filter((passed) => !passed).length };
}

function check(name, tool, args) {
  return new Promise((resolve) => {
    const child = spawn(join(ROOT, "node_modules", ".bin", tool), args, {
      cwd: ROOT,
      shell: process.platform === "win32",
    });
    let output = "";
    child.stdout.on("data", (text) => (output += text));
    child.stderr.on("data", (text) => (output += text));
    child.on("close", (code) => {
      console.log(code === 0 ? `✓ ${name}` : `✗ ${name}\n${output}`);
      resolve(code === 0);
    });
  });
}
