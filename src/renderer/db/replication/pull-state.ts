import {
  catchError,
  distinctUntilChanged,
  EMPTY,
  filter,
  type Observable,
  startWith,
  switchMap,
  takeUntil,
  tap,
  throwError,
} from "rxjs";
import type { SyncCheckpoint } from "#bridge/sync.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { StoredRecord, Steps } from "#ui/db/store/port.ts";
import { getRecord, getRecords, putRecords, readIds, readRecords } from "#ui/db/store/requests.ts";

/** The brand and branch whose documents a till replicates. */
export interface SyncScope {
  readonly brandId: string;
  readonly storeId: string;
}

/** How far one collection has been pulled, for one brand and branch. */
export interface PullState {
  readonly id: string;
  readonly collection: CollectionName;
  /** Null before the first page, and after head office has rejected the checkpoint. */
  readonly checkpoint: SyncCheckpoint | null;
  /** When it was first pulled to its end since this database was made. */
  readonly completedAt?: string | undefined;
  /** Set during a pull from the beginning over existing documents: the number of pages so far. */
  readonly anew?: number | undefined;
  /** Set while the collection has a gap: the schema version that could not read one of head office's documents. */
  readonly refusedUnder?: number | undefined;
  /** The documents in that gap. Absent when there are too many to track. */
  readonly leftOut?: readonly string[] | undefined;
  /** The order of each of them that names one. */
  readonly leftOutOrders?: Readonly<Record<string, string>> | undefined;
  /** Set once a document was stored without the fields that this schema version does not know. */
  readonly trimmedUnder?: number | undefined;
}

/**
 * Includes brand and branch, so that a till paired with others pulls from the beginning. "v1" is the protocol version.
 */
const replicationIdentifier = ({ brandId, storeId }: SyncScope, collection: CollectionName): string =>
  `korvanest-sync-v1-${brandId}-${storeId}-${collection}`;

export function* readPullState(syncScope: SyncScope, collection: CollectionName): Steps<PullState> {
  const id = replicationIdentifier(syncScope, collection);
  const stored = yield* getRecord(REPLICATION_TABLE, id);
  return stored ? (stored as unknown as PullState) : { id, collection, checkpoint: null };
}

/**
 * Whether each collection was pulled to its end since this database was made, and no document was left out as unreadable.
 * While it is false, sums over the collection may be too small.
 */
export async function wasPulledInFull(
  store: DocumentStore,
  syncScope: SyncScope,
  ...collections: readonly CollectionName[]
): Promise<boolean> {
  const states = await readPullStates(store, syncScope, collections);
  return states.every((state) => state?.completedAt !== undefined && state.refusedUnder === undefined);
}

/**
 * Returns those of a collection's documents for which this till surely has every state from head office: none before the
 * collection was pulled to its end, and none that this build could not read.
 */
export async function surelyCurrent<T extends { readonly id: string }>(
  store: DocumentStore,
  syncScope: SyncScope,
  collection: CollectionName,
  documents: readonly T[],
): Promise<readonly T[]> {
  const leftOut = await readLeftOut(store, syncScope, collection);
  return leftOut ? documents.filter(({ id }) => !leftOut.includes(id)) : [];
}

/**
 * Returns the ids of the documents that this build could not read, while the collection is complete but for them. Returns
 * `undefined` while others may be missing too.
 */
async function readLeftOut(
  store: DocumentStore,
  syncScope: SyncScope,
  collection: CollectionName,
): Promise<readonly string[] | undefined> {
  const [state] = await readPullStates(store, syncScope, [collection]);
  if (state?.completedAt === undefined) return undefined;
  return state.refusedUnder === undefined ? [] : state.leftOut;
}

async function readPullStates(store: DocumentStore, syncScope: SyncScope, collections: readonly CollectionName[]) {
  const ids = collections.map((collection) => replicationIdentifier(syncScope, collection));
  const { value } = await store.transact("readonly", [REPLICATION_TABLE], () => getRecords(REPLICATION_TABLE, ids));
  return value as readonly (PullState | undefined)[];
}

/** `wasPulledInFull` of all the collections, as a live value. */
export const pulledInFull$ = (
  store: DocumentStore,
  syncScope: SyncScope,
  collections: readonly CollectionName[],
): Observable<boolean> => watchPulls(store, collections, () => wasPulledInFull(store, syncScope, ...collections));

/** `readLeftOut` as a live value. */
export const leftOut$ = (store: DocumentStore, syncScope: SyncScope, collection: CollectionName) =>
  watchPulls(store, [collection], () => readLeftOut(store, syncScope, collection));

/**
 * Returns why documents of an order may be missing here: they may still be arriving, or only a newer build can read them.
 * Returns `undefined` when none is missing.
 */
export async function readOrderGap(
  store: DocumentStore,
  syncScope: SyncScope,
  orderId: string,
  collections: readonly CollectionName[],
): Promise<"arriving" | "unreadable" | undefined> {
  const states = await readPullStates(store, syncScope, collections);
  if (states.some((state) => state?.completedAt === undefined)) return "arriving";
  const hasGap = states.some((state) => {
    if (state?.refusedUnder === undefined) return false;
    const { leftOut, leftOutOrders = {} } = state;
    return !leftOut || leftOut.some((id) => (leftOutOrders[id] ?? orderId) === orderId);
  });
  return hasGap ? "unreadable" : undefined;
}

interface LeftOutDocument {
  readonly collectionName: CollectionName;
  /** Absent for a collection with too many to track. */
  readonly documentId?: string;
}

/** Everything of head office's that this build could not read. */
export const allLeftOut$ = (store: DocumentStore, syncScope: SyncScope): Observable<readonly LeftOutDocument[]> =>
  watchPulls(store, [], async () => {
    const states = await readPullStates(store, syncScope, COLLECTION_NAMES);
    return states.flatMap((state): LeftOutDocument[] => {
      if (state?.refusedUnder === undefined) return [];
      const { collection: collectionName, leftOut } = state;
      return leftOut ? leftOut.map((documentId) => ({ collectionName, documentId })) : [{ collectionName }];
    });
  });

/** Whether head office has a document of these collections that only a newer build can read. */
export const needsNewerBuild$ = (
  store: DocumentStore,
  syncScope: SyncScope,
  collections: readonly CollectionName[],
): Observable<boolean> =>
  watchPulls(store, [], async () => {
    const states = await readPullStates(store, syncScope, collections);
    return states.some((state) => state?.refusedUnder !== undefined);
  });

/**
 * Whether every collection was pulled to its end, which queues what head office lacks. A document that was left out as
 * unreadable does not count against it: that lasts until the till is updated.
 */
export async function wasComparedWithHeadOffice(store: DocumentStore, syncScope: SyncScope): Promise<boolean> {
  const states = await readPullStates(store, syncScope, COLLECTION_NAMES);
  return states.every((state) => state?.completedAt !== undefined);
}

/** `wasComparedWithHeadOffice` as a live value. */
export const comparedWithHeadOffice$ = (store: DocumentStore, syncScope: SyncScope): Observable<boolean> =>
  watchPulls(store, ["sync_state"], () => wasComparedWithHeadOffice(store, syncScope));

/** What `look` finds in the pull states, as a live value. */
export function watchPulls<T>(
  store: DocumentStore,
  affected: readonly AnyCollectionName[],
  look: () => Promise<T>,
): Observable<T> {
  return store.committed$.pipe(
    filter((tables) => tables.includes(REPLICATION_TABLE)),
    startWith(undefined),
    switchMap(look),
    distinctUntilChanged<T>(sameJson),
    // Live queries must have the last page before anybody is told that they are complete.
    tap(() => store.feed.flush(affected)),
    catchError((error: unknown) => (store.isClosed ? EMPTY : throwError(() => error))),
    takeUntil(store.closed$),
  );
}

const MAX_TRACKED_LEFT_OUT = 200;

/** Records which documents of a page this build could not read. The gap closes when each has arrived in a readable state. */
export function withGap(
  state: PullState,
  page: { readonly ids: readonly string[]; readonly unreadable: readonly Readonly<Record<string, unknown>>[] },
  schemaVersion: number,
): PullState {
  const isUntracked = state.refusedUnder !== undefined && !state.leftOut;
  if (isUntracked) return state;
  const before = (state.leftOut ?? []).filter((id) => !page.ids.includes(id));
  const leftOut = [...before, ...page.unreadable.map(({ id }) => String(id))];
  if (leftOut.length === 0) return { ...state, ...NO_GAP };
  const refusedUnder = state.refusedUnder ?? schemaVersion;
  if (leftOut.length > MAX_TRACKED_LEFT_OUT) return { ...state, ...NO_GAP, refusedUnder };
  const orders = { ...state.leftOutOrders };
  for (const { id, orderId } of page.unreadable) if (typeof orderId === "string") orders[String(id)] = orderId;
  const leftOutOrders = Object.fromEntries(Object.entries(orders).filter(([id]) => leftOut.includes(id)));
  return { ...state, refusedUnder, leftOut, leftOutOrders };
}

const NO_GAP = { refusedUnder: undefined, leftOut: undefined, leftOutOrders: undefined };

/** The state for pulling everything again. A collection that had a gap is not complete until that pull has ended. */
export const fromTheStart = (state: PullState): PullState => ({
  ...state,
  checkpoint: null,
  completedAt: state.refusedUnder === undefined ? state.completedAt : undefined,
  ...NO_GAP,
  trimmedUnder: undefined,
});

export const writePullState = (state: PullState): Steps<void> =>
  putRecords(REPLICATION_TABLE, [{ ...state } satisfies StoredRecord]);

/**
 * Makes the next pull of every collection start from the beginning. A collection that was complete still counts as
 * complete.
 */
export function* forgetCheckpoints(syncScope: SyncScope): Steps<void> {
  for (const collection of COLLECTION_NAMES) {
    const state = yield* readPullState(syncScope, collection);
    yield* writePullState({ ...fromTheStart(state), anew: undefined });
  }
}

const RESTORE_ID = "snapshot-restore";

/**
 * What a restored backup may hold that head office lacks and no outbox row lists: documents that were new when it was
 * written, or edits too. The first pull queues them.
 */
export type Unlisted = "new documents" | "edits";

/**
 * Restored data lacks what has happened since, this till's own payments and payouts included. So once for each
 * restore, no collection counts as pulled in full until it has caught up from its checkpoint.
 */
export const noteRestore = (store: DocumentStore, restoredAt: string, unlisted?: Unlisted): Promise<void> =>
  store.change([REPLICATION_TABLE, "order_drafts"], function* () {
    const noted = yield* getRecord(REPLICATION_TABLE, RESTORE_ID);
    if (noted?.["restoredAt"] === restoredAt) return;
    const completed = (yield* readRecords(REPLICATION_TABLE)).filter((state) => state["completedAt"]);
    const wasCompared = COLLECTION_NAMES.every((name) => completed.some(({ collection }) => collection === name));
    yield* putRecords(REPLICATION_TABLE, [
      ...completed.map((state) => ({ ...state, completedAt: undefined })),
      {
        id: RESTORE_ID,
        restoredAt,
        unlisted: unlisted ?? (wasCompared ? undefined : noted?.["unlisted"]),
        drafts: yield* readIds("order_drafts"),
      },
    ]);
  });

/**
 * Whether this order form came with restored data. The data that was replaced, or the computer that wrote the backup, has
 * the same form, and may have taken an order from it that head office has not heard of.
 */
export async function isDraftOfCopy(store: DocumentStore, draftId: string): Promise<boolean> {
  const restore = await readRestore(store);
  return ((restore?.["drafts"] ?? []) as readonly string[]).includes(draftId);
}

/** Returns `undefined` once a restored backup was compared with head office, and for any other data. */
export async function readUnlisted(store: DocumentStore, syncScope: SyncScope): Promise<Unlisted | undefined> {
  const unlisted = (await readRestore(store))?.["unlisted"] as Unlisted | undefined;
  return unlisted && !(await wasComparedWithHeadOffice(store, syncScope)) ? unlisted : undefined;
}

const readRestore = async (store: DocumentStore): Promise<StoredRecord | undefined> =>
  (await store.transact("readonly", [REPLICATION_TABLE], () => getRecord(REPLICATION_TABLE, RESTORE_ID))).value;
