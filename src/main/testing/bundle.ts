import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "rolldown";

/** Bundles one of our sources for a thread or a process of its own. Returns the bundle's path, in a new folder. */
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
