import { defer, map, Observable, shareReplay, takeUntil } from "rxjs";
import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import type { CommittedChange } from "#ui/db/store/change-feed.ts";
import type { StoredRecord } from "#ui/db/store/port.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { readFromBothEnds, recordPages } from "#ui/db/store/table-pages.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * A live map from id to a small entry for each document, for searching or summing on every key press. The first
 * subscriber reads the collection once; then changes keep the map current until the database closes. `project` returns
 * `undefined` to leave a document out.
 *
 * Every emission is the same map object, mutated in place.
 */
export const projection = <C extends AnyCollectionName, Entry>(
  database: TillDatabase,
  collection: C,
  project: (document: Documents[C]) => Entry | undefined,
): Observable<ReadonlyMap<string, Entry>> =>
  defer(() => {
    const entries = new Map<string, Entry>();
    return followDocuments(database, collection, (id, document) => {
      const entry = document === undefined ? undefined : project(document);
      if (entry === undefined) entries.delete(id);
      else entries.set(id, entry);
    }).pipe(map(() => entries));
  }).pipe(shareReplay(1));

/**
 * Calls `visit` with every document of a collection, and then with every change; a removal comes as `undefined`. A
 * document may be visited more than once. Emits after the first full pass, and again after each batch of changes.
 *
 * The first pass goes in the order of the ids. `inAnyOrder` gives that up, and is faster.
 */
export const followDocuments = <C extends AnyCollectionName>(
  database: TillDatabase,
  collection: C,
  visit: (id: string, document: Documents[C] | undefined) => void,
  { inAnyOrder = false } = {},
): Observable<void> =>
  new Observable<void>((subscriber) => {
    const take = (id: string, document: unknown) => visit(id, document as Documents[C] | undefined);
    const takeAll = (changes: readonly CommittedChange[]) => {
      for (const { id, after } of changes) take(id, after);
      subscriber.next();
    };

    // A change during the read may or may not be in its pages. Applying it again afterwards is right in both cases.
    let missed: CommittedChange[] | undefined = [];
    const stop = database.feed.subscribe(collection, (changes) => {
      if (missed) missed.push(...changes);
      else takeAll(changes);
    });
    const takePage = (records: readonly StoredRecord[]): boolean => {
      if (subscriber.closed) return false;
      for (const record of records) take(record.id, documentOf(record));
      return true;
    };
    const readAll = async () => {
      if (inAnyOrder) await readFromBothEnds(database, collection, takePage);
      else for await (const { rows } of recordPages(database, collection)) if (!takePage(rows)) break;
      database.feed.flush([collection]);
    };
    readAll().then(
      () => {
        const changes = missed ?? [];
        missed = undefined;
        takeAll(changes);
      },
      (error: unknown) => (database.isClosed ? subscriber.complete() : subscriber.error(error)),
    );
    return stop;
  }).pipe(takeUntil(database.closed$));
