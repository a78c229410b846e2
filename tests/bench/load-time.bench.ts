/*
 * Bundles the domain once for Node, then imports the bundle in five fresh processes and checks the
 * fastest. A second import within one process would come from its module cache.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { rolldown } from "rolldown";
import { expect, test } from "vitest";

/** Both processes load the domain with all its checks before they show anything. It takes about 40 ms. */
test("the domain loads in under 150 ms", async () => {
  const folder = mkdtempSync(join(tmpdir(), "till-load-"));
  try {
    const file = join(folder, "load.mjs");
    const bundle = await rolldown({ input: "src/shared/load.ts", platform: "node" });
    await bundle.write({ file, format: "esm" });
    // With -e there is no script path, so the file's URL is argv[1].
    const script = `const start = performance.now(); await import(process.argv[1]); console.log(performance.now() - start);`;
    const measure = () =>
      Number(execFileSync(process.execPath, ["--input-type=module", "-e", script, pathToFileURL(file).href]));
    // The fastest run is the one least disturbed by other work on the machine.
    expect(Math.min(...Array.from({ length: 5 }, measure))).toBeLessThan(150);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
