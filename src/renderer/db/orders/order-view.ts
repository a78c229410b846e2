import { combineLatest, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import { sortedByNumber } from "#shared/business/orders/order-rules.ts";
import { type OrderTotals, orderTotals } from "#shared/business/orders/order-totals.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { ORDER_PAYMENT_STATUSES } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { readOrderGap, watchPulls } from "#ui/db/replication/pull-state.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A committed order with everything booked under it. */
export interface OrderView {
  readonly order: Order;
  /** By number, the cancelled ones included. */
  readonly garments: readonly OrderDetail[];
  /** The oldest first, the voided ones included. */
  readonly payments: readonly Payment[];
  readonly totals: OrderTotals;
}

/**
 * Emits `null` while the order is not on this terminal, so that a screen can distinguish "not found" from "loading".
 */
export function orderView$(
  database: TillDatabase,
  orderId: string,
  currencyCode: CurrencyCode,
): Observable<OrderView | null> {
  const order$ = database.orders.get$(orderId);
  // The index of payments begins with the brand, which only the order knows.
  return order$.pipe(
    distinctUntilChanged((before, after) => before?.brandId === after?.brandId),
    switchMap((found) =>
      found
        ? combineLatest([order$, garmentsOf$(database, found), paymentsOf(database, found).$]).pipe(
            map(([order, garments, payments]) => (order ? viewOf(order, garments, payments, currencyCode) : null)),
          )
        : of(null),
    ),
  );
}

/** The views of several orders of one brand, in the order given. */
export function viewsOfOrders$(
  database: TillDatabase,
  orders: readonly Order[],
  { brandId, currencyCode }: { readonly brandId: string; readonly currencyCode: CurrencyCode },
): Observable<readonly OrderView[]> {
  const orderId = { $in: orders.map(({ id }) => id) };
  return combineLatest([
    database.order_details.find({ selector: { orderId }, index: ["orderId", "detailNumber"] }).$,
    database.payments.find({ selector: { brandId, orderId }, index: ["brandId", "orderId", "paidAt"] }).$,
  ]).pipe(
    map(([garments, payments]) => {
      const garmentsByOrder = groupBy(sortedByNumber(garments), (garment) => garment.orderId);
      const paymentsByOrder = groupBy(payments, (payment) => payment.orderId);
      return orders.map((order) =>
        viewOf(order, garmentsByOrder.get(order.id) ?? [], paymentsByOrder.get(order.id) ?? [], currencyCode),
      );
    }),
  );
}

export async function readOrderView(
  database: TillDatabase,
  orderId: string,
  currencyCode: CurrencyCode,
): Promise<OrderView | undefined> {
  const order = await database.orders.get(orderId);
  if (!order) return undefined;
  const [garments, payments] = await Promise.all([readGarments(database, order), paymentsOf(database, order).exec()]);
  return viewOf(order, garments, payments, currencyCode);
}

/**
 * Payments can arrive after their order, and one by one, and the customer must not be asked for that money again. The
 * order's stored status tells that more was paid than the payments here add up to.
 */
export const lacksPayments = ({ order, totals }: OrderView): boolean =>
  ORDER_PAYMENT_STATUSES.indexOf(order.paymentStatus) > ORDER_PAYMENT_STATUSES.indexOf(totals.computedPaymentStatus);

/**
 * Whether garments or payments of the order may be missing here, as on a new or restored till. What the shop seems to owe
 * its customer may then be the price of a garment, or have been given back.
 */
export const lacksEntries$ = (
  database: TillDatabase,
  { id, brandId, storeId }: Pick<Order, "id" | "brandId" | "storeId">,
): Observable<boolean> =>
  watchPulls(database, [], async () => {
    const gap = await readOrderGap(database, { brandId, storeId }, id, ["order_details", "payments"]);
    return gap !== undefined;
  });

export const garmentsOf$ = (database: TillDatabase, order: Pick<Order, "id">): Observable<readonly OrderDetail[]> =>
  garmentsOf(database, order).$.pipe(map(sortedByNumber));

export const readGarments = async (database: TillDatabase, order: Pick<Order, "id">): Promise<readonly OrderDetail[]> =>
  sortedByNumber(await garmentsOf(database, order).exec());

export const paymentsOf = (database: TillDatabase, order: Pick<Order, "id" | "brandId">) =>
  database.payments.find({
    selector: { brandId: order.brandId, orderId: order.id },
    index: ["brandId", "orderId", "paidAt"],
  });

const garmentsOf = (database: TillDatabase, order: Pick<Order, "id">) =>
  database.order_details.find({ selector: { orderId: order.id }, index: ["orderId", "detailNumber"] });

export const viewOf = (
  order: Order,
  garments: readonly OrderDetail[],
  payments: readonly Payment[],
  currencyCode: CurrencyCode,
): OrderView => ({ order, garments, payments, totals: orderTotals(order, garments, payments, currencyCode) });
