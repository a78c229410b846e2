import { type SyncState, syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import { isLocalCollection } from "#shared/registry/schemas.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { versionOf } from "#ui/db/merge/merge.ts";
import { afterEdit, type DocumentNotes, isPushed, type Unsent, unsentOf } from "#ui/db/outbox/unsent.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { documentOf, type PlainDocument } from "#ui/db/store/record.ts";
import { getRecord } from "#ui/db/store/requests.ts";
import type { Change, WriteHook, WriteScope } from "#ui/db/store/write-scope.ts";

/** Adds an outbox row to each write that must be pushed, in the same transaction. */
export const OUTBOX_HOOK: WriteHook = {
  tablesFor: (collections) => (collections.some(isPushed) ? ["sync_state"] : []),

  *write(scope, change, notes?: DocumentNotes) {
    const { collection, id, before, after } = change;
    if (isPushed(collection)) {
      const row = yield* getRecord("sync_state", syncStateId(collection, id));
      const unsent = afterEdit(unsentOf(row), before, after, notes);
      // The notes are still needed when head office's state arrives.
      yield* scope.put(change, notes);
      yield* putRow(scope, row && documentOf(row), unsent && waitingRow(collection, id), unsent);
    } else if (isLocalCollection(collection)) {
      yield* scope.put(change);
    } else {
      // This collection is never pushed. Remember head office's version, so that the next pull overwrites the local
      // write.
      const known = notes?.known ?? (before ? versionOf(before) : 0);
      yield* scope.put(change, { ...notes, known });
    }
  },
};

/** The collections whose writes go into the outbox. */
export const watchedCollections = () => COLLECTION_NAMES.filter(isPushed);

export const waitingRow = (collectionName: SyncState["collectionName"], documentId: string): SyncState => ({
  id: syncStateId(collectionName, documentId),
  collectionName,
  documentId,
  status: "pending",
  updatedAt: nowAsDateString(),
  attempts: 0,
});

/** Writes an outbox row with its notes, or removes it. */
export function* putRow(
  scope: WriteScope,
  before: PlainDocument | undefined,
  after: SyncState | undefined,
  unsent: Unsent | undefined,
): Steps<void> {
  const id = after?.id ?? before?.id;
  if (id === undefined) return;
  const change: Change = { collection: "sync_state", id, before, after };
  yield* scope.put(change, after && unsent);
}
