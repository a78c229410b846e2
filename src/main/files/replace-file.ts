import { open, rename, rm, writeFile } from "node:fs/promises";
import { retryWhileLocked } from "#main/files/locked.ts";

/** Writes through a temporary file: whatever happens, `target` holds the whole content or what it held before. */
export async function replaceFile(
  target: string,
  content: Uint8Array | AsyncIterable<Uint8Array>,
  temporary: { readonly path: string; readonly flags: "w" | "wx" },
): Promise<void> {
  try {
    const file = await open(temporary.path, temporary.flags);
    try {
      await writeFile(file, content);
      await file.sync();
    } finally {
      await file.close();
    }
    await retryWhileLocked(() => rename(temporary.path, target));
  } catch (error) {
    await rm(temporary.path, { force: true }).catch(() => {});
    throw error;
  }
}
