import { map, type Observable, of, switchMap } from "rxjs";
import { contributionOf, type CustomerStanding, standingOf } from "#shared/business/customers/standing.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { viewsOfOrders$ } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface StandingsWanted extends Branch {
  readonly customerIds: readonly string[];
  readonly currencyCode: CurrencyCode;
}

/** Emits the standing of each given customer, computed from one branch's orders. */
export function customerStanding$(
  database: TillDatabase,
  { brandId, storeId, customerIds, currencyCode }: StandingsWanted,
): Observable<ReadonlyMap<string, CustomerStanding>> {
  if (customerIds.length === 0 || !brandId || !storeId) return of(new Map());
  const orders$ = database.orders.find({
    selector: { brandId, storeId, customerId: { $in: customerIds } },
    index: ["brandId", "customerId", "createdAt"],
  }).$;
  return orders$.pipe(
    switchMap((orders) => viewsOfOrders$(database, orders, { brandId, currencyCode })),
    map((views) => {
      const viewsByCustomer = groupBy(views, ({ order }) => order.customerId);
      const contributionsOf = (customerId: string) => (viewsByCustomer.get(customerId) ?? []).map(contributionOf);
      return new Map(customerIds.map((id) => [id, standingOf(contributionsOf(id), currencyCode)]));
    }),
  );
}
