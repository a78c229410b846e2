// Runs the benchmarks, which print each figure beside a baseline from the same run and check it against its limit.
import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { installPackages, prepareBrowser, prepareTestTools, run } from "./prepare.mjs";
import { ROOT } from "./root.mjs";

installPackages();
await prepareBrowser();
prepareTestTools();
run("node", ["tools/build.mjs"]);

const folder = mkdtempSync(join(tmpdir(), "till-bench-"));
const waitsFile = join(folder, "waits.jsonl");
// The file exists before the run, so the read below succeeds even when no benchmark recorded a
// wait. `printWaits` then finds no lines and prints no table.
writeFileSync(waitsFile, "");
const { status } = spawnSync(
  join(ROOT, "node_modules", ".bin", "vitest"),
  ["run", "--config", "tests/bench/vitest.config.ts", "--root", ROOT, ...process.argv.slice(2)],
  {
    cwd: ROOT,
    stdio: "inherit",
    shell: process.platform === "win32",
    env: { ...process.env, BENCH_WAITS_FILE: waitsFile },
  },
);
printWaits(readFileSync(waitsFile, "utf8"));
rmSync(folder, { recursive: true });
// `status` is null when the run was ended by a signal or could not start, and that counts as a
// failure.
process.exit(status ?? 1);

/** Prints what tests/bench/waits.ts recorded, as a Markdown table for the README. */
function printWaits(lines) {
  const waits = new Map();
  for (const line of lines.split("\n").filter(Boolean)) {
    const wait = JSON.parse(line);
    // Lines about the same wait merge and later values win: `small: 40` on one line and `large:
    // 90` on another make one row.
    waits.set(wait.what, { ...waits.get(wait.what), ...wait });
  }
  if (waits.size === 0) return;

  // `any` fills the column of a shop size that has no figure of its own.
  const rows = [...waits.values()]
    .sort((a, b) => a.what.localeCompare(b.what))
    .map(({ what, any, small = any, large = any, limit }) => [what, ...[small, large, limit].map(duration)]);
  const head = ["what a person waits for", "small shop", "large shop", "limit"];
  const width = Math.max(...[head, ...rows].map(([what]) => what.length));
  // Nine dashes and a colon match the ten characters of a padded time, and the colon aligns the
  // column right.
  const rule = ["-".repeat(width), ...head.slice(1).map(() => `${"-".repeat(9)}:`)];
  for (const [what, ...times] of [head, rule, ...rows]) {
    console.log(`| ${[what.padEnd(width), ...times.map((time) => time.padStart(10))].join(" | ")} |`);
  }
}

function duration(ms) {
  if (ms === undefined) return "";
  // 9,400 prints as "9400 ms" and 12,400 as "12 s".
  return ms < 10_000 ? `${Math.round(ms)} ms` : `${Math.round(ms / 1000)} s`;
}
