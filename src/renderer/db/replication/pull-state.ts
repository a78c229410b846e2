import type { SyncCheckpoint } from "#bridge/sync.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import type { StoredRecord, Steps } from "#ui/db/store/port.ts";
import { getRecord, putRecords } from "#ui/db/store/requests.ts";

/** Whose documents a terminal holds. */
export interface Place {
  readonly brandId: string;
  readonly storeId: string;
}

/** How far one collection has been pulled, for one brand and branch. */
export interface PullState {
  readonly id: string;
  readonly collection: CollectionName;
  /** Null until the first page, and when head office no longer knows the one it gave. */
  readonly checkpoint: SyncCheckpoint | null;
  /** When it was first pulled to its end since this database was made. */
  readonly completedAt?: string | undefined;
  /** Pulled from the beginning over documents that were already here; counts the pages of that pull. */
  readonly anew?: number | undefined;
  /** The schema version that could not take a document of head office's: the collection has a gap. */
  readonly refusedUnder?: number | undefined;
}

/**
 * A terminal that is paired with another brand, or moves to another branch, begins anew. "v1" is the wire's: another one
 * must not resume these.
 */
export const replicationIdentifier = ({ brandId, storeId }: Place, collection: CollectionName): string =>
  `korvanest-sync-v1-${brandId}-${storeId}-${collection}`;

export function* readPullState(place: Place, collection: CollectionName): Steps<PullState> {
  const id = replicationIdentifier(place, collection);
  const stored = yield* getRecord(REPLICATION_TABLE, id);
  return stored ? (stored as unknown as PullState) : { id, collection, checkpoint: null };
}

/** Whether a collection was pulled to its end since this database was made. Before that, sums over it mean nothing. */
export async function wasPulledInFull(
  store: DocumentStore,
  place: Place,
  collection: CollectionName,
): Promise<boolean> {
  const { value } = await store.transact("readonly", [REPLICATION_TABLE], () => readPullState(place, collection));
  return value.completedAt !== undefined;
}

export const writePullState = (state: PullState): Steps<void> =>
  putRecords(REPLICATION_TABLE, [{ ...state } satisfies StoredRecord]);

/** Every collection is asked for from the beginning the next time. That they were once complete stays true. */
export function* forgetCheckpoints(place: Place): Steps<void> {
  for (const collection of COLLECTION_NAMES) {
    const state = yield* readPullState(place, collection);
    yield* writePullState({ ...state, checkpoint: null, anew: undefined, refusedUnder: undefined });
  }
}
