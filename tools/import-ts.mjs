/*
 * Bundles a TypeScript module with its dependencies into one temporary file, imports that file and
 * deletes it, even when the import throws.
 */
import { randomUUID } from "node:crypto";
import { rm, writeFile, mkdir } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { ROOT } from "./root.mjs";

/** Imports a TypeScript source module, with its dependencies, into a tool. */
export async function importTs(path) {
  const { rolldown } = await import("rolldown");
  const bundle = await rolldown({ input: join(ROOT, path), platform: "node", external: /^node:/, logLevel: "warn" });
  const { output } = await bundle.generate({ format: "es", codeSplitting: false });
  const folder = join(ROOT, "node_modules", ".cache");
  // A new name for each call keeps parallel calls apart and prevents Node from answering with a
  // module it cached under the same URL.
  const file = join(folder, `${randomUUID()}.mjs`);
  await mkdir(folder, { recursive: true });
  await writeFile(file, output[0].code);
  try {
    return await import(pathToFileURL(file).href);
  } finally {
    await rm(file, { force: true });
  }
}
