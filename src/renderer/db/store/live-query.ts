import { Observable } from "rxjs";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import type { CommittedChange } from "#ui/db/store/change-feed.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { LiveRows } from "#ui/db/store/live-rows.ts";
import type { Plan } from "#ui/db/store/plan.ts";
import type { Committed } from "#ui/db/store/port.ts";
import { QueryReader } from "#ui/db/store/query-reader.ts";
import type { PlainDocument } from "#ui/db/store/record.ts";

/**
 * Emits the result of a query, and again after each change of it. The database is read once, and again only when a row
 * leaves a limited result. Changes that are committed between two pages of the read are applied before emitting.
 */
export const liveQuery = (
  store: DocumentStore,
  collection: AnyCollectionName,
  plan: Plan,
): Observable<readonly PlainDocument[]> =>
  new Observable((subscriber) => {
    const live = new LiveRows(plan);
    let readAt = 0;
    let duringRead: CommittedChange[] | undefined;
    const reading = new AbortController();
    const unread = (changes: readonly CommittedChange[]) => changes.filter(({ order }) => order > readAt);

    const read = async (): Promise<void> => {
      duringRead = [];
      const { value, order } = await readInPages(store, collection, plan, reading.signal);
      if (subscriber.closed) return;
      const changes = duringRead;
      duringRead = undefined;
      readAt = order;
      live.replace(value);
      if (live.apply(unread(changes)) === "unknown") await read();
      else subscriber.next(live.rows);
    };
    const start = () =>
      void read().catch((error: unknown) => {
        if (!subscriber.closed) subscriber.error(error);
      });

    const unsubscribe = store.feed.subscribe(collection, (changes) => {
      duringRead?.push(...changes);
      const outcome = duringRead ? "same" : live.apply(unread(changes));
      if (outcome === "changed") subscriber.next(live.rows);
      else if (outcome === "unknown") start();
    });
    start();
    return () => {
      unsubscribe();
      reading.abort();
    };
  });

/** One transaction per page, so that writes get in between. `order` is that of the first page. */
async function readInPages(
  store: DocumentStore,
  collection: AnyCollectionName,
  plan: Plan,
  signal: AbortSignal,
): Promise<Committed<readonly PlainDocument[]>> {
  const reader = new QueryReader(plan);
  const { order } = await store.transact("readonly", [collection], () => reader.readPage());
  if (reader.isDone) return { value: reader.documents, order };
  do {
    signal.throwIfAborted();
    await store.readAfterWrites([collection], () => reader.readPage());
  } while (!reader.isDone);
  // A replicated change may have moved a document into the part that was already read.
  store.feed.flush([collection]);
  return { value: reader.documents, order };
}
