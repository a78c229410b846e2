import { DUMP_PIECE_BYTES } from "#bridge/backup.ts";
import type { RequestOf } from "#bridge/contract.ts";
import { invoke, log } from "#bridge/page/client.ts";
import { duringTransfer, withoutBackups } from "#ui/db/backup/pending-backup.ts";
import { reloadRestored } from "#ui/db/backup/restore-note.ts";
import {
  holdsOwnWork,
  type OwnTerminal,
  type RestoreOptions,
  restoreReplaced,
  restoreTerminal,
} from "#ui/db/backup/restore.ts";
import { replacedStorages } from "#ui/db/open/live-storage.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Each portion is one transaction that waits for the disk, so it should not be small. */
const PIECES_PER_PORTION = 8;

/**
 * Replaces the database with a backup file's and reloads the window. After a failure, or when `signal` aborts it, the
 * old data is all there.
 */
export const restoreFile = (
  database: TillDatabase,
  file: RequestOf<"backup:read">,
  { signal, ...options }: RestoreOptions & { readonly signal: AbortSignal },
): Promise<void> =>
  withoutBackups(async () => {
    const { transferId } = await invoke("backup:read", file);
    const restored = await duringTransfer(transferId, () =>
      restoreTerminal(database, portionsOf(transferId, signal), options),
    );
    log.info("backup", "backup restored", { restored });
    await reloadRestored();
  });

/** Brings back data that a restore replaced, and reloads the window. */
export const restoreReplacedData = (database: TillDatabase, name: string, terminal: OwnTerminal): Promise<void> =>
  withoutBackups(async () => {
    await restoreReplaced(database, name, terminal);
    log.info("backup", "replaced data brought back");
    await reloadRestored();
  });

/** Restores a snapshot, which restarts the till. If the present data holds unsent work, it stays among the snapshots. */
export async function restoreSnapshot(
  database: TillDatabase,
  id: string,
  terminal: OwnTerminal,
  replacesDamage = false,
): Promise<void> {
  const holdsWork = async () =>
    (await holdsOwnWork(database, terminal)) || (await replacedStorages()).some(({ isSent }) => !isSent);
  // Data that cannot be read is what a snapshot is restored for.
  const replacesUnsentWork = await holdsWork().catch(() => true);
  await invoke("backup:restore-snapshot", { id, replacesUnsentWork, replacesDamage });
}

/** Fetches the next portion while this one is stored. */
async function* portionsOf(transferId: string, signal: AbortSignal): AsyncGenerator<Uint8Array> {
  let portion = await readPortion(transferId);
  while (!portion.isLast) {
    signal.throwIfAborted();
    const next = readPortion(transferId);
    // Avoids an unhandled rejection. The `await` below throws it, unless the restore has already failed.
    next.catch(() => {});
    yield portion.bytes;
    portion = await next;
  }
  yield portion.bytes;
  signal.throwIfAborted();
}

async function readPortion(transferId: string): Promise<{ readonly bytes: Uint8Array; readonly isLast: boolean }> {
  const bytes = new Uint8Array(PIECES_PER_PORTION * DUMP_PIECE_BYTES);
  let filled = 0;
  for (let count = 0; count < PIECES_PER_PORTION; count++) {
    const piece = await invoke("backup:read-piece", { transferId });
    if (!piece) return { bytes: bytes.subarray(0, filled), isLast: true };
    bytes.set(piece, filled);
    filled += piece.length;
  }
  return { bytes: bytes.subarray(0, filled), isLast: false };
}
