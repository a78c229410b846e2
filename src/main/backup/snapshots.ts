import { mkdir, readdir, readFile, rename, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { SnapshotEntry, SnapshotReason } from "#bridge/backup.ts";
import { snapshotId } from "#bridge/requests.ts";
import { copyFolder, flushFolder, folderBytes, stampOf } from "#main/backup/disk.ts";
import { localDateOf } from "#main/backup/schedule.ts";
import type { BackupSettings } from "#main/backup/settings.ts";
import { newestFirst } from "#main/backup/store.ts";
import { openAtomicJsonFile } from "#main/files/atomic-json-file.ts";
import { isNotFound, retryWhileLocked } from "#main/files/locked.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { isContainedIn } from "#main/scheme/paths.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { fieldRefusal } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";

const DATABASE = "IndexedDB";
const MANIFEST = "snapshot.json";
const SNAPSHOTS_KEPT = 3;

const manifestSchema = z.object({ createdAt: z.string(), reason: z.string(), appVersion: z.string() });

interface SnapshotOptions {
  readonly settings: BackupSettings;
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "updateTerminalConfig">;
  readonly userData: string;
  /** The folder of the pages' storage, which may differ from the user-data folder. */
  readonly sessionData: string;
  readonly appVersion: string;
}

export type Snapshots = ReturnType<typeof createSnapshots>;

/** Raw copies of the database's folder. It can be copied or replaced only at the start, before a page locks it. */
export function createSnapshots({ settings, record, userData, sessionData, appVersion }: SnapshotOptions) {
  const snapshotFolder = join(userData, "snapshots");
  const databaseDirectory = join(sessionData, DATABASE);
  const incoming = `${databaseDirectory}.incoming`;
  const aside = `${databaseDirectory}.replaced`;
  let hasRestoreFailed = false;

  async function runSnapshotStartupTasks(): Promise<void> {
    // Before the settings are read: unreadable settings must not leave the till without its database.
    await finishInterruptedSwap();
    await removeUnfinishedSnapshots();

    const { pendingSnapshotRestore, lastBootAppVersion, lastSnapshotDate } = await settings.readBackupConfig();
    const today = localDateOf(new Date());
    if (pendingSnapshotRestore !== null) {
      await settings.updateBackupConfig({ pendingSnapshotRestore: null });
      await swapInSnapshot(pendingSnapshotRestore);
      return;
    }
    if (lastBootAppVersion === appVersion && lastSnapshotDate === today) return;
    if (lastBootAppVersion !== null) {
      await takeSnapshot(lastBootAppVersion === appVersion ? "first_launch_today" : "app_version_changed");
    }
    await settings.updateBackupConfig({ lastBootAppVersion: appVersion, lastSnapshotDate: today });
    await pruneSnapshots();
  }

  async function takeSnapshot(reason: SnapshotReason): Promise<void> {
    if (!(await isReadable(databaseDirectory))) return;
    const startedAt = performance.now();
    const folder = newSnapshotFolder();
    try {
      await copyFolder(databaseDirectory, join(folder, DATABASE));
      await writeManifest(folder, reason);
      logger.info("backup", "snapshot taken", { reason, ms: Math.round(performance.now() - startedAt) });
    } catch (error) {
      logger.error("backup", "snapshot failed", { reason, detail: reasonOf(error) });
      await removeFolder(folder).catch(() => {});
    }
  }

  async function listSnapshots(): Promise<SnapshotEntry[]> {
    const entries: SnapshotEntry[] = [];
    for (const name of await snapshotNames()) {
      const folder = join(snapshotFolder, name);
      try {
        const manifest = manifestSchema.parse(JSON.parse(await readFile(join(folder, MANIFEST), "utf8")));
        entries.push({ id: name, ...manifest, byteSize: await folderBytes(folder) });
      } catch {
        logger.warn("backup", "a snapshot directory has no readable manifest", { name });
      }
    }
    return entries.sort(newestFirst);
  }

  const snapshotNames = () =>
    readdir(snapshotFolder).catch((error: unknown) => {
      if (!isNotFound(error)) logger.warn("backup", "the snapshots could not be listed", { detail: reasonOf(error) });
      return [];
    });

  /** A snapshot that cannot be deleted now is tried again after the next one is taken. */
  async function pruneSnapshots(): Promise<void> {
    for (const { id } of (await listSnapshots()).slice(SNAPSHOTS_KEPT)) await deleteSnapshot(id).catch(() => {});
  }

  async function deleteSnapshot(name: string): Promise<void> {
    const folder = join(snapshotFolder, name);
    if (!isContainedIn(snapshotFolder, folder)) {
      throw fieldRefusal("id", "containment", "That is not a snapshot belonging to this terminal.");
    }
    // The manifest is deleted first, so that a half-deleted snapshot is never offered for a restore.
    await retryWhileLocked(() => rm(join(folder, MANIFEST), { force: true }));
    await removeFolder(folder);
    logger.info("backup", "snapshot deleted", { name });
  }

  async function queueSnapshotRestore(id: string): Promise<void> {
    if (!(await listSnapshots()).some((snapshot) => snapshot.id === id)) {
      throw fieldRefusal("id", "unknown", "That snapshot is no longer on this terminal.");
    }
    await settings.updateBackupConfig({ pendingSnapshotRestore: id });
    logger.info("backup", "snapshot restore queued for next boot");
  }

  /**
   * The live folder is only ever renamed, so `finishInterruptedSwap` finds a complete database after any interruption.
   */
  async function swapInSnapshot(id: string): Promise<void> {
    const source = join(snapshotFolder, id, DATABASE);
    if (!(await isReadable(source)) || !(await exists(join(snapshotFolder, id, MANIFEST)))) {
      logger.error("backup", "the queued snapshot is unreadable; the database was left alone", { id });
      hasRestoreFailed = true;
      return;
    }
    try {
      await removeFolder(incoming);
      await copyFolder(source, incoming);
      await recordRestore();
      if (await exists(databaseDirectory)) await move(databaseDirectory, aside);
      await move(incoming, databaseDirectory);
      await flushFolder(sessionData);
      logger.info("backup", "snapshot restored", { id });
    } catch (error) {
      logger.error("backup", "snapshot restore failed", { id, detail: reasonOf(error) });
      hasRestoreFailed = true;
    }
    await finishInterruptedSwap();
  }

  /** Records the time of the restore, from which the page learns that its data may be behind head office. */
  async function recordRestore(): Promise<void> {
    if (!(await record.readTerminalConfig())) return;
    await record.updateTerminalConfig({ snapshotRestoredAt: new Date().toISOString() });
  }

  async function finishInterruptedSwap(): Promise<void> {
    if (await exists(aside)) await ((await hasContent(databaseDirectory)) ? keepAsideAsSnapshot() : putAsideBack());
    // Left by a restore that failed or was cut off, which is not tried again.
    if (await exists(incoming)) hasRestoreFailed = true;
    await removeFolder(incoming);
  }

  async function putAsideBack(): Promise<void> {
    await removeFolder(databaseDirectory);
    await move(aside, databaseDirectory);
    await flushFolder(sessionData);
    logger.warn("backup", "a snapshot restore did not finish; the database was put back");
  }

  /** The replaced database may hold unsent work, so it is kept as a snapshot and the restore can be undone. */
  async function keepAsideAsSnapshot(): Promise<void> {
    const folder = newSnapshotFolder();
    // The manifest comes first here: a folder without one is removed at the next start, and this is the only copy.
    await writeManifest(folder, "before_restore");
    await move(aside, join(folder, DATABASE));
    await flushFolder(folder);
    logger.info("backup", "the replaced database was kept as a snapshot");
  }

  async function removeUnfinishedSnapshots(): Promise<void> {
    const names = await snapshotNames();
    for (const name of names.filter((one) => snapshotId.safeParse(one).success)) {
      const parts = await readdir(join(snapshotFolder, name)).catch(() => null);
      if (parts && !(parts.includes(MANIFEST) && parts.includes(DATABASE))) await deleteSnapshot(name).catch(() => {});
    }
  }

  const newSnapshotFolder = () => join(snapshotFolder, stampOf(new Date().toISOString()));

  async function writeManifest(folder: string, reason: SnapshotReason): Promise<void> {
    await mkdir(folder, { recursive: true });
    const revive = (value: unknown) => manifestSchema.parse(value);
    const file = openAtomicJsonFile({ path: join(folder, MANIFEST), revive, label: "snapshot", keepsCopy: false });
    await file.write({ createdAt: new Date().toISOString(), reason, appVersion });
  }

  return {
    snapshotFolder,
    runSnapshotStartupTasks,
    listSnapshots,
    deleteSnapshot,
    queueSnapshotRestore,
    hasRestoreFailed: () => hasRestoreFailed,
  };
}

const move = (from: string, to: string) => retryWhileLocked(() => rename(from, to));
const removeFolder = (folder: string) => retryWhileLocked(() => rm(folder, { recursive: true, force: true }));

const isReadable = async (folder: string) => (await readdir(folder).catch(() => null)) !== null;

// These two decide whether a database is removed, so only "not found" may count as missing.
const exists = async (path: string) => (await stat(path).catch(nullIfNotFound)) !== null;
const hasContent = async (folder: string) => Boolean((await readdir(folder).catch(nullIfNotFound))?.length);

function nullIfNotFound(error: unknown): null {
  if (isNotFound(error)) return null;
  throw error;
}
