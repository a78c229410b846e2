import { map, Observable, switchMap } from "rxjs";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Maps each garment's id to its newest design revision. Reads only index entries, because a design can be a megabyte.
 */
export const latestDesignRevisions$ = (
  database: TillDatabase,
  { brandId, garmentIds }: { readonly brandId: string; readonly garmentIds: readonly string[] },
): Observable<ReadonlyMap<string, number>> =>
  new Observable<void>((subscriber) => {
    subscriber.next();
    return database.feed.subscribe("garment_designs", () => subscriber.next());
  }).pipe(
    switchMap(() =>
      database.garment_designs.findKeys({
        selector: { brandId, orderDetailId: { $in: garmentIds } },
        index: ["brandId", "orderDetailId", "designRevision"],
      }),
    ),
    map((keys) => {
      const oldestFirst = keys.toSorted((a, b) => a.designRevision - b.designRevision);
      return new Map(oldestFirst.map(({ orderDetailId, designRevision }) => [orderDetailId, designRevision]));
    }),
  );
