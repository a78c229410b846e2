import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { uniqueEntriesOf } from "#shared/rules/unique-entries.ts";
import type { State } from "#ui/db/merge/state.ts";
import { unsentOf } from "#ui/db/outbox/unsent.ts";
import { localRecordOf, rowRange } from "#ui/db/replication/local-records.ts";
import type { PushRow } from "#ui/db/replication/wire.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import type { Steps, StoredRecord } from "#ui/db/store/port.ts";
import { getRecords, readRecords } from "#ui/db/store/requests.ts";

/*
 * Head office validates the rows of a push one by one. So a document that gives up a unique value (a phone number,
 * being the default design, being a garment's open spell) must be pushed before the one that takes it over.
 */

export type MustWait = (row: SyncState, document: State) => boolean;

/**
 * Returns a test for the documents that must wait for a later round, because head office may still have one of their
 * unique values in another unsent document. That one may be in a later batch, or have an older state to send first.
 * A write made after this call waits too: the document that made room for it may be in a batch that has already gone.
 */
export async function waitingForUniqueValues(
  store: DocumentStore,
  collection: CollectionName,
  mustWait: MustWait,
): Promise<MustWait> {
  if (uniqueKeysOf(collection).length === 0) return () => false;
  const { value } = await store.transact("readonly", [collection, "sync_state"], function* () {
    const records = yield* readRecords("sync_state", { range: rowRange(collection) });
    return { records, releasing: yield* findReleasing(collection, records, mustWait) };
  });
  const { records, releasing } = value;
  const writtenAt = new Map(records.map((record) => [record.id, record["updatedAt"]]));
  const released = new Set(releasing.flatMap(({ values }) => values));
  const claimsReleasedValue = (document: State) =>
    uniqueValuesOf(collection, document).some((one) => released.has(one));
  // Documents that swap their values would wait for each other for ever.
  const canWait = releasing.some(({ document }) => !claimsReleasedValue(document));
  return (row, document) => writtenAt.get(row.id) !== row.updatedAt || (canWait && claimsReleasedValue(document));
}

/** An unsent document, and the unique values that it no longer has but head office may still have in it. */
interface ReleasingDocument {
  readonly document: State;
  readonly values: readonly string[];
}

function* findReleasing(
  collection: CollectionName,
  records: readonly StoredRecord[],
  mustWait: MustWait,
): Steps<readonly ReleasingDocument[]> {
  const edited = records.filter((record) => unsentOf(record)?.base ?? unsentOf(record)?.sent);
  const documents = yield* getRecords(
    collection,
    edited.map((record) => String(record["documentId"])),
  );
  return edited.flatMap((record, at) => {
    const { row, unsent, document = unsent?.removed } = localRecordOf(documents[at], record);
    if (!row || !unsent || !document || wasDeadLettered(row.failureCode) || mustWait(row, document)) return [];
    const kept = uniqueValuesOf(collection, document);
    const earlier = [unsent.base, unsent.sent].flatMap((state) => uniqueValuesOf(collection, state));
    const values = earlier.filter((value) => !kept.includes(value));
    return values.length > 0 ? [{ document, values }] : [];
  });
}

/** Orders one batch, for the documents that could not wait for each other. Other rows keep their order. */
export function withReleasesFirst<Item extends { readonly row: PushRow }>(
  collection: CollectionName,
  items: readonly Item[],
): Item[] {
  const holders = new Map(
    items.flatMap((item) => uniqueValuesOf(collection, item.row.assumedMasterState).map((value) => [value, item])),
  );

  const ordered: Item[] = [];
  const seen = new Set<Item>();
  function place(item: Item | undefined): void {
    if (!item || seen.has(item)) return;
    seen.add(item);
    for (const value of uniqueValuesOf(collection, item.row.newDocumentState)) place(holders.get(value));
    ordered.push(item);
  }
  items.forEach(place);
  return ordered;
}

const uniqueKeysOf = (collection: CollectionName) => integrityRulesFor(collection)?.unique ?? [];

function uniqueValuesOf(collection: CollectionName, document: Readonly<Record<string, unknown>> | undefined): string[] {
  if (!document || document["_deleted"]) return [];
  return uniqueKeysOf(collection).flatMap((key, at) =>
    uniqueEntriesOf(collection, key, document).map((entry) => at + entry),
  );
}
