import { debounceTime, map, type Observable, switchMap, timer } from "rxjs";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { unfinishedOrders$ } from "#ui/db/orders/unfinished-orders.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A cancellation from another till arrives in parts, and its order may come before its garments. */
const SETTLE_MS = 3000;

/**
 * Cancelled orders with a garment still in the shop: one till added it while another cancelled the order. Head office
 * accepts both writes, so neither till sees a conflict.
 */
export const ordersWithLeftovers$ = (database: TillDatabase, branch: Branch): Observable<readonly Order[]> =>
  // The reads that the counter needs go first.
  timer(SETTLE_MS).pipe(
    switchMap(() => unfinishedOrders$(database, branch)),
    map((unfinished) => unfinished.map(({ order }) => order).filter(({ cancelledAt }) => cancelledAt)),
    debounceTime(SETTLE_MS),
  );
