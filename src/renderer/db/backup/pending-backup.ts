import { BehaviorSubject, distinctUntilChanged, type Observable } from "rxjs";
import type { BackupState } from "#bridge/backup.ts";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { dumpTerminal } from "#ui/db/backup/dump.ts";
import { getDatabase } from "#ui/db/open/database.ts";

let backupInFlight: Promise<BackupState> | undefined;
let arePaused = false;
const dumpedShare = new BehaviorSubject<number | undefined>(undefined);

/** How much of the database the pending backup has read, from 0 to 1; `undefined` while there is none. */
export const dumpedShare$ = (): Observable<number | undefined> => dumpedShare.pipe(distinctUntilChanged());

export const pendingBackup = (): Promise<BackupState> | undefined => backupInFlight;
export const areBackupsPaused = (): boolean => arePaused;

/** A call while a backup is pending returns that backup's result, and its own slot stays due. */
export function writeBackupOnce(slot?: string): Promise<BackupState> {
  backupInFlight ??= writeBackup(slot).finally(() => {
    backupInFlight = undefined;
    dumpedShare.next(undefined);
  });
  return backupInFlight;
}

/** Waits for the pending backup, and starts no other until the work is done. */
export async function withoutBackups<T>(work: () => Promise<T>): Promise<T> {
  arePaused = true;
  try {
    await backupInFlight?.catch(() => {});
    return await work();
  } finally {
    arePaused = false;
  }
}

/** Runs the steps of a transfer, and tells the host when they fail, so that it need not wait for the rest. */
export async function duringTransfer<T>(transferId: string, steps: () => Promise<T>): Promise<T> {
  try {
    return await steps();
  } catch (error) {
    await tryInvoke("backup:cancel", { transferId, reason: toAppError(error).message });
    throw error;
  }
}

async function writeBackup(slot: string | undefined): Promise<BackupState> {
  if (arePaused) throw new Error("No backup can be taken while a restore is running.");
  const database = getDatabase();
  if (!database) throw new Error("The local database is not open yet.");
  dumpedShare.next(0);
  const { transferId } = await invoke("backup:begin");
  return duringTransfer(transferId, async () => {
    const summary = await dumpTerminal(database, {
      send: (bytes) => invoke("backup:append", { transferId, bytes }),
      onProgress: (done, total) => dumpedShare.next(Math.floor((100 * done) / Math.max(total, 1)) / 100),
    });
    return invoke("backup:write", { transferId, ...summary, ...(slot !== undefined && { slot }) });
  });
}
