/*
 * Connects the backup channels to the services that do the work, adding little but the shape of
 * the reply and the order of steps. Several requests that change something answer with the backup
 * state read afterwards, so the page needs no second request. Dumps travel in pieces under a
 * transfer id: `backup:begin` and `backup:read` hand one out, and the append and piece requests
 * pass it back.
 */
import type { Backups } from "#main/backup/backups.ts";
import type { HandlersOf } from "#main/ipc/handler.ts";
import { logger } from "#main/log/logger.ts";

export function backupHandlers(backups: Backups, relaunchTerminal: () => void): HandlersOf<"backup"> {
  const { settings, store, snapshots, dataLoss, writer, reader } = backups;
  // The change is already under way when it is passed in. If it rejects, the state is not read and
  // the caller gets the rejection. Retention keeps the same order through its two awaits, which
  // run from top to bottom.
  const stateAfter = (change: Promise<unknown>) => change.then(() => backups.currentBackupState());
  return {
    "backup:get-state": () => backups.currentBackupState(),
    "backup:choose-folder": (_, { window }) => stateAfter(backups.chooseBackupFolder(window)),
    "backup:choose-file": (_, { window }) => backups.chooseBackupFile(window),
    "backup:set-passphrase": ({ passphrase }) => stateAfter(settings.setBackupPassphrase(passphrase)),
    "backup:set-schedule": (schedule) => stateAfter(settings.updateBackupConfig({ schedule })),
    "backup:set-retention": (retention) => stateAfter(settings.updateBackupConfig({ retention })),

    "backup:begin": async () => ({ transferId: await writer.beginBackup() }),
    "backup:append": ({ transferId, bytes }) => writer.appendToBackup(transferId, bytes),
    "backup:write": (request) => stateAfter(writer.writeBackup(request)),
    "backup:inspect": (request) => reader.inspectBackup(request),
    "backup:read": async (request) => ({ transferId: await reader.readBackupDump(request) }),
    "backup:read-piece": ({ transferId }) => reader.readPiece(transferId),
    "backup:cancel": ({ transferId, reason }) => backups.cancelTransfer(transferId, reason),
    "backup:validate": ({ id }) => reader.validateBackup(id),
    "backup:delete": ({ id }) => stateAfter(store.deleteBackup(id)),
    "backup:run-retention": async () => ({
      deleted: await store.applyRetention(),
      state: await backups.currentBackupState(),
    }),

    "backup:restore-snapshot": async (request) => {
      // Comes first, so that if queueing fails, the running backup is not cancelled and the
      // terminal does not relaunch.
      await snapshots.queueSnapshotRestore(request);
      // Quitting would wait minutes for a running backup, and the orders taken meanwhile would be replaced.
      await writer.cancel(undefined, "The backup was stopped to restore a snapshot.");
      relaunchTerminal();
    },
    "backup:delete-snapshot": ({ id }) => stateAfter(snapshots.deleteSnapshot(id)),
    "backup:reload": (_, { page }) => {
      logger.info("backup", "reloading the window after a restore");
      page.reload();
    },
    "backup:note-database": ({ found }) => dataLoss.noteDatabase(found),
    "backup:note-write": (write) => dataLoss.noteWrite(write),
    "backup:accept-loss": () => dataLoss.acceptLoss(),
  };
}
