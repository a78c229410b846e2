import { createHash } from "node:crypto";
import { access, constants, readdir, rm, stat, unlink } from "node:fs/promises";
import { basename, join, resolve } from "node:path";
import type { BackupFileEntry } from "#bridge/backup.ts";
import { flushFolder, stampOf, withFile } from "#main/backup/disk.ts";
import { readBackupKeyId } from "#main/backup/format.ts";
import { type BackupConfig, type BackupSettings, lastWrittenFirst } from "#main/backup/settings.ts";
import { isDriveFull, retryWhileLocked } from "#main/files/locked.ts";
import { replaceFile } from "#main/files/replace-file.ts";
import { logger } from "#main/log/logger.ts";
import { isContainedIn } from "#main/scheme/paths.ts";
import type { TerminalConfig } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { certainTime } from "#main/terminal/server-contact.ts";
import { PRODUCT_NAME } from "#shared/constants/build.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { AppError, fieldRefusal } from "#shared/errors.ts";
import { currentTime } from "#shared/utils/current-time.ts";

export const EXTENSION = ".kvbak";
/** Matches the backup file names of both editions, and captures the device code. */
const TILL_FILENAME = /^[a-z]+-([A-Z0-9]{1,6})-\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z\.kvbak$/;

export const filenameFor = (deviceCode: string, createdAt: string): string =>
  `${PRODUCT_NAME.toLowerCase()}-${deviceCode}-${stampOf(createdAt)}${EXTENSION}`;

interface ListedBackup {
  readonly entry: BackupFileEntry;
  /** The file could not be read just now. Its content may be fine. */
  readonly isTemporarilyUnreadable: boolean;
}

interface StoreOptions {
  readonly settings: BackupSettings;
  readonly record: Pick<TerminalRecord, "readTerminalConfig">;
}

export type BackupStore = ReturnType<typeof createBackupStore>;

/** The files in the backup folder. Pages refer to them by id, and an id resolves only to a path registered here. */
export function createBackupStore({ settings, record }: StoreOptions) {
  const pathsById = new Map<string, string>();

  function remember(path: string): string {
    const resolved = resolve(path);
    const id = createHash("sha256").update(resolved).digest("hex").slice(0, 16);
    pathsById.set(id, resolved);
    return id;
  }

  function pathOf(id: string): string {
    const path = pathsById.get(id);
    if (!path) throw fieldRefusal("id", "unknown", "That backup is no longer available on this terminal.");
    return path;
  }

  /** Runs a step on a backup's file. Where the file is not there any more, the failure says so. */
  async function withPathOf<T>(id: string, step: (path: string) => Promise<T>): Promise<T> {
    const path = pathOf(id);
    try {
      return await step(path);
    } catch (error) {
      if (await isThere(path)) throw error;
      throw fieldRefusal("id", "missing", `${basename(path)} cannot be reached. Connect its drive and try again.`);
    }
  }

  /** `undefined` when the folder cannot be read. */
  async function list({ folder, keyId }: BackupConfig): Promise<ListedBackup[] | undefined> {
    if (folder === null) return [];
    const names = await readdir(folder).catch(() => {
      logger.warn("backup", "backup folder could not be read");
    });
    if (!names) return undefined;
    const listed: ListedBackup[] = [];
    for (const name of names) if (name.endsWith(EXTENSION)) listed.push(await examine(join(folder, name), keyId));
    return listed.sort((a, b) => newestFirst(a.entry, b.entry));
  }

  async function examine(path: string, currentKeyId: string | null): Promise<ListedBackup> {
    const named = { id: remember(path), filename: basename(path) };
    try {
      return await withFile(path, async (file) => {
        const { createdAt, keyId } = await readBackupKeyId(file);
        const opensWithCurrentPassphrase = currentKeyId !== null && keyId === currentKeyId;
        return {
          entry: { ...named, byteSize: file.size, createdAt, opensWithCurrentPassphrase },
          isTemporarilyUnreadable: false,
        };
      });
    } catch (error) {
      logger.warn("backup", "a backup file could not be read", { filename: named.filename });
      const entry = { ...named, byteSize: 0, createdAt: "", opensWithCurrentPassphrase: false };
      return { entry, isTemporarilyUnreadable: !(error instanceof AppError) };
    }
  }

  async function deleteBackup(id: string): Promise<void> {
    const path = pathOf(id);
    const { folder } = await settings.readBackupConfig();
    if (folder === null || !isContainedIn(resolve(folder), path)) {
      const message = "That file is not in this terminal’s backup folder, so it will not be deleted from here.";
      throw fieldRefusal("id", "containment", message);
    }
    await withPathOf(id, () => retryWhileLocked(() => unlink(path)));
    pathsById.delete(id);
    logger.info("backup", "backup deleted", { filename: basename(path) });
  }

  /** Returns how many files it deleted. `incoming`: how many backups are about to be written. */
  async function applyRetention(incoming = 0): Promise<number> {
    const config = await settings.readBackupConfig();
    const terminal = await record.readTerminalConfig();
    let deleted = 0;
    for (const { id } of expiredOf((await list(config)) ?? [], config, terminal, incoming)) {
      try {
        await deleteBackup(id);
        deleted++;
      } catch {
        logger.warn("backup", "a backup could not be deleted during retention");
      }
    }
    if (deleted > 0) logger.info("backup", "retention removed old backups", { deleted });
    return deleted;
  }

  /**
   * Called when the drive of `otherFolder` is full. If the backups are on that drive too, it deletes those that would expire
   * once the next one is written.
   */
  async function makeRoomBeside(otherFolder: string): Promise<void> {
    const { folder } = await settings.readBackupConfig();
    if (folder !== null && (await stat(folder)).dev === (await stat(otherFolder)).dev) await applyRetention(1);
  }

  /**
   * The file gets its final name only when it is complete and flushed. Returns its size. On a full drive, the backups that
   * would expire once this one is written are deleted first, and `contentOf` is called again.
   */
  async function writeBackupFile(folder: string, filename: string, contentOf: () => AsyncIterable<Uint8Array>) {
    const target = join(folder, filename);
    await settings.noteWriting(filename);
    const write = () => replaceFile(target, contentOf(), { path: `${target}.tmp`, flags: "w" });
    try {
      await removeLeftovers(folder, filename);
      await write().catch(async (error: unknown) => {
        if (!isDriveFull(error) || (await applyRetention(1)) === 0) throw error;
        await write();
      });
      await flushFolder(folder);
      remember(target);
      return (await stat(target)).size;
    } catch (error) {
      // Its drive may have been pulled out meanwhile.
      await requireWritable(folder);
      if (!isDriveFull(error)) throw error;
      const message = `The drive of the backup folder is full. Keep fewer backups, or choose another folder than ${folder}.`;
      throw fieldRefusal("folder", "full", message);
    }
  }

  return {
    remember,
    withPathOf,
    listBackups: async (config: BackupConfig) => (await list(config))?.map(({ entry }) => entry),
    writeBackupFile,
    deleteBackup,
    applyRetention,
    makeRoomBeside,
  };
}

/** Deletes what this till left when it was killed in the middle of a backup: each is as large as a backup. */
async function removeLeftovers(folder: string, filename: string): Promise<void> {
  const deviceCodeOf = (name: string) => TILL_FILENAME.exec(name)?.[1];
  for (const name of await readdir(folder)) {
    const unfinished = name.replace(/\.tmp$/, "");
    const deviceCode = deviceCodeOf(unfinished);
    if (unfinished === name || unfinished === filename || !deviceCode) continue;
    if (deviceCode === deviceCodeOf(filename)) await rm(join(folder, name)).catch(() => {});
  }
}

/**
 * Returns the folder if a backup can be written to it. A missing folder is not recreated: if it was on a mounted drive,
 * the backups would silently go to this computer's own disk.
 */
export async function requireBackupFolder({ folder }: BackupConfig): Promise<string> {
  if (folder === null) throw fieldRefusal("folder", "required", "Choose a folder for backups before taking one.");
  await requireWritable(folder);
  return folder;
}

const isThere = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

async function requireWritable(folder: string): Promise<void> {
  try {
    await access(join(folder, "/"), constants.W_OK);
  } catch {
    const message = `The backup folder cannot be reached. Connect its drive, or choose another folder than ${folder}.`;
    throw fieldRefusal("folder", "unreachable", message);
  }
}

export const newestFirst = (a: { readonly createdAt: string }, b: { readonly createdAt: string }): number =>
  Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt);

/**
 * Returns this till's backups that are too old or exceed the count, but never its newest. Their order is the one in which
 * they were written, because the clock that dated them may have been wrong.
 */
function expiredOf(
  listed: readonly ListedBackup[],
  config: BackupConfig,
  terminal: TerminalConfig | null,
  incoming: number,
): BackupFileEntry[] {
  const { keepCount, deleteAfterDays } = config.retention;
  const deviceCode = terminal?.identity?.deviceCode;
  const isOwn = ({ entry }: ListedBackup) => (TILL_FILENAME.exec(entry.filename)?.[1] ?? deviceCode) === deviceCode;
  const compare = lastWrittenFirst(config);
  const own = listed.filter(isOwn).sort((a, b) => compare(a.entry.filename, b.entry.filename));

  const cutOff = certainTime(terminal) - deleteAfterDays * DAY_MS;
  const timeOf = ({ entry }: ListedBackup) => Date.parse(entry.createdAt);
  const isUnreadable = (file: ListedBackup) => Number.isNaN(timeOf(file));
  // A clock that is behind dates a new file before older ones, so the dates of those count too.
  const recent = own.filter((file, at) => isUnreadable(file) || own.slice(at).some((one) => timeOf(one) >= cutOff));
  // Where the order was not noted, a file dated in the future may be older than the others.
  const newest = own.find((file) => timeOf(file) <= currentTime()) ?? own.find((file) => !isUnreadable(file));
  const kept = new Set([newest, ...recent.slice(0, keepCount - incoming)]);
  return own.filter((file) => !kept.has(file) && !file.isTemporarilyUnreadable).map(({ entry }) => entry);
}
