import type { Observable } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { type CollectionName, COLLECTION_STORE_SCOPED, COLLECTION_TENANCY } from "#shared/constants/collections.ts";
import { type SyncScope, watchPulls } from "#ui/db/replication/pull-state.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { getRecord, putRecords, readRecords } from "#ui/db/store/requests.ts";

/*
 * A terminal can be paired again, also with another brand or store. The writes that were unsent at that moment are
 * foreign to the new pairing: they stay in the outbox, and are sent only once the terminal is paired with their own brand
 * and store again.
 */

interface ForeignWrite {
  readonly owner: SyncScope;
  /** The outbox row's `updatedAt` when the till was paired anew. */
  readonly writtenAt: unknown;
}

/** By the id of the outbox row. */
export type ForeignWrites = Readonly<Record<string, ForeignWrite>>;

interface OutboxOwner {
  readonly id: string;
  /** The pairing under which replication last started. All rows but the foreign ones were written under it. */
  readonly current: SyncScope;
  /** The foreign writes. Stored under this name. */
  readonly held: ForeignWrites;
}

const OWNER_ID = "outbox-owner";

/** Records that the outbox now belongs to `current`, and returns the writes that must not be sent under it. */
export async function claimOutbox(store: DocumentStore, current: SyncScope): Promise<ForeignWrites> {
  const foreignWrites = await store.change([REPLICATION_TABLE, "sync_state"], function* () {
    const before = (yield* getRecord(REPLICATION_TABLE, OWNER_ID)) as OutboxOwner | undefined;
    if (before && isSameScope(before.current, current)) return before.held;

    const foreign: Record<string, ForeignWrite> = {};
    for (const { id, updatedAt: writtenAt } of yield* readRecords("sync_state", {})) {
      const earlier = before?.held[id];
      const owner = earlier && earlier.writtenAt === writtenAt ? earlier.owner : (before?.current ?? current);
      if (!isSameScope(owner, current)) foreign[id] = { owner, writtenAt };
    }
    yield* putRecords(REPLICATION_TABLE, [{ id: OWNER_ID, current, held: foreign }]);
    return foreign;
  });
  const rows = Object.keys(foreignWrites).length;
  if (rows > 0) log.warn("sync", "unsent writes of an earlier pairing are not sent", { rows });
  return foreignWrites;
}

/** The ids of the outbox rows that wait until the terminal has its earlier pairing again, as a live value. */
export const foreignRowIds$ = (store: DocumentStore): Observable<readonly string[]> =>
  watchPulls(store, [], async () => {
    const { value } = await store.transact("readonly", [REPLICATION_TABLE], () =>
      getRecord(REPLICATION_TABLE, OWNER_ID),
    );
    return Object.keys((value as OutboxOwner | undefined)?.held ?? {});
  });

/** A brand-wide document that is edited again under the new pairing is that pairing's write, and no longer foreign. */
export function isForeignWrite(
  foreignWrites: ForeignWrites,
  current: SyncScope,
  row: { readonly id: string; readonly collectionName: CollectionName; readonly updatedAt: string },
  document: Readonly<Record<string, unknown>>,
): boolean {
  const write = foreignWrites[row.id];
  if (!write) return false;
  return write.writtenAt === row.updatedAt || !belongsTo(current, row.collectionName, document);
}

/** Whether head office would show the document to a terminal of this brand and store. */
export function belongsTo(
  { brandId, storeId }: SyncScope,
  collection: CollectionName,
  document: Readonly<Record<string, unknown>>,
): boolean {
  const isOurBrand = COLLECTION_TENANCY[collection] === "platform" || document["brandId"] === brandId;
  return isOurBrand && (!COLLECTION_STORE_SCOPED[collection] || document["storeId"] === storeId);
}

const isSameScope = (a: SyncScope, b: SyncScope): boolean => a.brandId === b.brandId && a.storeId === b.storeId;
