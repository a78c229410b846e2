import * as nodeSteps from "node:fs/promises";
import { dirname } from "node:path";
import { isDiskFault, isNotFound, retryWhileLocked } from "#main/files/locked.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { appError, toAppError } from "#shared/errors.ts";
import { createQueue } from "#shared/utils/queue.ts";

/**
 * A small JSON file that survives a crash at any moment. The live file is only ever replaced whole; the version before
 * the latest write stays beside it (`.bak`) and is used when the live file is missing or damaged.
 */
interface AtomicJsonFile<T> {
  readonly path: string;
  /** Null when there is neither a live file nor a copy of it. */
  read(): Promise<T | null>;
  /** Completes once the record is the live file on disk; a failed write leaves the live file as it was. */
  write(record: T): Promise<void>;
  /** Removes the file and its copies, after the queued writes. */
  destroy(): Promise<void>;
}

interface AtomicJsonFileOptions<T> {
  readonly path: string;
  /** Turns the parsed content into the record, or throws when it does not accept it. */
  readonly revive: (value: unknown) => T;
  /** Names the file in log lines and failures. */
  readonly label: string;
  /** False for a file whose previous version must never be restored. */
  readonly keepsCopy?: boolean;
  /** The file system operations. Tests replace them with failing ones. */
  readonly steps?: FileSteps;
}
export type FileSteps = Pick<typeof nodeSteps, "readFile" | "open" | "copyFile" | "rename" | "mkdir" | "rm">;

type FileState<T> =
  | { readonly state: "readable"; readonly record: T }
  | { readonly state: "missing" }
  | { readonly state: "unreadable"; readonly reason: string };

export function openAtomicJsonFile<T>(options: AtomicJsonFileOptions<T>): AtomicJsonFile<T> {
  const { path, revive, label, keepsCopy = true, steps = nodeSteps } = options;
  const backup = `${path}.bak`;
  const temporary = `${path}.tmp`;
  const inTurn = createQueue();

  async function read(): Promise<T | null> {
    const live = await inspect(path);
    return live.state === "readable" ? live.record : inTurn(recover);
  }

  async function recover(): Promise<T | null> {
    // A write that was running during the first read may have repaired the file.
    const live = await inspect(path);
    if (live.state === "readable") return live.record;
    if (!keepsCopy) {
      if (live.state === "missing") return null;
      throw appError("INTERNAL_ERROR", `${label}: ${path} could not be read: ${live.reason}`);
    }

    if (live.state === "unreadable") {
      logger.error("config", `${label}: live file is unreadable, trying the backup`, { path, reason: live.reason });
    }
    const copy = await inspect(backup);
    if (live.state === "missing" && copy.state === "missing") return null;
    if (copy.state === "unreadable") {
      logger.error("config", `${label}: the backup is unreadable too`, { path: backup, reason: copy.reason });
    }
    if (copy.state !== "readable") {
      throw appError(
        "INTERNAL_ERROR",
        `${label}: neither ${path} nor its backup could be read. This file holds the terminal's identity, so it must not be silently recreated — restore it from a backup, or re-provision this terminal deliberately.`,
      );
    }
    const outcome =
      live.state === "missing"
        ? "live file missing, recovered from backup"
        : "recovered from backup; the live file will be rewritten";
    logger.warn("config", `${label}: ${outcome}`, { path });
    await replaceLiveFile(copy.record);
    return copy.record;
  }

  const write = (record: T): Promise<void> =>
    inTurn(async () => {
      // A damaged live file must not take the place of a good copy.
      const replaced = keepsCopy ? await inspect(path) : null;
      await replaceLiveFile(record, async () => {
        if (replaced?.state === "readable") await retryWhileLocked(() => steps.copyFile(path, backup));
      });
    });

  async function replaceLiveFile(record: T, keepCopy?: () => Promise<void>): Promise<void> {
    await writeFlushed(temporary, `${JSON.stringify(record, null, 2)}\n`);
    await keepCopy?.();
    await retryWhileLocked(() => steps.rename(temporary, path));
    await flushNames();
  }

  const writeFlushed = (file: string, text: string): Promise<void> =>
    retryWhileLocked(async () => {
      await steps.mkdir(dirname(file), { recursive: true });
      const opened = await steps.open(file, "w");
      try {
        await opened.writeFile(text, "utf8");
        await opened.sync();
      } finally {
        await opened.close();
      }
    });

  /**
   * A rename survives a power cut only once the folder is flushed. Windows cannot open folders; there, flushing the
   * renamed file also flushes the rename.
   */
  async function flushNames(): Promise<void> {
    try {
      const file = process.platform === "win32" ? await steps.open(path, "r+") : await steps.open(dirname(path), "r");
      try {
        await file.sync();
      } finally {
        await file.close();
      }
    } catch {}
  }

  async function inspect(file: string): Promise<FileState<T>> {
    let text: string;
    try {
      text = (await retryWhileLocked(() => steps.readFile(file, "utf8"))).trim();
    } catch (error) {
      if (isNotFound(error)) return { state: "missing" };
      if (isDiskFault(error)) return { state: "unreadable", reason: reasonOf(error) };
      // The content may be fine, so do not fall back to the older version.
      throw error;
    }
    if (text === "") return { state: "unreadable", reason: "the file is empty" };
    let value: unknown;
    try {
      value = JSON.parse(text);
    } catch {
      // The parser's own message quotes the file, which may hold secrets.
      return { state: "unreadable", reason: "the file is not valid JSON" };
    }
    try {
      return { state: "readable", record: revive(value) };
    } catch (error) {
      return { state: "unreadable", reason: toAppError(error).message };
    }
  }

  const destroy = (): Promise<void> =>
    inTurn(async () => {
      // The live file is removed last, so that an interruption leaves the newest version and never an older one.
      for (const file of [backup, temporary, path]) {
        await retryWhileLocked(() => steps.rm(file, { force: true }));
      }
      await flushNames();
      logger.warn("config", "store destroyed", { path });
    });

  return { path, read, write, destroy };
}
