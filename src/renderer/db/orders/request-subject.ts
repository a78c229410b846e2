import { combineLatest, map, type Observable, of } from "rxjs";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The number of the order or garment that a phone's request names, as far as it has reached this till. */
export const requestSubject$ = (
  database: TillDatabase,
  { orderId, orderDetailId }: { readonly orderId: string; readonly orderDetailId?: string },
): Observable<{ readonly number?: string; readonly isHere: boolean }> =>
  combineLatest([
    database.orders.get$(orderId),
    orderDetailId ? database.order_details.get$(orderDetailId) : of(undefined),
  ]).pipe(
    map(([order, garment]) => ({
      number: order && formatOrderNumber({ ...order, detailNumber: garment?.detailNumber }),
      isHere: Boolean(order && (garment || !orderDetailId)),
    })),
  );
