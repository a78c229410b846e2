import { concatMap, defer, EMPTY, filter, type Observable, switchMap, take } from "rxjs";
import { IN_SHOP_STATUSES, type InShopStatus } from "#shared/business/workshop/garment-status.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { branchCorrections$ } from "#ui/db/pay/corrections.ts";
import { pulledInFull$ } from "#ui/db/replication/pull-state.ts";
import { rack$ } from "#ui/db/shelves/rack.ts";
import { readIds } from "#ui/db/store/requests.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { ONE_MONTH, TWO_MONTHS } from "#ui/db/workshop/artisan-figures.ts";
import { declines$ } from "#ui/db/workshop/declines.ts";
import { garmentHistory$ } from "#ui/db/workshop/garment-history.ts";
import { garmentsInStatus$ } from "#ui/db/workshop/garments-in-shop.ts";

/** A shop that never updates its garments' statuses has years of them in one status. Such a status is not preloaded. */
const MOST_IN_A_STATUS = 5000;

/**
 * Preloads the stations' data, so that they open fast the first time. The reads run one at a time, and not during the
 * first replication, when they would have to process every pulled page.
 */
export const prepareStations$ = (database: TillDatabase, branch: Branch): Observable<unknown> =>
  pulledInFull$(database, branch, ["orders", "order_details", "designer_assignments"]).pipe(
    filter(Boolean),
    take(1),
    concatMap(() => keptReads(database, branch)),
    concatMap((read$) => read$.pipe(take(1))),
  );

/** In order: first the data that a station shows when it opens, then the data for its filters. */
const keptReads = (database: TillDatabase, branch: Branch): readonly Observable<unknown>[] => [
  ...IN_SHOP_STATUSES.map((status) =>
    defer(() => isCrowded(database, branch, status)).pipe(
      switchMap((crowded) => (crowded ? EMPTY : garmentsInStatus$(database, branch, status))),
    ),
  ),
  ...[rack$, ONE_MONTH.spells$, branchCorrections$, declines$].map((read) => read(database, branch)),
  garmentHistory$(database, { ...branch, statuses: ["delivered", "cancelled"] }),
  garmentHistory$(database, { ...branch, statuses: ["delivered"], sentOnly: true }),
  TWO_MONTHS.spells$(database, branch),
];

async function isCrowded(database: TillDatabase, { brandId, storeId }: Branch, status: InShopStatus): Promise<boolean> {
  const key = [brandId, storeId, status];
  const ids = await database.readAfterWrites(["order_details"], () =>
    readIds("order_details", {
      index: ["brandId", "storeId", "status"],
      range: { lower: key, upper: key },
      count: MOST_IN_A_STATUS + 1,
    }),
  );
  return ids.length > MOST_IN_A_STATUS;
}
