import type { TakenOrder } from "#ui/db/orders/commit-draft.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * The number of the last order whose papers were printed. Numbers only rise, so an older order, which a restored snapshot
 * may show as the last one, counts as printed too.
 */
const KEY = "last-printed-number";

/** The order whose papers are on their way to the printer. A till that stops meanwhile does not know whether they came out. */
let beingPrinted: string | undefined;

/** Remembers a new order as printed once `printing` has ended, with papers or with a message that says why not. */
export async function notePrinted(order: TakenOrder, printing: Promise<unknown>): Promise<void> {
  beingPrinted = order.orderId;
  await printing;
  // A later order counts, although its papers may have come out first.
  if (beingPrinted === order.orderId) remember(order);
}

function remember(order: Pick<TakenOrder, "deviceCode" | "orderNumber"> | undefined): void {
  try {
    localStorage.setItem(KEY, order ? `${order.deviceCode} ${order.orderNumber}` : "");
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
  const order = orderId === undefined ? undefined : await database.orders.get(orderId);
  const printed = localStorage.getItem(KEY);
  // On a new till, or one that has just been updated.
  if (printed === null) remember(order);
  if (!order || order.cancelledAt || printed === null || beingPrinted === order.id) return undefined;
  const { id, orderNumber, deviceCode } = order;
  const [printedBy, printedNumber] = printed.split(" ");
  if (printedBy === deviceCode && orderNumber <= Number(printedNumber)) return undefined;
  return { orderId: id, orderNumber, deviceCode };
}
