import { concatMap, defer, EMPTY, filter, type Observable, switchMap, take } from "rxjs";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { branchCorrections$ } from "#ui/db/pay/corrections.ts";
import { pulledInFull$ } from "#ui/db/replication/pull-state.ts";
import { rack$ } from "#ui/db/shelves/rack.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { ONE_MONTH, TWO_MONTHS } from "#ui/db/workshop/artisan-figures.ts";
import { declines$ } from "#ui/db/workshop/declines.ts";
import { garmentHistory$ } from "#ui/db/workshop/garment-history.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";

/** A shop that never records when garments leave it has years of them. They are not preloaded. */
const MOST_IN_SHOP = 5000;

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
  defer(() => isCrowded(database, branch)).pipe(
    switchMap((crowded) => (crowded ? EMPTY : garmentsInStatuses$(database, branch, IN_SHOP_STATUSES))),
  ),
  ...[rack$, ONE_MONTH.spells$, branchCorrections$, declines$].map((read) => read(database, branch)),
  garmentHistory$(database, { ...branch, statuses: ["delivered", "cancelled"] }),
  garmentHistory$(database, { ...branch, statuses: ["delivered"], sentOnly: true }),
  TWO_MONTHS.spells$(database, branch),
];

async function isCrowded(database: TillDatabase, { brandId, storeId }: Branch): Promise<boolean> {
  const inShop = await database.order_details.findKeys({
    selector: { brandId, storeId, status: { $in: IN_SHOP_STATUSES } },
    index: ["brandId", "storeId", "status"],
  });
  return inShop.length > MOST_IN_SHOP;
}
