import { first, firstValueFrom, of, skipWhile, timeout } from "rxjs";
import { log } from "#bridge/page/client.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { replicationFor } from "#ui/db/replication/replication.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";

const PULL_WAIT_MS = 5000;

/** Pulls the collections, so that a following read is fresh. Waits a few seconds at most, and never rejects. */
export async function pullCollections(store: DocumentStore, collections: readonly CollectionName[]): Promise<void> {
  await Promise.all(collections.map(pullCollection));
  // Live queries get replicated changes in batches, and would still show what was there before.
  store.feed.flush(collections);
}

async function pullCollection(collection: CollectionName): Promise<void> {
  const replication = replicationFor(collection);
  if (!replication || replication.isStopped()) return;
  const settled = firstValueFrom(
    replication.active$.pipe(
      skipWhile((isActive) => !isActive),
      first((isActive) => !isActive),
      timeout({ first: PULL_WAIT_MS, with: () => of("timed out") }),
    ),
  );
  replication.reSync();
  if ((await settled) === "timed out") {
    log.info("print-request", "pull did not settle in time; reading what is here", { collection });
  }
}
