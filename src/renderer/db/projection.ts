import { defer, map, Observable, shareReplay, takeUntil } from "rxjs";
import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import type { CommittedChange } from "#ui/db/store/change-feed.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { recordPages } from "#ui/db/store/table-pages.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Something small about each document of a collection, by id, for what must be searched or added up at every key press.
 * All documents are read once, for the first who asks; after that the changes alone keep it up to date, for as long as the
 * database is open. `project` answers nothing for a document that doesn't belong in it.
 *
 * Everybody gets the same map each time it has changed.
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
 * Shows every document of a collection to `visit`, and then every change; a removal comes as `undefined`. A document may be
 * shown more than once. Emits when all have been shown, and again after each batch of changes.
 */
export const followDocuments = <C extends AnyCollectionName>(
  database: TillDatabase,
  collection: C,
  visit: (id: string, document: Documents[C] | undefined) => void,
): Observable<void> =>
  new Observable<void>((subscriber) => {
    const take = (id: string, document: unknown) => visit(id, document as Documents[C] | undefined);
    const takeAll = (changes: readonly CommittedChange[]) => {
      for (const { id, after } of changes) take(id, after);
      subscriber.next();
    };

    // What changes during the reading may have been read already or not: taken again afterwards, it is right either way.
    let missed: CommittedChange[] | undefined = [];
    const stop = database.feed.subscribe(collection, (changes) => {
      if (missed) missed.push(...changes);
      else takeAll(changes);
    });
    const readAll = async () => {
      for await (const { rows } of recordPages(database, collection)) {
        if (subscriber.closed) return;
        for (const record of rows) take(record.id, documentOf(record));
      }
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
