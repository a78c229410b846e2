import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { DATABASE_NAME } from "#ui/db/open/startup-failure.ts";
import { watchUpgrades } from "#ui/db/open/upgrade-progress.ts";
import { watchedCollections } from "#ui/db/outbox/outbox-hook.ts";
import { recoverStrandedSagas } from "#ui/db/sagas/recovery.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

let held: TillDatabase | null = null;
let opening: Promise<TillDatabase> | undefined;

/** The database that is open, or null. */
export const getDatabase = (): TillDatabase | null => (held?.isClosed ? null : held);

/** The page's one database. Everybody who asks while it opens waits for the same opening; a failed one may be repeated. */
export function initDatabase(): Promise<TillDatabase> {
  opening ??= openDatabase().then(
    (database) => (held = database),
    (error: unknown) => {
      opening = undefined;
      throw toAppError(error);
    },
  );
  return opening;
}

/** After the database was removed: opens it anew, with every collection and without a document. */
export function reopenDatabase(): Promise<TillDatabase> {
  held = null;
  opening = undefined;
  return initDatabase();
}

export async function openDatabase(): Promise<TillDatabase> {
  const database = await watchUpgrades(openTillDatabase(new IndexedDbPort(DATABASE_NAME)));
  try {
    log.info("sync", "outbox attached", { collections: watchedCollections().length });
    await settleSagas(database);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

async function settleSagas(database: TillDatabase): Promise<void> {
  const { discarded, compensated, needsAttention } = await recoverStrandedSagas(database);
  if (discarded.length + compensated.length + needsAttention.length === 0) return;
  log.warn("db", "settled runs stranded by a previous shutdown", {
    discarded: discarded.length,
    compensated: compensated.length,
    needsAttention: needsAttention.length,
  });
}
