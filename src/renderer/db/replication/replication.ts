import { subscribe, tryInvoke } from "#bridge/page/client.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { HOST_SYNC_CLIENT } from "#ui/db/replication/wire.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";

/** The page's only instance. */
const lifecycle = new ReplicationLifecycle({
  syncClient: HOST_SYNC_CLIENT,
  start: () => tryInvoke("sync:start"),
  stop: () => tryInvoke("sync:stop"),
  onEvent: (listener) => subscribe("sync:event", listener),
  onStatus: (listener) => subscribe("sync:status", listener),
});

export const getReplicationStatus = () => lifecycle.status.current;

/** Returns the unsubscribe function. */
export const subscribeToReplicationStatus = (listener: () => void) => lifecycle.status.subscribe(listener);

/** Never rejects: failures appear in the status. */
export const startReplication = (database: DocumentStore, brandId: string, storeId: string) =>
  lifecycle.start(database, { brandId, storeId });

export const stopReplication = () => lifecycle.stop();

export const fullResync = (database: DocumentStore, brandId: string, storeId: string) =>
  lifecycle.fullResync(database, { brandId, storeId });

/** Makes every collection pull from its current checkpoint. */
export const resyncAll = () => lifecycle.resyncAll();

/** Resolves to whether everything of a collection has arrived that head office had at the time of the call. */
export const catchUp = async (collection: CollectionName): Promise<boolean> =>
  (await lifecycle.replicationFor(collection)?.catchUp()) ?? false;

export const isSyncOnline = () => lifecycle.status.current.connection.state === "online";
