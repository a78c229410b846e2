import { firstValueFrom, from, of, timeout } from "rxjs";
import { log } from "#bridge/page/client.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { catchUp } from "#ui/db/replication/replication.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";

const PULL_WAIT_MS = 5000;

/** Pulls the collections, so that a following read is fresh. Waits a few seconds at most, and never rejects. */
export async function pullCollections(store: DocumentStore, collections: readonly CollectionName[]): Promise<void> {
  await Promise.all(collections.map(pullCollection));
  // Live queries get replicated changes in batches, and would still show what was there before.
  store.feed.flush(collections);
}

async function pullCollection(collection: CollectionName): Promise<void> {
  const caughtUp$ = from(catchUp(collection)).pipe(timeout({ first: PULL_WAIT_MS, with: () => of("timed out") }));
  if ((await firstValueFrom(caughtUp$)) === "timed out") {
    log.info("print-request", "pull did not settle in time; reading what is here", { collection });
  }
}
