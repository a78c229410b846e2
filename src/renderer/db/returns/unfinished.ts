import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { ORDER_NUMBER_INDEX } from "#ui/db/orders/ticket-lookup.ts";
import type { ReturnBody } from "#ui/db/returns/return-body.ts";
import { unansweredReturns$ } from "#ui/db/returns/sending.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Head office has recorded it, although its answer never came: its entries have arrived by replication. */
export function hasArrived({ lines }: ReturnBody, garments: readonly Pick<OrderDetail, "returns">[]): boolean {
  const arrived = new Set(garments.flatMap(({ returns = [] }) => returns.map(({ id }) => id)));
  return lines.some(({ entryId }) => arrived.has(entryId));
}

/** Orders with a recorded return whose money is still to be settled, because its answer was lost. */
export const ordersWithUnfinishedReturn$ = (database: TillDatabase): Observable<readonly Order[]> =>
  unansweredReturns$.pipe(
    switchMap((returns) => {
      const orderId = { $in: returns.map((body) => body.orderId) };
      if (orderId.$in.length === 0) return of([]);
      return combineLatest([
        database.orders.find({ selector: { id: orderId }, index: ORDER_NUMBER_INDEX }).$,
        database.order_details.find({ selector: { orderId }, index: ["orderId", "detailNumber"] }).$,
      ]).pipe(
        map(([orders, garments]) =>
          orders.filter(({ id }) => returns.some((body) => body.orderId === id && hasArrived(body, garments))),
        ),
      );
    }),
  );
