import { defer, map, Observable, shareReplay, takeUntil } from "rxjs";
import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import type { CommittedChange } from "#ui/db/store/change-feed.ts";
import { SummedRead, type SumRule } from "#ui/db/store/kept-sums.ts";
import type { StoredRecord } from "#ui/db/store/port.ts";
import { documentOf } from "#ui/db/store/record.ts";
import { readFromBothEnds, recordPages } from "#ui/db/store/table-pages.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * A live map from id to a small entry for each document, for searching or summing on every key press. The first
 * subscriber reads the collection once; then changes keep the map current until the database closes. `project` returns
 * `undefined` to leave a document out. If it leaves out nearly all old ones, `sums` saves reading them at each start.
 *
 * Every emission is the same map object, mutated in place.
 */
export const projection = <C extends AnyCollectionName, Entry>(
  database: TillDatabase,
  collection: C,
  project: (document: Documents[C]) => Entry | undefined,
  sums?: Pick<SumRule<Documents[C], Entry>, "name" | "since">,
): Observable<ReadonlyMap<string, Entry>> =>
  defer(() => {
    const entries = new Map<string, Entry>();
    const set = (id: string, entry: Entry | undefined) => {
      if (entry === undefined) entries.delete(id);
      else entries.set(id, entry);
    };
    return followDocuments(
      database,
      collection,
      (id, document) => set(id, document && project(document)),
      sums && {
        ...sums,
        start: () => new Map<string, Entry>(),
        add(sum, document) {
          const entry = project(document);
          if (entry !== undefined) sum.set((document as { readonly id: string }).id, entry);
        },
        take: (sum) => sum.forEach((entry, id) => set(id, entry)),
      },
    ).pipe(map(() => entries));
  }).pipe(shareReplay(1));

interface ChangeOf<Document> {
  readonly id: string;
  readonly before?: Document;
  readonly after?: Document;
}

/**
 * Calls `visit` with every document of a collection, and then with every change; a removal comes as `undefined`. A
 * document may be visited more than once. Emits after the first full pass, and again after each batch of changes.
 *
 * The first pass goes in the order of the ids. With `sums` it does not, and leaves out old documents that were added up
 * before. If one of these changes, `visit` also receives the state that was added up.
 */
export const followDocuments = <C extends AnyCollectionName, Sum>(
  database: TillDatabase,
  collection: C,
  visit: (id: string, document: Documents[C] | undefined, summed?: Documents[C]) => void,
  sums?: SumRule<Documents[C], Sum>,
): Observable<void> =>
  new Observable<void>((subscriber) => {
    const summedRead = sums && new SummedRead(database, collection, sums);
    const takeAll = (changes: readonly CommittedChange[]) => {
      for (const { id, before, after } of changes as readonly ChangeOf<Documents[C]>[]) {
        visit(id, after, summedRead?.includes(id) ? before : undefined);
      }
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
      for (const record of records) {
        const document = documentOf(record) as unknown as Documents[C];
        visit(record.id, document);
        summedRead?.add(document);
      }
      return true;
    };
    const readAll = async () => {
      if (summedRead) {
        for (const range of await summedRead.begin()) await readFromBothEnds(database, collection, takePage, range);
        // On a full disk, or if the till closes, the next start adds them up again.
        if (!subscriber.closed) summedRead.keep().catch(() => {});
      } else for await (const { rows } of recordPages(database, collection)) if (!takePage(rows)) break;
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
