import { type SyncState, syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { putRow } from "#ui/db/outbox/outbox-hook.ts";
import { documentNotesOf, isPushed, unsentOf } from "#ui/db/outbox/unsent.ts";
import type { LocalRecord } from "#ui/db/replication/reconcile.ts";
import type { StoredRecord, Steps } from "#ui/db/store/port.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { getRecords, readIds } from "#ui/db/store/requests.ts";
import type { WriteScope } from "#ui/db/store/write-scope.ts";

/** The id range of one collection's outbox rows, optionally after a document id. */
export const rowRange = (collection: CollectionName, after = "") => ({
  lower: `${collection}|${after}`,
  lowerOpen: true,
  upper: `${collection}|\uffff`,
});

/** The tables that `putLocalRecord` writes, and `writeClothChanges` after a merge. */
export const localRecordTables = (collection: CollectionName): readonly string[] => [
  collection,
  ...(isPushed(collection) ? ["sync_state"] : []),
  ...(collection === "order_details" ? ["stock_movements"] : []),
];

export function* loadLocalRecords(collection: CollectionName, ids: readonly string[]): Steps<readonly LocalRecord[]> {
  const documents = yield* getRecords(collection, ids);
  const rows = isPushed(collection) ? yield* loadRows(collection, ids) : [];
  return documents.map((document, at) => localRecordOf(document, rows[at]));
}

function* loadRows(collection: CollectionName, ids: readonly string[]): Steps<readonly (StoredRecord | undefined)[]> {
  // The outbox is usually empty, and then one request is enough for the whole page.
  const [first] = yield* readIds("sync_state", { range: rowRange(collection), count: 1 });
  return first === undefined
    ? []
    : yield* getRecords(
        "sync_state",
        ids.map((id) => syncStateId(collection, id)),
      );
}

export const localRecordOf = (document: StoredRecord | undefined, row: StoredRecord | undefined): LocalRecord => ({
  document: document && documentOf(document),
  notes: documentNotesOf(document),
  row: row && (documentOf(row) as unknown as SyncState),
  unsent: unsentOf(row),
});

/** Writes the parts that differ between `before` and `after`. */
export function* putLocalRecord(
  scope: WriteScope,
  collection: CollectionName,
  id: string,
  before: LocalRecord,
  after: LocalRecord,
): Steps<void> {
  const change = { collection, id, before: before.document, after: after.document };
  if (before.document !== after.document || before.notes !== after.notes) yield* scope.put(change, after.notes);
  if (before.row !== after.row || before.unsent !== after.unsent) {
    yield* putRow(scope, before.row, after.row, after.unsent);
  }
}
