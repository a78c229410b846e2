/*
 * Builds a live record of one customer at one branch from three queries: garments in the shop,
 * orders and payments. The customer id is first widened to all ids that `sameCustomers$` gives for
 * it, and the three queries run over that whole set. A change in the set restarts them, and a
 * change in one of them emits a new record with the latest value of the others. The date range and
 * the limits shape the orders and payments only, so a garment still in the shop is listed however
 * old its order is.
 */
import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import { type OrderStatus, orderStatusOf } from "#shared/business/orders/order-status.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import { promisedDateFor } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { sameCustomers$ } from "#ui/db/customers/same-customer.ts";
import { viewsOfOrders$ } from "#ui/db/orders/order-view.ts";
import { ORDER_NUMBER_INDEX } from "#ui/db/orders/ticket-lookup.ts";
import { shelfLabels$ } from "#ui/db/shelves/shelf-labels.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type DayRange, instantBounds } from "#ui/db/workshop/garment-rows.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

interface CustomerRecordQuery extends Branch {
  /**
   * Any one of the customer's ids. Records under the other ids are included as well.
   */
  readonly customerId: string;
  readonly currencyCode: CurrencyCode;
  /**
   * Decides where the days of `range` begin and end. It does not matter to these queries when
   * there is no range.
   */
  readonly zone: TradingZone;
  /** Narrows `history` and `receipts`. */
  readonly range?: DayRange | undefined;
  /** Narrows `history`. An empty list means any. */
  readonly paymentStatuses: readonly Order["paymentStatus"][];
  /** How many of the newest rows to read. A walk-in customer has thousands. */
  readonly limits: { readonly history: number; readonly receipts: number };
}

/** The newest first. */
interface Newest<Row> {
  readonly rows: readonly Row[];
  /** There are older ones, which a higher limit brings. */
  readonly hasMore: boolean;
}

/** What one customer has done at one branch. Their figures are in `standing.ts`. */
export interface CustomerRecord {
  /** The oldest order first. */
  readonly inShop: readonly {
    readonly garment: OrderDetail;
    readonly order: Order;
    readonly dueDate: BusinessDate | undefined;
    /**
     * Absent when the garment has no shelf or no label was found for it.
     */
    readonly shelfLabel: string | undefined;
  }[];
  readonly history: Newest<{
    readonly order: Order;
    readonly status: OrderStatus;
    /**
     * Not narrowed by `range`: a payment made after the range still counts towards the balance of
     * an order inside it.
     */
    readonly totals: OrderTotals;
    /**
     * Counts the garments of the order's view, not just those still in the shop.
     */
    readonly garmentCount: number;
  }>;
  /** `order` is absent while it has yet to arrive. */
  readonly receipts: Newest<{ readonly payment: Payment; readonly order: Order | undefined }>;
}

export const customerRecord$ = (database: TillDatabase, query: CustomerRecordQuery): Observable<CustomerRecord> =>
  sameCustomers$(database, query.brandId).pipe(
    switchMap(({ idsOf }) => {
      const theirs = { ...query, customerIds: idsOf(query.customerId) };
      // Nothing is emitted until all three lists have given a first value, so a screen never gets
      // a half-filled record.
      return combineLatest({
        inShop: inShop$(database, theirs),
        history: history$(database, theirs),
        receipts: receipts$(database, theirs),
      });
    }),
  );

interface RecordsQuery extends CustomerRecordQuery {
  /** Of all their records. */
  readonly customerIds: readonly string[];
}

/**
 * Takes only the branch and the ids from the query, so the range, payment statuses and limits have
 * no effect here. The branch's in-shop garments are read first and then filtered by customer in
 * memory.
 */
const inShop$ = (
  database: TillDatabase,
  { brandId, storeId, customerIds }: RecordsQuery,
): Observable<CustomerRecord["inShop"]> =>
  garmentsInStatuses$(database, { brandId, storeId }, IN_SHOP_STATUSES).pipe(
    switchMap((all) => {
      // `filter` returns a new array, so sorting in place leaves the emitted list untouched for
      // other subscribers.
      const rows = all.filter(({ order }) => customerIds.includes(order.customerId)).sort(byTicketThenGarment);
      // An empty array stands in for a missing or empty shelf id, and `flatMap` drops it.
      const ids = rows.flatMap(({ garment }) => garment.shelfId || []);
      // With nothing on a shelf, an empty map is emitted at once, so the rows still appear, just
      // without labels.
      const labels$ = ids.length > 0 ? shelfLabels$(database, { storeId, ids }) : of(new Map<string, string>());
      return labels$.pipe(
        map((labels) =>
          rows.map(({ garment, order }) => ({
            garment,
            order,
            dueDate: promisedDateFor(garment, order),
            shelfLabel: labels.get(garment.shelfId ?? ""),
          })),
        ),
      );
    }),
  );

function history$(database: TillDatabase, query: RecordsQuery): Observable<CustomerRecord["history"]> {
  const { brandId, storeId, customerIds, paymentStatuses, limits } = query;
  // Asks for one row more than the limit, only to learn whether older ones exist. With a limit of
  // 200 and 230 orders, 201 come back: 200 are shown and `hasMore` is true. With exactly 200
  // orders it is false.
  const orders$ = database.orders.find({
    selector: {
      brandId,
      storeId,
      customerId: { $in: customerIds },
      createdAt: instantsOf(query),
      ...(paymentStatuses.length > 0 && { paymentStatus: { $in: paymentStatuses } }),
    },
    index: ["brandId", "customerId", "createdAt"],
    sort: { createdAt: "desc" },
    limit: limits.history + 1,
  }).$;
  // The extra row is cut off before the views are built, but `hasMore` is worked out from the
  // uncut list. When the orders change, `switchMap` drops the views of the previous list.
  return orders$.pipe(
    switchMap((orders) =>
      viewsOfOrders$(database, orders.slice(0, limits.history), query).pipe(
        map((views) => ({
          rows: views.map(({ order, garments, totals }) => ({
            order,
            status: orderStatusOf(order, garments),
            totals,
            garmentCount: garments.length,
          })),
          hasMore: orders.length > limits.history,
        })),
      ),
    ),
  );
}

function receipts$(database: TillDatabase, query: RecordsQuery): Observable<CustomerRecord["receipts"]> {
  const { brandId, storeId, customerIds, limits } = query;
  const payments$ = database.payments.find({
    selector: { brandId, storeId, customerId: { $in: customerIds }, paidAt: instantsOf(query) },
    index: ["brandId", "customerId", "paidAt"],
    sort: { paidAt: "desc" },
    limit: limits.receipts + 1,
  }).$;
  return payments$.pipe(
    switchMap((payments) => {
      const shown = payments.slice(0, limits.receipts);
      // Several payments can belong to one order, so each id is asked for once. The range is not
      // applied here: a payment inside it may be for an older order.
      const id = { $in: [...new Set(shown.map(({ orderId }) => orderId))] };
      // Orders are read by id. The index is named only because this collection requires one.
      return database.orders.find({ selector: { id }, index: ORDER_NUMBER_INDEX }).$.pipe(
        map((orders) => {
          // Rows are built from the payments, which keeps them newest first whatever order the
          // orders come in. A payment whose order is not found keeps its row.
          const byId = new Map(orders.map((order) => [order.id, order]));
          return {
            rows: shown.map((payment) => ({ payment, order: byId.get(payment.orderId) })),
            hasMore: payments.length > limits.receipts,
          };
        }),
      );
    }),
  );
}

/**
 * Garments of one order share its `createdAt`, so the comparison gives 0 and `||` falls through to
 * the garment number.
 */
const byTicketThenGarment = (a: GarmentWithOrder, b: GarmentWithOrder): number =>
  compareInstants(a.order.createdAt, b.order.createdAt) || a.garment.detailNumber - b.garment.detailNumber;

/**
 * Without a range the condition matches every record that has the date field, so the queries keep
 * the same shape and still constrain the last field of their index. With one, business days become
 * instants: 4 May to 4 May at offset 0 takes in midnight on the 4th but not midnight on the 5th.
 */
const instantsOf = ({ range, zone }: CustomerRecordQuery) => (range ? instantBounds(range, zone) : { $exists: true });
