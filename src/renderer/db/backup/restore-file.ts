import type { RequestOf } from "#bridge/contract.ts";
import { invoke, log } from "#bridge/page/client.ts";
import { duringTransfer, withoutBackups } from "#ui/db/backup/pending-backup.ts";
import { restoreTerminal } from "#ui/db/backup/restore.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Replaces the database with a backup file's and reloads the window. After a failure the old data is all there. */
export const restoreFile = (
  database: TillDatabase,
  file: RequestOf<"backup:read">,
  onProgress: (restored: number) => void,
): Promise<void> =>
  withoutBackups(async () => {
    const { transferId } = await invoke("backup:read", file);
    const restored = await duringTransfer(transferId, () =>
      restoreTerminal(database, piecesOf(transferId), onProgress),
    );
    log.info("backup", "backup restored", { restored });
    await invoke("backup:reload");
  });

/** The host decrypts the next piece while this one is stored. */
async function* piecesOf(transferId: string): AsyncGenerator<Uint8Array> {
  const readPiece = () => invoke("backup:read-piece", { transferId });
  let piece = await readPiece();
  while (piece) {
    const next = readPiece();
    // Its failure is raised below, unless the restore has failed by itself before then.
    next.catch(() => {});
    yield piece;
    piece = await next;
  }
}
