import { map, type Observable, switchMap } from "rxjs";
import { changesFromTrials } from "#shared/business/workshop/trials.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const NEWEST_ORDERS = 20;

interface ChangesQuery {
  readonly brandId: string;
  readonly customerId: string;
}

/** What trials have changed about the garments made by each of a customer's saved measurements, by the measurement's id. */
export const trialChangesByMeasurement$ = (
  database: TillDatabase,
  { brandId, customerId }: ChangesQuery,
): Observable<ReadonlyMap<string, readonly string[]>> =>
  database.orders
    .find({
      selector: { brandId, customerId },
      index: ["brandId", "customerId", "createdAt"],
      sort: { createdAt: "desc" },
      limit: NEWEST_ORDERS,
    })
    .$.pipe(
      switchMap((orders) => {
        const orderId = { $in: orders.map(({ id }) => id) };
        return database.order_details.find({ selector: { orderId }, index: ["orderId", "detailNumber"] }).$;
      }),
      map((garments) => {
        const changed = garments.flatMap(({ sourceProfileMeasurementId: id, trials }) =>
          id ? changesFromTrials(trials).map((change) => ({ id, change })) : [],
        );
        const byId = [...groupBy(changed, ({ id }) => id)];
        // Several garments of one order are often changed in the same way.
        return new Map(byId.map(([id, all]) => [id, [...new Set(all.map(({ change }) => change))]]));
      }),
    );
