import { type DatabaseState, type DataLoss, NOTED_COLLECTIONS } from "#bridge/backup.ts";
import type { TerminalInfo } from "#bridge/contract.ts";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import { watchedValue } from "#shared/utils/watched-value.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Set while work that never reached head office may be missing, because the database was damaged. */
export const dataLoss = watchedValue<DataLoss | null>(null);

async function noteDatabase(found: DatabaseState): Promise<void> {
  const answer = await tryInvoke("backup:note-database", { found });
  if (answer.ok) dataLoss.set(answer.value);
}

/** Call it before a database is created: after a crash in between, the next start would find that one and miss nothing. */
export const noteNewDatabase = (): Promise<void> => noteDatabase("new");

/**
 * Finds out whether the database has lost its latest writes, and tells the host of each order and payment from now on. Numbers
 * would not tell: a till that is killed, or a refused return, leaves some unused.
 */
export async function noteOpenDatabase(
  database: TillDatabase,
  { lastWrite }: Pick<TerminalInfo, "lastWrite">,
): Promise<void> {
  const isBehind = lastWrite && !(await database[lastWrite.collection].get(lastWrite.id));
  await noteDatabase(isBehind ? "behind" : "whole");
  for (const collection of NOTED_COLLECTIONS) {
    database.feed.subscribe(collection, (changes) => {
      const written = changes.findLast(({ before, isReplicated }) => !before && !isReplicated);
      if (written) void tryInvoke("backup:note-write", { collection, id: written.id });
    });
  }
}

/** For a manager who has dealt with it. */
export async function acceptDataLoss(): Promise<void> {
  await invoke("backup:accept-loss");
  dataLoss.set(null);
}
