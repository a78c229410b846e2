import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { draftIsEmpty, isLeftOver } from "#ui/db/orders/drafts.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const KEY = "order-on-screen";

/** Remembers the order until it leaves the screen. A till that stops before that still knows it after the restart. */
export function noteOnScreen(draftId: string): () => void {
  try {
    localStorage.setItem(KEY, draftId);
  } catch {
    // Then it is found among the parked orders.
  }
  return () => localStorage.removeItem(KEY);
}

/** Returns the order that was being taken when the till stopped, unless that was on another day. */
export async function findInterruptedOrder(
  database: TillDatabase,
  storeId: string,
  zone: TradingZone,
): Promise<OrderDraft | undefined> {
  const draft = await database.order_drafts.get(localStorage.getItem(KEY) ?? "");
  const isInterrupted =
    draft?.storeId === storeId && !draftIsEmpty(draft) && !isLeftOver(draft, nowAsDateString(), zone);
  return isInterrupted ? draft : undefined;
}
