import { constants, copyFile, mkdir, open, readdir, stat, statfs } from "node:fs/promises";
import { join } from "node:path";
import type { ByteSource } from "#main/backup/format.ts";
import { retryWhileLocked } from "#main/files/locked.ts";

/** Formats an instant for use in a file name. */
export const stampOf = (instant: string): string => instant.replaceAll(/[:.]/g, "-");

interface OpenFile extends ByteSource {
  close(): Promise<void>;
}

export async function openForReading(path: string): Promise<OpenFile> {
  const { size } = await stat(path);
  const file = await open(path, "r");
  return {
    size,
    async read(offset, length) {
      const bytes = Buffer.allocUnsafe(length);
      let filled = 0;
      while (filled < length) {
        const { bytesRead } = await file.read(bytes, filled, length - filled, offset + filled);
        if (bytesRead === 0) break;
        filled += bytesRead;
      }
      return bytes.subarray(0, filled);
    },
    close: () => file.close(),
  };
}

export async function withFile<T>(path: string, use: (file: ByteSource) => Promise<T>): Promise<T> {
  const file = await openForReading(path);
  try {
    return await use(file);
  } finally {
    await file.close();
  }
}

/** The total size of the files under a folder. Unreadable entries count as 0. */
export async function folderBytes(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  let total = 0;
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) total += await folderBytes(path);
    else total += (await stat(path).catch(() => null))?.size ?? 0;
  }
  return total;
}

/** How much this user may still write to the folder's drive. Some virtual drives tell no size, which is no full one. */
export async function freeBytesOn(folder: string): Promise<number> {
  const { blocks, bavail, bsize } = await statfs(folder);
  return blocks === 0 ? Infinity : bavail * bsize;
}

/**
 * How much an upgrade needs that writes so many bytes of the database anew. The browser removes the old state only
 * afterwards: a database of 247 MB grew to 655.
 */
export const roomToRewrite = (bytes: number): number => 2 * bytes;

/** Resolves once the copy is flushed to disk. */
export async function copyFolder(source: string, target: string): Promise<void> {
  const entries = await readdir(source, { withFileTypes: true });
  await mkdir(target, { recursive: true });
  for (const entry of entries) {
    const [from, to] = [join(source, entry.name), join(target, entry.name)];
    if (entry.isDirectory()) await copyFolder(from, to);
    else {
      await retryWhileLocked(() => copyFile(from, to, constants.COPYFILE_FICLONE));
      await retryWhileLocked(() => flush(to, "r+"));
    }
  }
  await flushFolder(target);
}

/**
 * Flushes a folder's entries to disk. Windows and some network drives do not support this and rely on their journal.
 */
export const flushFolder = (folder: string): Promise<void> => flush(folder, "r").catch(() => {});

async function flush(path: string, mode: "r" | "r+"): Promise<void> {
  const file = await open(path, mode);
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}
