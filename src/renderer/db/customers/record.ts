import { combineLatest, map, type Observable, of, switchMap } from "rxjs";
import { contributionOf, type CustomerStanding, standingOf } from "#shared/business/customers/standing.ts";
import { type OrderStatus, orderStatusOf } from "#shared/business/orders/order-status.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { type OrderView, viewsOfOrders$ } from "#ui/db/orders/order-view.ts";
import { shelfLabels$ } from "#ui/db/shelves/shelf-labels.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const CUSTOMER_ORDER_CEILING = 200;

interface CustomerRecordQuery extends Branch {
  readonly customerId: string;
  readonly currencyCode: CurrencyCode;
  readonly zone: TradingZone;
  /** Narrows `history` and `receipts` only. Both days are included. */
  readonly range: { readonly from: BusinessDate; readonly to: BusinessDate } | undefined;
}

/** What one customer has done at one branch. */
export interface CustomerRecord {
  readonly standing: CustomerStanding;
  /** The oldest order first. */
  readonly inShop: readonly {
    readonly garment: OrderDetail;
    readonly order: Order;
    readonly dueDate: BusinessDate | undefined;
    readonly shelfLabel: string | undefined;
  }[];
  /** The newest first, as are `receipts`. */
  readonly history: readonly {
    readonly order: Order;
    readonly status: OrderStatus;
    readonly totals: OrderTotals;
    readonly garmentCount: number;
  }[];
  /** `order` is absent when it is older than the orders that were read. */
  readonly receipts: readonly { readonly payment: Payment; readonly order: Order | undefined }[];
  /** There may be older orders than those counted. */
  readonly atCeiling: boolean;
}

interface Documents {
  /** With all of their payments: a balance is wrong if one is left out. */
  readonly views: readonly OrderView[];
  /** The customer's newest payments, for the list. */
  readonly receipts: readonly Payment[];
  readonly labels: ReadonlyMap<string, string>;
}

export function customerRecord$(database: TillDatabase, query: CustomerRecordQuery): Observable<CustomerRecord> {
  const { brandId, storeId, customerId } = query;
  const newest = { selector: { brandId, storeId, customerId }, limit: CUSTOMER_ORDER_CEILING };
  const orders$ = database.orders.find({
    ...newest,
    index: ["brandId", "customerId", "createdAt"],
    sort: { createdAt: "desc" },
  }).$;
  const receipts$ = database.payments.find({
    ...newest,
    index: ["brandId", "customerId"],
    sort: { paidAt: "desc" },
    scans: true,
  }).$;

  const withLabels = (views: readonly OrderView[]) => {
    const ids = views
      .flatMap(({ garments }) => garments.filter(({ status }) => isInShop(status)))
      .flatMap(({ shelfId }) => shelfId || []);
    const labels$ = ids.length > 0 ? shelfLabels$(database, { storeId, ids }) : of(new Map<string, string>());
    return labels$.pipe(map((labels) => ({ views, labels })));
  };
  const booked$ = orders$.pipe(
    switchMap((orders) => viewsOfOrders$(database, orders, query)),
    switchMap(withLabels),
  );
  return combineLatest([booked$, receipts$]).pipe(
    map(([booked, receipts]) => assemble({ ...booked, receipts: booked.views.length > 0 ? receipts : [] }, query)),
  );
}

function assemble({ views, receipts, labels }: Documents, query: CustomerRecordQuery): CustomerRecord {
  const orders = views.map(({ order }) => order);
  const isInRange = rangeTest(query);
  return {
    standing: standingOf(views.map(contributionOf), query.currencyCode),
    inShop: views.toReversed().flatMap(({ order, garments: own }) =>
      own
        .filter(({ status }) => isInShop(status))
        .map((garment) => ({
          garment,
          order,
          dueDate: garment.promisedDeliveryDate ?? order.promisedDeliveryDate,
          shelfLabel: labels.get(garment.shelfId ?? ""),
        })),
    ),
    history: views
      .filter(({ order }) => isInRange(order.createdAt))
      .map((view) => ({
        order: view.order,
        status: orderStatusOf(view.order, view.garments),
        totals: view.totals,
        garmentCount: view.garments.length,
      })),
    receipts: receipts
      .filter(({ paidAt }) => isInRange(paidAt))
      .map((payment) => ({ payment, order: orders.find(({ id }) => id === payment.orderId) })),
    atCeiling: orders.length >= CUSTOMER_ORDER_CEILING,
  };
}

function rangeTest({ range, zone }: CustomerRecordQuery): (instant: string) => boolean {
  if (!range) return () => true;
  const { from } = businessDateRangeInZone(range.from, zone);
  const { to } = businessDateRangeInZone(range.to, zone);
  return (instant) => compareInstants(from, instant) <= 0 && compareInstants(instant, to) < 0;
}
