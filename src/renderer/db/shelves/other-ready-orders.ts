import { map, type Observable } from "rxjs";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";

interface ReadyOrder {
  readonly order: Order;
  readonly garmentCount: number;
}

/** What else the customer of an order could take along from this branch. The oldest first. */
export const otherReadyOrders$ = (
  database: TillDatabase,
  { customerId, orderId, ...branch }: Branch & { readonly customerId: string; readonly orderId: string },
): Observable<readonly ReadyOrder[]> =>
  garmentsInStatuses$(database, branch, ["ready_for_delivery"]).pipe(
    map((rows) => {
      const others = rows.filter(({ order }) => order.customerId === customerId && order.id !== orderId);
      return [...groupBy(others, ({ order }) => order.id).values()].flatMap(([first, ...more]) =>
        first ? [{ order: first.order, garmentCount: more.length + 1 }] : [],
      );
    }),
  );
