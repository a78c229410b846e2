/*
 * Opens the page's database once and hands the same instance to whoever asks. The order is fixed:
 * find the live storage, open and upgrade it under a stall watch, settle the sagas that a shutdown
 * stranded, then recall unanswered returns. The instance is published only after all of that has
 * succeeded, so during the first opening `getDatabase` still gives null.
 */
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { noteDatabase } from "#ui/db/open/data-loss.ts";
import { liveStorage } from "#ui/db/open/live-storage.ts";
import { watchUpgrades } from "#ui/db/open/upgrade-progress.ts";
import { watchedCollections } from "#ui/db/outbox/outbox-hook.ts";
import { recallUnanswered } from "#ui/db/returns/sending.ts";
import { recoverStrandedSagas } from "#ui/db/sagas/recovery.ts";
import { TILL_MODEL } from "#ui/db/store/model.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

let current: TillDatabase | null = null;
let opening: Promise<TillDatabase> | undefined;

/** The database that is open, or null. */
export const getDatabase = (): TillDatabase | null => (current?.isClosed ? null : current);

/**
 * Opens the page's one database. Concurrent callers share the same promise; after a failure the next call tries again.
 */
export function initDatabase(): Promise<TillDatabase> {
  opening ??= openDatabase().then(
    (database) => (current = database),
    (error: unknown) => {
      // A rejected promise kept here would be handed to every later caller.
      opening = undefined;
      throw toAppError(error);
    },
  );
  return opening;
}

export async function openDatabase(): Promise<TillDatabase> {
  const database = await watchUpgrades(openTillDatabase(await liveStorage(), TILL_MODEL, noteDatabase));
  try {
    log.info("sync", "outbox attached", { collections: watchedCollections().length });
    await settleSagas(database);
    await recallUnanswered(database);
    return database;
  } catch (error) {
    // When a recovery step fails, no caller ever receives this database, so nobody else could
    // close it.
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
