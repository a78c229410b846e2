import { debounceTime, map, type Observable, switchMap, timer } from "rxjs";
import { isCancellable } from "#shared/business/orders/cancelling.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const RECENT_CANCELLATIONS = 100;

/** A cancellation from another till arrives in parts, and its order may come before its garments. */
const SETTLE_MS = 3000;

/**
 * Cancelled orders with a garment still in the shop: one till added it while another cancelled the order. Head office
 * accepts both writes, so neither till sees a conflict.
 */
export const ordersWithLeftovers$ = (database: TillDatabase, branch: Branch): Observable<readonly Order[]> =>
  // The reads that the counter needs go first.
  timer(SETTLE_MS).pipe(
    switchMap(() => recentlyCancelled$(database, branch)),
    switchMap((orders) => withLiveGarment$(database, orders)),
    debounceTime(SETTLE_MS),
  );

const recentlyCancelled$ = (database: TillDatabase, branch: Branch) =>
  database.orders.find({
    selector: { ...branch, cancelledAt: { $exists: true } },
    index: ["brandId", "storeId", "createdAt", "cancelledAt"],
    sort: { createdAt: "desc", cancelledAt: "desc" },
    limit: RECENT_CANCELLATIONS,
  }).$;

function withLiveGarment$(database: TillDatabase, orders: readonly Order[]) {
  const selector = { orderId: { $in: orders.map(({ id }) => id) } };
  return database.order_details.find({ selector, index: ["orderId", "detailNumber"] }).$.pipe(
    map((garments) => new Set(garments.filter(isCancellable).map(({ orderId }) => orderId))),
    map((ids) => orders.filter(({ id }) => ids.has(id))),
  );
}
