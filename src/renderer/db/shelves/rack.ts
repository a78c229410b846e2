import { combineLatest, distinctUntilChanged, map, type Observable } from "rxjs";
import { buildRack, type RackContents, type ShelfLayout, type ShelfRack } from "#shared/business/workshop/rack.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { readGarments } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Counting reads every shelved garment, so it is done once and then updated from the change feed. */
export const rack$ = keptForSession((database, { storeId }): Observable<RackContents> =>
  combineLatest({
    shelves: database.shelves.find({
      selector: { deletedAt: "", storeId },
      index: ["deletedAt", "storeId", "rowIndex", "columnIndex"],
      sort: { rowIndex: "asc", columnIndex: "asc" },
    }).$,
    occupancy: database.order_details
      .find({ selector: { shelfId: { $gt: "" }, storeId }, index: ["shelfId"] })
      .$.pipe(map(countByBin), distinctUntilChanged(areSameCounts)),
  }),
);

export const shelfRack$ = (
  database: TillDatabase,
  query: Branch & { readonly layout: ShelfLayout | undefined },
): Observable<ShelfRack> => rack$(database, query).pipe(map((contents) => buildRack(query.layout, contents)));

/** The bins that hold the order's other garments. */
export async function siblingBinIds(
  database: TillDatabase,
  orderId: string,
  exceptGarmentIds: readonly string[],
): Promise<string[]> {
  const garments = await readGarments(database, { id: orderId });
  return garments.flatMap(({ id, shelfId }) => (shelfId && !exceptGarmentIds.includes(id) ? shelfId : []));
}

type Counts = RackContents["occupancy"];

function countByBin(garments: readonly OrderDetail[]): Counts {
  const counts = new Map<string, number>();
  for (const { shelfId = "" } of garments) counts.set(shelfId, (counts.get(shelfId) ?? 0) + 1);
  return counts;
}

const areSameCounts = (a: Counts, b: Counts): boolean =>
  a.size === b.size && [...a].every(([binId, count]) => b.get(binId) === count);
