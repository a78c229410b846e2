import { blocksSending } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { State } from "#ui/db/merge/state.ts";
import { localRecordOf, rowRange } from "#ui/db/replication/local-records.ts";
import type { MustWait } from "#ui/db/replication/waiting-for-unique-values.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { getRecords, readRecords } from "#ui/db/store/requests.ts";

/*
 * Head office refuses a payout beyond what it knows the person to have earned, and the collections are pushed in
 * parallel. So it gets the work before the payout, a void before the next payout, and a payout before a later deduction.
 */

/** For each collection, those whose earlier documents about the same person are pushed first. */
const PUSHED_BEFORE: ReadonlyMap<CollectionName, readonly CollectionName[]> = new Map([
  ["designer_payments", ["designer_assignments", "designer_pay_corrections", "designer_payments"]],
  ["designer_pay_corrections", ["designer_payments"]],
]);

/** The collections whose documents may wait for one of this collection. */
export const pushedAfter = (collection: CollectionName): readonly CollectionName[] =>
  [...PUSHED_BEFORE].flatMap(([name, earlier]) => (earlier.includes(collection) ? [name] : []));

/** Returns a test for the documents that must wait for others about the same person. */
export async function waitingForPay(
  store: DocumentStore,
  collection: CollectionName,
  isForeign: MustWait,
): Promise<MustWait> {
  const collections = PUSHED_BEFORE.get(collection);
  if (!collections) return () => false;
  const tables = new Set([collection, ...collections, "sync_state"] as const);
  const { value } = await store.transact("readonly", [...tables], function* () {
    const rows = yield* readRecords("sync_state", { range: rowRange(collection) });
    const writtenAt = new Map(rows.map((row) => [row.id, row["updatedAt"]]));
    const earlier: State[] = [];
    if (rows.length > 0) for (const name of collections) earlier.push(...(yield* findUnsent(name, isForeign)));
    return { writtenAt, earlier };
  });
  const { writtenAt, earlier } = value;
  // A write made after this call waits too: what it rests on may have been written meanwhile.
  return (row, document) =>
    writtenAt.get(row.id) !== row.updatedAt || earlier.some((other) => isPushedBefore(other, document));
}

const isPushedBefore = (other: State, document: State): boolean =>
  other["designerId"] === document["designerId"] && String(other.updatedAt) < String(document.updatedAt);

/** Without refused writes, which may never get to head office. */
function* findUnsent(collection: CollectionName, isForeign: MustWait): Steps<readonly State[]> {
  const records = yield* readRecords("sync_state", { range: rowRange(collection) });
  const documents = yield* getRecords(
    collection,
    records.map((record) => String(record["documentId"])),
  );
  return records.flatMap((record, at) => {
    const { row, unsent, document = unsent?.removed } = localRecordOf(documents[at], record);
    return !row || !document || blocksSending(row.failureCode) || isForeign(row, document) ? [] : [document];
  });
}
