import { concat, filter, type Observable, take } from "rxjs";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { keptCorrections$ } from "#ui/db/pay/corrections.ts";
import { pulledInFull$ } from "#ui/db/replication/pull-state.ts";
import { rack$ } from "#ui/db/shelves/rack.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { recentSpells$ } from "#ui/db/workshop/artisan-figures.ts";
import { declines$ } from "#ui/db/workshop/declines.ts";
import { garmentHistory$ } from "#ui/db/workshop/garment-history.ts";
import { garmentsInStatus$ } from "#ui/db/workshop/garments-in-shop.ts";

/**
 * Preloads the stations' data, so that they open fast the first time. The reads run one at a time, and not during the
 * first replication, when they would have to process every pulled page.
 */
export function prepareStations$(database: TillDatabase, branch: Branch): Observable<unknown> {
  const steps: readonly Observable<unknown>[] = [
    pulledInFull$(database, branch, ["orders", "order_details", "designer_assignments"]).pipe(filter(Boolean)),
    ...IN_SHOP_STATUSES.map((status) => garmentsInStatus$(database, branch, status)),
    ...[rack$, recentSpells$, keptCorrections$, declines$].map((read) => read(database, branch)),
    garmentHistory$(database, { ...branch, statuses: ["delivered", "cancelled"] }),
    garmentHistory$(database, { ...branch, statuses: ["delivered"], sentOnly: true }),
  ];
  return concat(...steps.map((step$) => step$.pipe(take(1))));
}
