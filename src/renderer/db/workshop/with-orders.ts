import { Observable, Subscription } from "rxjs";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { ORDER_NUMBER_INDEX } from "#ui/db/orders/ticket-lookup.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface GarmentWithOrder {
  readonly garment: OrderDetail;
  readonly order: Order;
}

/** One live read of some orders. `orders` is absent until its first result. */
interface OrderRead {
  readonly ids: readonly string[];
  readonly subscription: Subscription;
  orders?: readonly Order[];
}

/**
 * Joins each garment to its order, and leaves out those whose order has yet to arrive. When the garments change, only
 * the orders that are new to the list are read: one garment that moves must not cost a read of hundreds.
 */
export const withOrders$ = (
  database: TillDatabase,
  garments$: Observable<readonly OrderDetail[]>,
): Observable<readonly GarmentWithOrder[]> =>
  new Observable((subscriber) => {
    const reads = new Set<OrderRead>();
    let garments: readonly OrderDetail[] = [];

    function emit(): void {
      if ([...reads].some(({ orders }) => !orders)) return;
      const byId = new Map([...reads].flatMap(({ orders = [] }) => orders).map((order) => [order.id, order]));
      subscriber.next(
        garments.flatMap((garment) => {
          const order = byId.get(garment.orderId);
          return order ? { garment, order } : [];
        }),
      );
    }

    function startRead(ids: readonly string[]): void {
      const read: OrderRead = { ids, subscription: new Subscription() };
      reads.add(read);
      subscriber.add(read.subscription);
      // Orders are read by id. The index is named only because this collection requires one.
      const orders$ = database.orders.find({ selector: { id: { $in: ids } }, index: ORDER_NUMBER_INDEX }).$;
      read.subscription.add(
        orders$.subscribe({
          next(orders) {
            read.orders = orders;
            emit();
          },
          error: (error: unknown) => subscriber.error(error),
        }),
      );
    }

    return garments$.subscribe({
      next(latest) {
        garments = latest;
        const missing = new Set(garments.map(({ orderId }) => orderId));
        for (const read of reads) {
          const isNeeded = read.ids.filter((id) => missing.delete(id)).length > 0;
          if (isNeeded) continue;
          read.subscription.unsubscribe();
          reads.delete(read);
        }
        if (missing.size > 0) startRead([...missing]);
        else emit();
      },
      error: (error: unknown) => subscriber.error(error),
    });
  });
