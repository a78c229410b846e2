import { filter, firstValueFrom, throwError, timeout } from "rxjs";
import type { SagaExecution } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import { appError } from "#shared/errors.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { type DocumentNotes, documentNotesOf, type Unsent, unsentOf } from "#ui/db/outbox/unsent.ts";
import { UNFINISHED_RUNS } from "#ui/db/sagas/unfinished.ts";
import { documentOf, type PlainDocument } from "#ui/db/store/record.ts";
import type { Snapshot } from "#ui/db/store/snapshot.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A document as a backup stores it, and as `restore` takes it back. */
export type BackedUp = PlainDocument & { readonly _meta?: DocumentNotes };

/** The database as it was at one moment. A collection can be read more than once. */
export interface BackupSource {
  /** Every document once, in small pages. The next page is read when the caller asks for it. */
  pages(collection: AnyCollectionName): AsyncGenerator<readonly BackedUp[]>;
  count(collection: AnyCollectionName): Promise<number>;
}

/** A saga takes milliseconds. One that takes this long was interrupted, and is undone at the next start. */
const SAGA_WAIT_MS = 10_000;

/**
 * Gives `use` one consistent state of the collections, from a moment when no saga was half done. Writes go on meanwhile
 * and do not show in it.
 */
export async function readForBackup<T>(
  database: TillDatabase,
  collections: readonly AnyCollectionName[],
  use: (source: BackupSource) => Promise<T>,
): Promise<T> {
  for (;;) {
    const outcome = await database.withSnapshot([...collections, "sync_state"], async (snapshot) => {
      // Started before anything is awaited, so this transaction sees the same moment as the snapshot.
      const runs = await database.read(["saga_executions"], (all) => all.saga_executions.find(UNFINISHED_RUNS));
      return runs.some(isHalfDone) ? undefined : { value: await use(await sourceOf(snapshot)) };
    });
    if (outcome) return outcome.value;
    await sagasFinished(database);
  }
}

/**
 * A document with an unsent write carries the states that head office may have had before it. Without them, the first
 * pull after a restore would treat the write as an outdated state and drop it.
 */
async function sourceOf(snapshot: Snapshot): Promise<BackupSource> {
  const unsent = new Map<string, Unsent | undefined>();
  for await (const rows of snapshot.pages("sync_state")) {
    for (const row of rows) unsent.set(row.id, unsentOf(row));
  }
  return {
    count: (collection) => snapshot.count(collection),
    async *pages(collection) {
      for await (const records of snapshot.pages(collection)) {
        yield records.map((record) => {
          const { base, sent } = unsent.get(`${collection}|${record.id}`) ?? {};
          const { heldBefore = base, sentBefore = sent } = documentNotesOf(record) ?? {};
          const notes = { ...(heldBefore && { heldBefore }), ...(sentBefore && { sentBefore }) };
          return heldBefore || sentBefore ? { ...documentOf(record), _meta: notes } : documentOf(record);
        });
      }
    },
  };
}

/** An unfinished run that has written nothing yet does not matter. */
const isHalfDone = ({ completedStepIds }: SagaExecution): boolean => completedStepIds.length > 0;

function sagasFinished(database: TillDatabase): Promise<unknown> {
  const interrupted = () =>
    appError("STORAGE_UNAVAILABLE", "An operation on this till was interrupted. Restart the till, then back up again.");
  return firstValueFrom(
    database.saga_executions.find(UNFINISHED_RUNS).$.pipe(
      filter((runs) => !runs.some(isHalfDone)),
      timeout({ first: SAGA_WAIT_MS, with: () => throwError(interrupted) }),
    ),
  );
}
