import { mkdir, readdir, readFile, rename, rm, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { isSoundCopy, type SnapshotEntry, type SnapshotReason } from "#bridge/backup.ts";
import type { AcceptedRequestOf, AppInfo } from "#bridge/contract.ts";
import { snapshotId } from "#bridge/requests.ts";
import { copyFolder, flushFolder, folderBytes, freeBytesOn, roomToRewrite, stampOf } from "#main/backup/disk.ts";
import { isDriveFull } from "#main/backup/full-drive.ts";
import { localDateOf } from "#main/backup/schedule.ts";
import { type BackupConfig, type BackupSettings, lastWrittenFirst } from "#main/backup/settings.ts";
import { newestFirst } from "#main/backup/store.ts";
import { openAtomicJsonFile } from "#main/files/atomic-json-file.ts";
import { isNotFound, retryWhileLocked } from "#main/files/locked.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import { isContainedIn } from "#main/scheme/paths.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { appError, fieldRefusal } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { currentInstant, currentTime } from "#shared/utils/current-time.ts";

export const DATABASE = "IndexedDB";
const MANIFEST = "snapshot.json";
const SNAPSHOTS_KEPT = 3;
/** What the day's work, the log and the browser need besides the database. */
const SPARE_BYTES = 200 * 1024 * 1024;

const manifestSchema = z.object({
  createdAt: z.string(),
  reason: z.string(),
  appVersion: z.string(),
  holdsUnsentWork: z.boolean().default(false),
});
type Manifest = z.output<typeof manifestSchema>;

interface SnapshotOptions {
  readonly settings: BackupSettings;
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "updateTerminalConfig">;
  readonly userData: string;
  /** The folder of the pages' storage, which may differ from the user-data folder. */
  readonly sessionData: string;
  readonly appVersion: string;
  readonly freeBytes?: typeof freeBytesOn;
}

export type Snapshots = ReturnType<typeof createSnapshots>;

/** Raw copies of the database's folder. It can be copied or replaced only at the start, before a page locks it. */
export function createSnapshots(options: SnapshotOptions) {
  const { settings, record, userData, sessionData, appVersion, freeBytes = freeBytesOn } = options;
  const snapshotFolder = join(userData, "snapshots");
  const databaseDirectory = join(sessionData, DATABASE);
  const incoming = `${databaseDirectory}.incoming`;
  const aside = `${databaseDirectory}.replaced`;
  let hasRestoreFailed = false;
  /** The snapshot that was restored at this start. */
  let restored: string | undefined;
  /** The snapshot that a page has found sound at this start. */
  let opened: string | undefined;

  async function runSnapshotStartupTasks(): Promise<void> {
    // Before the settings are read: unreadable settings must not leave the till without its database.
    await finishInterruptedSwap();
    await removeUnfinishedSnapshots();

    const config = await settings.readBackupConfig();
    const { pendingSnapshotRestore, lastBootAppVersion, lastSnapshotDate } = config;
    const today = localDateOf(new Date(currentTime()));
    if (pendingSnapshotRestore !== null) {
      await settings.updateBackupConfig({
        pendingSnapshotRestore: null,
        restoredSnapshot: pendingSnapshotRestore,
      });
      await swapInSnapshot(pendingSnapshotRestore, config);
      return;
    }
    // The page does not open on a full drive, and these copies may be what fills it.
    if (await isDriveFull(sessionData, freeBytes)) {
      if (config.unopenedSnapshot !== null) await deleteSnapshot(config.unopenedSnapshot).catch(() => {});
      await pruneSnapshots(1);
    }
    if (lastBootAppVersion === appVersion && lastSnapshotDate === today) return;
    // Until a page has opened the data, nothing changes in it. A copy that was cut off is gone again.
    const isCopied = (await snapshotNames()).some((name) => name === config.unopenedSnapshot);
    if (lastBootAppVersion !== null && !isCopied) {
      await takeSnapshot(lastBootAppVersion === appVersion ? "first_launch_today" : "app_version_changed");
    }
    await settings.updateBackupConfig({ lastBootAppVersion: appVersion, lastSnapshotDate: today });
  }

  async function takeSnapshot(reason: SnapshotReason): Promise<void> {
    if (!(await isReadable(databaseDirectory))) return;
    // The older ones give way to an upgrade, or the till would not open.
    if (reason === "app_version_changed" && !(await hasRoomToCopy(databaseDirectory))) await pruneSnapshots(1);
    if (!(await hasRoomToCopy(databaseDirectory))) {
      logger.error("backup", "the disk has no room for a snapshot", { reason });
      return;
    }
    const startedAt = performance.now();
    const folder = await newSnapshotFolder();
    try {
      await copyFolder(databaseDirectory, join(folder, DATABASE));
      await settings.updateBackupConfig({ unopenedSnapshot: basename(folder) });
      await writeManifest(folder, newManifest(reason));
      logger.info("backup", "snapshot taken", { reason, ms: Math.round(performance.now() - startedAt) });
    } catch (error) {
      logger.error("backup", "snapshot failed", { reason, detail: reasonOf(error) });
      await removeFolder(folder).catch(() => {});
    }
  }

  /** A page has opened the live data, so the copy of it is sound, and older ones may go. */
  async function noteOpened(): Promise<void> {
    const { unopenedSnapshot, restoredSnapshot } = await settings.readBackupConfig();
    if (unopenedSnapshot === null) return;
    opened = unopenedSnapshot;
    await settings.updateBackupConfig({
      unopenedSnapshot: null,
      restoredSnapshot: restoredSnapshot === unopenedSnapshot ? restoredSnapshot : null,
    });
    await pruneSnapshots();
  }

  /** The live data could not be upgraded after all. The copy of it is no better, unless a later try succeeds. */
  async function noteDamaged(): Promise<void> {
    if (opened) await settings.updateBackupConfig({ unopenedSnapshot: opened });
  }

  /** If the copy took the room that an upgrade of the database needs, the till would not open. */
  async function hasRoomToCopy(database: string, { isUpgraded = true } = {}): Promise<boolean> {
    const size = await folderBytes(database);
    const needed = size + (isUpgraded ? roomToRewrite(size) : 0) + SPARE_BYTES;
    return (await freeBytes(sessionData)) >= needed;
  }

  async function hasRoomToRestore(id: string): Promise<boolean> {
    const folder = join(snapshotFolder, id);
    const isUpgraded = (await readManifest(folder)).appVersion !== appVersion;
    return hasRoomToCopy(join(folder, DATABASE), { isUpgraded });
  }

  /** The one taken last comes first, whatever the clock said. */
  async function listSnapshots(): Promise<SnapshotEntry[]> {
    const config = await settings.readBackupConfig();
    const compare = lastWrittenFirst(config);
    const entries: SnapshotEntry[] = [];
    for (const name of await snapshotNames()) {
      const folder = join(snapshotFolder, name);
      try {
        const manifest = await readManifest(folder);
        const isUnopened = name === config.unopenedSnapshot;
        entries.push({
          id: name,
          ...manifest,
          ...(isUnopened && { reason: "damaged" }),
          byteSize: await folderBytes(folder),
        });
      } catch {
        logger.warn("backup", "a snapshot directory has no readable manifest", { name });
      }
    }
    return entries.sort((a, b) => compare(a.id, b.id) || newestFirst(a, b));
  }

  const snapshotNames = () =>
    readdir(snapshotFolder).catch((error: unknown) => {
      if (!isNotFound(error)) logger.warn("backup", "the snapshots could not be listed", { detail: reasonOf(error) });
      return [];
    });

  /**
   * Keeps the newest, and those with unsent work. What could not be opened makes no other one go. A snapshot that cannot be
   * deleted now is tried again after the next one is taken.
   */
  async function pruneSnapshots(keep = SNAPSHOTS_KEPT): Promise<void> {
    const { restoredSnapshot } = await settings.readBackupConfig();
    let sound = 0;
    for (const { id, reason, holdsUnsentWork } of await listSnapshots()) {
      if (sound >= keep && !holdsUnsentWork && id !== restoredSnapshot) await deleteSnapshot(id).catch(() => {});
      if (reason !== "damaged") sound++;
    }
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

  async function queueSnapshotRestore({
    id,
    ...replaced
  }: AcceptedRequestOf<"backup:restore-snapshot">): Promise<void> {
    if (!(await listSnapshots()).some((snapshot) => snapshot.id === id)) {
      throw fieldRefusal("id", "unknown", "That snapshot is no longer on this terminal.");
    }
    if (!(await hasRoomToRestore(id))) {
      throw appError("STORAGE_UNAVAILABLE", "ENOSPC: the disk has no room to restore a snapshot.");
    }
    await settings.updateBackupConfig({ pendingSnapshotRestore: id, ...replaced });
    logger.info("backup", "snapshot restore queued for next boot");
  }

  /**
   * The live folder is only ever renamed, so `finishInterruptedSwap` finds a complete database after any interruption.
   */
  async function swapInSnapshot(id: string, { unopenedSnapshot, replacesDamage }: BackupConfig): Promise<void> {
    const source = join(snapshotFolder, id, DATABASE);
    if (!(await isReadable(source)) || !(await exists(join(snapshotFolder, id, MANIFEST)))) {
      logger.error("backup", "the queued snapshot is unreadable; the database was left alone", { id });
      hasRestoreFailed = true;
      return;
    }
    try {
      // This copy equals the replaced database, which is kept.
      if (unopenedSnapshot !== null && unopenedSnapshot !== id) await deleteSnapshot(unopenedSnapshot);
      if (!(await hasRoomToRestore(id))) throw new Error("The disk has no room for it.");
      await removeFolder(incoming);
      await copyFolder(source, incoming);
      await recordRestore(replacesDamage);
      if (await exists(databaseDirectory)) await move(databaseDirectory, aside);
      await move(incoming, databaseDirectory);
      await flushFolder(sessionData);
      logger.info("backup", "snapshot restored", { id });
    } catch (error) {
      logger.error("backup", "snapshot restore failed", { id, detail: reasonOf(error) });
      hasRestoreFailed = true;
    }
    await finishInterruptedSwap();
    if (hasRestoreFailed) return;
    restored = id;
    await settings.updateBackupConfig({ unopenedSnapshot: id });
    // The restored database holds the same unsent work and sends it, so the snapshot is no longer the only copy.
    await changeManifest(id, { holdsUnsentWork: false });
  }

  /**
   * For when the browser has deleted the live data. Marks the newest sound snapshot as the only copy of unsent work, and
   * returns whether there is one.
   */
  async function keepNewestSnapshot(): Promise<boolean> {
    const { unopenedSnapshot } = await settings.readBackupConfig();
    // It was copied from, or to, the data that is damaged now.
    const damaged = unopenedSnapshot ?? restored;
    if (damaged) await changeManifest(damaged, { reason: "damaged" }).catch(() => {});
    await settings.updateBackupConfig({ unopenedSnapshot: null });
    const newest = (await listSnapshots()).find(isSoundCopy);
    if (newest) await changeManifest(newest.id, { holdsUnsentWork: true });
    return newest !== undefined;
  }

  async function changeManifest(id: string, change: Partial<Manifest>): Promise<void> {
    const folder = join(snapshotFolder, id);
    await writeManifest(folder, { ...(await readManifest(folder)), ...change });
  }

  /** Records the time of the restore, from which the page learns that its data may be behind head office. */
  async function recordRestore(replacesDamage: boolean): Promise<void> {
    if (!(await record.readTerminalConfig())) return;
    await record.updateTerminalConfig({
      snapshotRestoredAt: currentInstant(),
      // Somebody who replaces sound data knows what it holds. After damage, the page finds out whether work is missing.
      ...(!replacesDamage && { lastWrite: undefined }),
    });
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
    const { replacesUnsentWork, replacesDamage } = await settings
      .readBackupConfig()
      .catch(() => ({ replacesUnsentWork: true, replacesDamage: false }));
    const folder = await newSnapshotFolder();
    // The manifest comes first here: a folder without one is removed at the next start, and this is the only copy.
    await writeManifest(folder, newManifest(replacesDamage ? "damaged" : "before_restore", replacesUnsentWork));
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

  async function newSnapshotFolder(): Promise<string> {
    const name = stampOf(currentInstant());
    await settings.noteWriting(name).catch((error: unknown) => {
      logger.warn("backup", "the order of the snapshots could not be noted", { detail: reasonOf(error) });
    });
    return join(snapshotFolder, name);
  }

  const newManifest = (reason: SnapshotReason, holdsUnsentWork = false): Manifest => ({
    createdAt: currentInstant(),
    reason,
    appVersion,
    holdsUnsentWork,
  });

  async function writeManifest(folder: string, manifest: Manifest): Promise<void> {
    await mkdir(folder, { recursive: true });
    await manifestFile(folder).write(manifest);
  }

  return {
    snapshotFolder,
    runSnapshotStartupTasks,
    listSnapshots,
    deleteSnapshot,
    queueSnapshotRestore,
    noteOpened,
    noteDamaged,
    keepNewestSnapshot,
    /** Empty unless a snapshot was to be restored at this start. */
    restoreOutcome: (): Pick<AppInfo, "snapshotRestored"> =>
      hasRestoreFailed || restored ? { snapshotRestored: !hasRestoreFailed } : {},
  };
}

const readManifest = async (folder: string): Promise<Manifest> =>
  manifestSchema.parse(JSON.parse(await readFile(join(folder, MANIFEST), "utf8")));

const manifestFile = (folder: string) =>
  openAtomicJsonFile({
    path: join(folder, MANIFEST),
    revive: (value) => manifestSchema.parse(value),
    label: "snapshot",
    keepsCopy: false,
  });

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
