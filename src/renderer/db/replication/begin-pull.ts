import { log } from "#bridge/page/client.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { putRow, waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { documentNotesOf, headOfficeHas, isPushed } from "#ui/db/outbox/unsent.ts";
import { belongsTo } from "#ui/db/replication/foreign-writes.ts";
import { rowRange } from "#ui/db/replication/local-records.ts";
import {
  fromTheStart,
  type SyncScope,
  type PullState,
  readPullState,
  writePullState,
} from "#ui/db/replication/pull-state.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { DELIVERED_TABLE, REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { deleteRecords, getRecords, readIds } from "#ui/db/store/requests.ts";

/** Returns the state to pull from. A pull from the beginning over existing documents is marked with `anew`. */
export const beginPull = (store: DocumentStore, syncScope: SyncScope, collection: CollectionName): Promise<PullState> =>
  store.change([collection, REPLICATION_TABLE, DELIVERED_TABLE], function* () {
    const stored = yield* readPullState(syncScope, collection);
    const { version } = store.model.schemas[collection];
    // A newer schema may accept what an older one left out, so everything is pulled again.
    const hasClosedGap = [stored.refusedUnder, stored.trimmedUnder].some(
      (older) => older !== undefined && older < version,
    );
    const state = hasClosedGap ? fromTheStart(stored) : stored;
    if (state.checkpoint !== null) return state;

    yield* forgetDelivered(state);
    const isEmpty = (yield* readIds(collection, { count: 1 })).length === 0;
    const begun = { ...state, anew: isEmpty ? undefined : 0 };
    yield* writePullState(begun);
    return begun;
  });

/**
 * Ends a pull. A pull from the beginning has delivered everything that head office has. Any other local document was
 * never sent or was lost there, so it is queued: after a restore no outbox row would say so.
 */
export async function completePull(
  store: DocumentStore,
  syncScope: SyncScope,
  state: PullState,
  isStopped: () => boolean,
): Promise<void> {
  const { collection } = state;
  if (state.anew !== undefined && isPushed(collection)) await offerMissing(store, syncScope, state);
  // A full re-sync may have started the next pull by now, which must not be marked as complete.
  if (isStopped()) return;
  if (state.anew === undefined && state.completedAt !== undefined) return;
  await store.change([REPLICATION_TABLE, DELIVERED_TABLE], function* () {
    const current = yield* readPullState(syncScope, collection);
    yield* forgetDelivered(current);
    const completedAt = current.completedAt ?? currentInstant();
    yield* writePullState({ ...current, anew: undefined, completedAt });
  });
}

const deliveredRange = ({ id }: PullState) => ({ lower: `${id}|`, upper: `${id}|\uffff` });

function* forgetDelivered(state: PullState): Steps<void> {
  yield* deleteRecords(DELIVERED_TABLE, yield* readIds(DELIVERED_TABLE, { range: deliveredRange(state) }));
}

const OFFERED_AT_ONCE = 50;

async function offerMissing(store: DocumentStore, syncScope: SyncScope, state: PullState): Promise<void> {
  const { collection } = state;
  const missing = await idsNotDelivered(store, state);

  let offered = 0;
  for (let at = 0; at < missing.length; at += OFFERED_AT_ONCE) {
    offered += await store.change([collection, "sync_state"], (scope) => {
      const ids = missing.slice(at, at + OFFERED_AT_ONCE);
      return offer(ids, scope);
    });
  }
  if (offered > 0) {
    log.info("sync", "documents the server no longer reached were offered again", {
      collection,
      stuck: missing.length,
      offered,
    });
  }

  function* offer(ids: readonly string[], scope: Parameters<typeof putRow>[0]): Steps<number> {
    const rowIds = ids.map((id) => syncStateId(collection, id));
    const waiting = new Set((yield* getRecords("sync_state", rowIds)).map((row) => row?.id));
    let count = 0;
    for (const record of yield* getRecords(collection, ids)) {
      if (!record || !belongsTo(syncScope, collection, record)) continue;
      const row = waitingRow(collection, record.id);
      if (waiting.has(row.id)) continue;
      // Somebody has dismissed its refusal.
      if (headOfficeHas({ notes: documentNotesOf(record) }) === "no") continue;
      yield* putRow(scope, undefined, row, { edits: 0 });
      count++;
    }
    return count;
  }
}

/** The documents that the pull has not shown and that are not in the outbox. */
function idsNotDelivered(store: DocumentStore, state: PullState): Promise<readonly string[]> {
  const { collection } = state;
  // Read in pages, because a sale may need the collection. Read from a snapshot, or a document that is written and pushed
  // meanwhile would look as if head office lacked it.
  return store.withSnapshot([collection, "sync_state", DELIVERED_TABLE], async (snapshot) => {
    const known = new Set<unknown>();
    for await (const pages of snapshot.pages(DELIVERED_TABLE, deliveredRange(state))) {
      for (const id of pages.flatMap((page) => page["ids"] as readonly string[])) known.add(id);
    }
    for await (const rows of snapshot.pages("sync_state", rowRange(collection))) {
      for (const row of rows) known.add(row["documentId"]);
    }
    const missing: string[] = [];
    for await (const ids of snapshot.ids(collection)) missing.push(...ids.filter((id) => !known.has(id)));
    return missing;
  });
}
