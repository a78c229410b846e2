import type { TakenOrder } from "#ui/db/orders/commit-draft.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const KEY = "last-printed-order";

/** Call it as the papers of a new order are sent to the printer. */
export function notePrinting(orderId: string): void {
  try {
    localStorage.setItem(KEY, orderId);
  } catch {
    // Then the order is named once more after the next start.
  }
}

/** Returns the last order that was taken here, if the till stopped before it printed anything. */
export async function findUnprintedOrder(database: TillDatabase): Promise<TakenOrder | undefined> {
  const lastRun = database.saga_executions.findOne({
    selector: { saga: "create_order", state: "completed" },
    index: ["saga", "startedAt"],
    sort: { startedAt: "desc" },
  });
  const orderId = (await lastRun.exec())?.compensations.find(({ collection }) => collection === "orders")?.targetId;
  const printedId = localStorage.getItem(KEY);
  // On a new till, or one that has just been updated.
  if (printedId === null) notePrinting(orderId ?? "");
  if (orderId === undefined || printedId === null || printedId === orderId) return undefined;
  const order = await database.orders.get(orderId);
  if (!order || order.cancelledAt) return undefined;
  return { orderId, orderNumber: order.orderNumber, deviceCode: order.deviceCode };
}
