import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { sameCustomers$ } from "#ui/db/customers/same-customer.ts";
import { type OrderView, viewsOfOrders$ } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";

const MOST_LISTED = 3;

interface OtherOpenOrders {
  readonly views: readonly OrderView[];
  /** How many orders are not among `views`. */
  readonly more: number;
}

interface OtherOpenOrdersInput extends Branch {
  readonly customerId: string;
  readonly orderId: string;
  readonly currencyCode: CurrencyCode;
}

/**
 * The customer's other orders with a garment in this branch. First those of which the customer can take something
 * along, then the oldest.
 */
export const otherOpenOrders$ = (
  database: TillDatabase,
  { customerId, orderId, currencyCode, ...branch }: OtherOpenOrdersInput,
): Observable<OtherOpenOrders> =>
  combineLatest([
    garmentsInStatuses$(database, branch, IN_SHOP_STATUSES),
    sameCustomers$(database, branch.brandId),
  ]).pipe(
    map(([rows, { idsOf }]) => {
      const ids = idsOf(customerId);
      const others = rows.filter(({ order }) => ids.includes(order.customerId) && order.id !== orderId);
      const ready = others.filter(({ garment }) => garment.status === "ready_for_delivery");
      return [...groupBy([...ready, ...others], ({ order }) => order.id).values()].flatMap(([row]) => row?.order ?? []);
    }),
    switchMap((orders) =>
      orders.length === 0
        ? of({ views: [], more: 0 })
        : viewsOfOrders$(database, orders.slice(0, MOST_LISTED), { ...branch, currencyCode }).pipe(
            map((views) => ({ views, more: orders.length - views.length })),
          ),
    ),
  );
