import { blocksSending, failureRecord, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { AppError } from "#shared/errors.ts";
import type { State } from "#ui/db/merge/state.ts";
import { sentState } from "#ui/db/outbox/unsent.ts";
import { localRecordOf, loadLocalRecords, putLocalRecord, rowRange } from "#ui/db/replication/local-records.ts";
import { failedRow } from "#ui/db/replication/reconcile.ts";
import { withReleasesFirst, type MustWait } from "#ui/db/replication/waiting-for-unique-values.ts";
import { type PushRow, toWire } from "#ui/db/replication/wire.ts";
import { documentsWrittenBy, UNFINISHED_RUNS } from "#ui/db/sagas/unfinished.ts";
import { ReadSteps } from "#ui/db/store/collection-steps.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { getRecords, readRecords } from "#ui/db/store/requests.ts";

/** A document that is being pushed. */
export interface OutgoingDocument {
  readonly id: string;
  /** The number of the local write that is sent. */
  readonly edit: number;
  readonly state: State;
  readonly row: PushRow;
}

export interface Batch {
  readonly outgoing: readonly OutgoingDocument[];
  /** The document id after which the next batch starts; `undefined` after the last batch. */
  readonly next: string | undefined;
}

/**
 * Returns the next documents to send, after the given id, and first records that they are being sent. If the answer is
 * lost, exactly the same states are sent again, so the till always knows what head office may have.
 */
export const takeBatch = (
  store: DocumentStore,
  collection: CollectionName,
  after: string,
  size: number,
  mustWait: MustWait,
): Promise<Batch> =>
  store.change([collection, "sync_state", "saga_executions"], function* (scope) {
    const records = yield* readRecords("sync_state", { range: rowRange(collection, after), count: size });
    if (records.length === 0) return { outgoing: [], next: undefined };
    const isHalfDone = yield* writtenByUnfinishedRuns(store, collection);
    const documents = yield* getRecords(
      collection,
      records.map((record) => String(record["documentId"])),
    );
    const outgoing: OutgoingDocument[] = [];
    for (const [at, record] of records.entries()) {
      const local = localRecordOf(documents[at], record);
      const { document, notes, row, unsent } = local;
      const current = document ?? unsent?.removed;
      if (!row || !unsent || !current || blocksSending(row.failureCode) || mustWait(row, current)) continue;
      if (isHalfDone(row.documentId)) continue;
      const state = sentState(unsent, current) ?? current;
      const edit = unsent.sentEdit ?? unsent.edits;
      if (unsent.sentEdit === undefined) {
        yield* putLocalRecord(scope, collection, row.documentId, local, {
          ...local,
          unsent: { ...unsent, sentEdit: edit },
        });
      }
      const assumed = unsent.base && !unsent.isGuess && { assumedMasterState: toWire(unsent.base, notes) };
      outgoing.push({ id: row.documentId, edit, state, row: { newDocumentState: toWire(state, notes), ...assumed } });
    }
    const last = records.length < size ? undefined : records.at(-1);
    return { outgoing: withReleasesFirst(collection, outgoing), next: last && String(last["documentId"]) };
  });

/** Head office must not see half of a saga, such as an order without its garments. Its documents wait until it ends. */
function* writtenByUnfinishedRuns(store: DocumentStore, collection: CollectionName): Steps<(id: string) => boolean> {
  const runs = yield* new ReadSteps("saga_executions", store.model).find(UNFINISHED_RUNS);
  const written = runs.flatMap(documentsWrittenBy).filter((document) => document.collection === collection);
  return (documentId) => written.some(({ id = documentId }) => id === documentId);
}

/** Marks the rows of a failed push request. They stay in the outbox and are sent again. */
export const recordFailure = (
  store: DocumentStore,
  collection: CollectionName,
  ids: readonly string[],
  failure: AppError,
): Promise<void> =>
  store.change([collection, "sync_state"], function* (scope) {
    const localRecords = yield* loadLocalRecords(collection, ids);
    for (const local of localRecords) {
      const { row } = local;
      if (!row || wasDeadLettered(row.failureCode)) continue;
      const failed = failedRow(row, failureRecord(failure.code, failure.message, false));
      yield* putLocalRecord(scope, collection, row.documentId, local, { ...local, row: failed });
    }
  });
