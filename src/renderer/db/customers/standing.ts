import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import { contributionOf, type CustomerStanding, standingOf } from "#shared/business/customers/standing.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface StandingsWanted {
  readonly brandId: string;
  readonly storeId: string;
  readonly customerIds: readonly string[];
  readonly currencyCode: CurrencyCode;
}

/** The standing of each asked customer, from the orders of one branch. */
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
    switchMap((orders) => {
      const orderId = { $in: orders.map(({ id }) => id) };
      const ordersOf = groupBy(orders, ({ customerId }) => customerId);
      return combineLatest([
        database.order_details.find({ selector: { orderId }, index: ["orderId", "detailNumber"] }).$,
        database.payments.find({ selector: { brandId, orderId }, index: ["brandId", "orderId", "paidAt"] }).$,
      ]).pipe(
        map(([garments, payments]) => {
          const garmentsOf = groupBy(garments, (garment) => garment.orderId);
          const paymentsOf = groupBy(payments, (payment) => payment.orderId);
          const contributionsOf = (customerId: string) =>
            (ordersOf.get(customerId) ?? []).map((order) =>
              contributionOf(order, garmentsOf.get(order.id) ?? [], paymentsOf.get(order.id) ?? [], currencyCode),
            );
          return new Map(customerIds.map((id) => [id, standingOf(contributionsOf(id), currencyCode)]));
        }),
      );
    }),
  );
}
