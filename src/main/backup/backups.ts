/*
 * Builds the backup services around one shared settings object and adds the operations that need
 * several of them at once. The settings come first because the others read them; the store goes to
 * the writer and the reader, and the snapshots to the record of data loss. A caller gets the
 * single services together with combined calls for the state, the dialogs, the end of transfers
 * and the start of the app.
 */
import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import type { BackupState } from "#bridge/backup.ts";
import type { Argon2 } from "#main/auth/argon2.ts";
import { createDataLossRecord } from "#main/backup/data-loss.ts";
import { folderBytes, type freeBytesOn } from "#main/backup/disk.ts";
import { createBackupReader } from "#main/backup/reader.ts";
import { createBackupScheduler, nextScheduledAt } from "#main/backup/schedule.ts";
import { createBackupSettings } from "#main/backup/settings.ts";
import { createSnapshots } from "#main/backup/snapshots.ts";
import { createBackupStore, EXTENSION } from "#main/backup/store.ts";
import { createBackupWriter } from "#main/backup/writer.ts";
import type { Clock } from "#main/clock.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import type { Secrets } from "#main/secrets/secrets.ts";
import type { ShellDialogs, ShellWindow } from "#main/shell/shell.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { PRODUCT_NAME } from "#shared/constants/build.ts";

export interface BackupsOptions {
  readonly userData: string;
  readonly sessionData: string;
  readonly appVersion: string;
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "updateTerminalConfig">;
  readonly secrets: Pick<Secrets, "encryptSecret" | "decryptSecret">;
  readonly dialogs: Pick<ShellDialogs, "chooseFolder" | "chooseFile">;
  readonly argon2: Argon2;
  readonly clock: Clock;
  readonly push: typeof pushToRenderer;
  readonly freeBytes?: typeof freeBytesOn;
}

/**
 * Derived from the returned object, so a member added there appears here by itself.
 */
export type Backups = ReturnType<typeof createBackups>;

/** Creates and connects the host's services for backups and snapshots. */
export function createBackups(options: BackupsOptions) {
  const { dialogs } = options;
  const settings = createBackupSettings({ folder: options.userData, secrets: options.secrets });
  const store = createBackupStore({ ...options, settings });
  const snapshots = createSnapshots({ ...options, settings });
  const writer = createBackupWriter({ ...options, settings, store });
  const reader = createBackupReader({ ...options, settings, store });

  async function storageUsed(folder: string | null): Promise<number> {
    // Snapshots count even when no backup folder is set, because they have a folder of their own.
    return (folder === null ? 0 : await folderBytes(folder)) + (await folderBytes(snapshots.snapshotFolder));
  }

  return {
    settings,
    store,
    snapshots,
    dataLoss: createDataLossRecord({ ...options, snapshots }),
    writer,
    reader,
    scheduler: createBackupScheduler({ ...options, settings }),

    async currentBackupState(): Promise<BackupState> {
      const config = await settings.readBackupConfig();
      const { folder, schedule, retention, lastBackup } = config;
      // Uses the config read above, so that the list and the settings shown beside it come from
      // the same reading. Without a list, the state gets `folderUnreadable` and an empty array,
      // which tells an unreadable folder from an empty one.
      const backups = await store.listBackups(config);
      return {
        passphraseSet: config.passphraseBlob !== null,
        folder,
        ...(!backups && { folderUnreadable: true }),
        schedule,
        retention,
        lastBackup,
        nextScheduledAt: nextScheduledAt(schedule.times, schedule.enabled),
        backups: backups ?? [],
        snapshots: await snapshots.listSnapshots(),
        totalByteSize: await storageUsed(folder),
      };
    },

    async chooseBackupFolder(window: ShellWindow | null): Promise<void> {
      const folder = await dialogs.chooseFolder(window, { create: true });
      // A cancelled dialog leaves the earlier folder in place.
      if (!folder) return;
      // On Windows, `mkdir` fails for a drive's root even with `recursive`.
      if (dirname(folder) !== folder) await mkdir(folder, { recursive: true });
      logger.info("backup", "backup folder set");
      // Comes after `mkdir`, so a folder that cannot be created is not saved and the previous
      // setting stays.
      await settings.updateBackupConfig({ folder });
    },

    async chooseBackupFile(window: ShellWindow | null): Promise<{ readonly id: string } | null> {
      const { folder } = await settings.readBackupConfig();
      // The dialog wants extensions without the dot, so `.kvbak` becomes `kvbak`.
      const filters = [{ name: `${PRODUCT_NAME} backup`, extensions: [EXTENSION.slice(1)] }];
      const path = await dialogs.chooseFile(window, { filters, ...(folder !== null && { startIn: folder }) });
      // The page gets an id instead of the path. The store has to remember the path, or a later
      // read by that id would be refused as unknown.
      return path ? { id: store.remember(path) } : null;
    },

    async cancelTransfer(transferId: string, reason: string): Promise<void> {
      // The id alone does not tell whether the transfer writes or reads, so both sides are asked.
      await Promise.all([writer.cancel(transferId, reason), reader.cancel(transferId)]);
    },

    /** Ends the transfers of a page that is gone or was reloaded. Quitting would wait for them. */
    abandonTransfers(): void {
      // Without an id, the calls are not limited to one transfer. Nobody awaits them, so a failure
      // has to be caught here or it would become an unhandled rejection.
      Promise.all([writer.cancel(), reader.cancel()]).catch((error: unknown) => {
        logger.error("backup", "a transfer could not be ended", { detail: reasonOf(error) });
      });
    },

    async runStartupTasks(): Promise<void> {
      // If this step fails, the snapshot tasks do not run and the caller gets the error.
      await writer.removeSpool();
      await snapshots.runSnapshotStartupTasks();
    },
  };
}
