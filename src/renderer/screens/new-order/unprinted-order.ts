import type { TakenOrder } from "#ui/db/orders/commit-draft.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const KEY = "last-printed-order";

/** The order whose papers are on their way to the printer. A till that stops meanwhile does not know whether they came out. */
let beingPrinted: string | undefined;

/** Remembers a new order as printed once `printing` has ended, with papers or with a message that says why not. */
export async function notePrinted(orderId: string, printing: Promise<void>): Promise<void> {
  beingPrinted = orderId;
  await printing;
  // A later order counts, although its papers may have come out first.
  if (beingPrinted === orderId) remember(orderId);
}

function remember(orderId: string): void {
  try {
    localStorage.setItem(KEY, orderId);
  } catch {
    // Then the order is named once more after the next start.
  }
}

/** Returns the last order that was taken here, if the till stopped before its papers were printed. */
export async function findUnprintedOrder(database: TillDatabase): Promise<TakenOrder | undefined> {
  const lastRun = database.saga_executions.findOne({
    selector: { saga: "create_order", state: "completed" },
    index: ["saga", "startedAt"],
    sort: { startedAt: "desc" },
  });
  const orderId = (await lastRun.exec())?.compensations.find(({ collection }) => collection === "orders")?.targetId;
  const printedId = localStorage.getItem(KEY);
  // On a new till, or one that has just been updated.
  if (printedId === null) remember(orderId ?? "");
  if (orderId === undefined || printedId === null || printedId === orderId || beingPrinted === orderId)
    return undefined;
  const order = await database.orders.get(orderId);
  if (!order || order.cancelledAt) return undefined;
  return { orderId, orderNumber: order.orderNumber, deviceCode: order.deviceCode };
}
