import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "rolldown";

/** Bundles a source file to run in its own thread or process. Returns the bundle's path, in a new folder. */
export async function bundle(source: string, name = "program.cjs"): Promise<string> {
  const file = join(mkdtempSync(join(tmpdir(), "till-program-")), name);
  await build({
    input: source,
    platform: "node",
    external: /^node:/,
    logLevel: "warn",
    output: { file, format: "cjs", codeSplitting: false },
  });
  return file;
}
