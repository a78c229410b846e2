import { concatMap, map, Observable, takeUntil } from "rxjs";
import { deriveOrderStatus, type OrderStatus } from "#shared/business/orders/order-status.ts";
import { IN_SHOP_STATUSES } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { type Branch, keptForSession, startAhead } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";

/* The orders that have a garment in the shop. They are few, however old the shop is, and are kept in memory. */

interface UnfinishedOrder {
  readonly order: Order;
  /** The order's status, unless it is cancelled or some of it has been handed over. */
  readonly statusInShop: OrderStatus;
}

export const unfinishedOrders$ = (database: TillDatabase, branch: Branch): Observable<readonly UnfinishedOrder[]> =>
  garmentsInStatuses$(database, branch, IN_SHOP_STATUSES).pipe(
    map((rows) =>
      [...groupBy(rows, ({ order }) => order.id).values()].flatMap((ofOrder) => {
        const order = ofOrder[0]?.order;
        return order ? { order, statusInShop: deriveOrderStatus(ofOrder.map(({ garment }) => garment.status)) } : [];
      }),
    ),
  );

/**
 * Contains the id of every unfinished order with a garment handed over, and possibly others. Each order's garments are
 * read once; later hand-overs come from the change feed. Every emission is the same Set.
 */
export const idsWithHandOver$ = keptForSession((database, branch) =>
  new Observable<ReadonlySet<string>>((subscriber) => {
    const checked = new Set<string>();
    const found = new Set<string>();
    let isRead = false;

    function note(garments: readonly OrderDetail[]): void {
      for (const { status, orderId } of garments) if (status === "delivered") found.add(orderId);
      if (isRead) subscriber.next(found);
    }

    async function readUnchecked(unfinished: readonly UnfinishedOrder[]): Promise<readonly OrderDetail[]> {
      const ids = unfinished.map(({ order }) => order.id).filter((id) => !checked.has(id));
      if (ids.length === 0) return [];
      for (const id of ids) checked.add(id);
      const selector = { orderId: { $in: ids }, status: "delivered" } as const;
      return database.order_details.find({ selector, index: ["orderId", "detailNumber"] }).exec();
    }

    subscriber.add(
      database.feed.subscribe("order_details", (changes) =>
        note(changes.flatMap(({ after }) => (after as OrderDetail | undefined) ?? [])),
      ),
    );
    return unfinishedOrders$(database, branch)
      .pipe(concatMap(readUnchecked))
      .subscribe({
        next(garments) {
          isRead = true;
          note(garments);
        },
        error: (error: unknown) => subscriber.error(error),
      });
  }).pipe(takeUntil(database.closed$)),
);

/** Starts both reads, so that the first filter by work status is as fast as later ones. */
export const prepareUnfinishedOrders = (database: TillDatabase, branch: Branch): void =>
  void startAhead(idsWithHandOver$(database, branch));
