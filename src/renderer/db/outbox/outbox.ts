import type { Observable } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { awaitsUpdate, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { type SyncState, syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { versionOf } from "#ui/db/merge/merge.ts";
import { putRow } from "#ui/db/outbox/outbox-hook.ts";
import { documentNotesOf, headOfficeHas, unsentOf } from "#ui/db/outbox/unsent.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { getRecord, readRecords } from "#ui/db/store/requests.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The writes that head office has not confirmed, oldest first. Includes refused ones (see `wasDeadLettered`). */
export const pendingWrites$ = (database: TillDatabase): Observable<readonly SyncState[]> =>
  database.sync_state.find({ sort: { updatedAt: "asc" } }).$;

/** Returns the garment of a refused design or spell, which may have been withdrawn. */
export async function garmentOfRefused(
  database: TillDatabase,
  collection: "garment_designs" | "designer_assignments",
  id: string,
): Promise<string | undefined> {
  const row = await database.read(["sync_state"], () => getRecord("sync_state", syncStateId(collection, id)));
  return unsentOf(row)?.withdrawnFrom ?? (await database[collection].get(id))?.orderDetailId;
}

/** `headOfficeHas` as a step for a transaction over the collection and `sync_state`. */
export function* readHeadOfficeHas(collection: CollectionName, id: string): Steps<ReturnType<typeof headOfficeHas>> {
  const unsent = unsentOf(yield* getRecord("sync_state", syncStateId(collection, id)));
  return headOfficeHas({ notes: documentNotesOf(yield* getRecord(collection, id)), unsent });
}

/**
 * Removes a refused write from the outbox. The local document stays as it is until head office changes it. A document
 * whose removal was refused is put back, because head office and the other tills still have it.
 */
export async function dismissRefused(database: TillDatabase, rowId: string): Promise<boolean> {
  const collection = COLLECTION_NAMES.find((name) => rowId.startsWith(`${name}|`));
  if (!collection) return false;
  try {
    const dismissed = await database.change([collection, "sync_state"], function* (scope) {
      const record = yield* getRecord("sync_state", rowId);
      const row = record && (documentOf(record) as unknown as SyncState);
      if (!record || !row || !wasDeadLettered(row.failureCode)) return undefined;
      yield* putRow(scope, documentOf(record), undefined, undefined);

      const id = row.documentId;
      const kept = yield* getRecord(collection, id);
      const unsent = unsentOf(record);
      const { base, isGuess, removed } = unsent ?? {};
      const notes = documentNotesOf(kept);
      const before = kept && documentOf(kept);
      const document = before ?? (removed && base);
      if (document) {
        // After a merge or a refused removal it may be the same as head office's, and then nothing is in doubt.
        const isSynced = base !== undefined && !isGuess && sameJson(document, base);
        const isThere = headOfficeHas({ notes, unsent }) === "yes";
        const known = notes?.known ?? (isThere && base ? versionOf(base) : 0);
        yield* scope.put({ collection, id, before, after: document }, { ...notes, ...(!isSynced && { known }) });
      }
      return row;
    });
    if (!dismissed) return false;
    log.warn("sync", "a refused write was dismissed at the till", {
      collection,
      documentId: dismissed.documentId,
      code: dismissed.failureCode ?? null,
    });
    return true;
  } catch (error) {
    log.warn("sync", "could not dismiss a refused write", { reason: shortReason(error) });
    return false;
  }
}

/** Resets the rows that failed before the last restart to "pending". Refused rows stay refused. */
export const reconcileOutbox = (store: DocumentStore): Promise<void> =>
  makePending(
    store,
    (row) => !wasDeadLettered(row.failureCode),
    "cleared stale outbox failure stamps from a previous run",
  );

/** Sends the writes again that head office may accept by now. Call it whenever head office may have been updated. */
export const retryRefusedWrites = (store: DocumentStore): Promise<void> =>
  makePending(
    store,
    (row) => awaitsUpdate(row.failureCode) || isUnearnedPayout(row) || lacksCustomer(row),
    "writes that head office may accept by now are sent again",
  );

/** Call it whenever head office may know of more earned pay, from this till or another. */
export const retryUnearnedPayouts = (store: DocumentStore): Promise<void> =>
  makePending(store, isUnearnedPayout, "refused payouts are sent again");

/** Whether head office did not know of enough earned pay. */
const isUnearnedPayout = ({ collectionName, failureCode }: SyncState): boolean =>
  collectionName === "designer_payments" && failureCode === "INVARIANT_VIOLATED";

/**
 * Call it whenever a customer has changed at head office: one that it lacked may be there. `freed` are the refused customers
 * whose phone number nobody else has any more.
 */
export const retryForChangedCustomers = (store: DocumentStore, freed: ReadonlySet<string>): Promise<void> =>
  makePending(
    store,
    (row) => lacksCustomer(row) || (row.collectionName === "customers" && freed.has(row.documentId)),
    "writes that waited for a change of a customer are sent again",
  );

/** Whether head office refused it for a customer whom it did not have, or had as archived. */
const lacksCustomer = ({ collectionName, failureCode }: SyncState): boolean =>
  (failureCode === "REFERENCE_INACTIVE" || failureCode === "REFERENCE_NOT_FOUND") &&
  integrityRulesFor(collectionName)?.references["customerId"] !== undefined;

async function makePending(store: DocumentStore, isMeant: (row: SyncState) => boolean, logLine: string): Promise<void> {
  try {
    const rows = await store.change(["sync_state"], function* (scope) {
      const range = { lower: ["failed"], upper: ["failed", []] };
      const failed = yield* readRecords("sync_state", { index: ["status", "updatedAt"], range });
      const stale = failed.filter((record) => isMeant(documentOf(record) as unknown as SyncState));
      for (const record of stale) {
        const before = documentOf(record);
        const { failureCode: _code, failureReason: _reason, ...row } = before as unknown as SyncState;
        yield* putRow(scope, before, { ...row, status: "pending" }, unsentOf(record));
      }
      return stale.length;
    });
    if (rows > 0) log.info("sync", logLine, { rows });
  } catch (error) {
    log.warn("sync", "could not reconcile the outbox", { reason: shortReason(error) });
  }
}
