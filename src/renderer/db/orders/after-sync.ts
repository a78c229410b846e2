import type { CollectionName } from "#shared/constants/collections.ts";
import type { Acting } from "#ui/db/acting.ts";
import { settleDeclarations } from "#ui/db/fiscal/after-sync.ts";
import { reopenForHandOver } from "#ui/db/orders/cancel.ts";
import { syncPaymentStatus } from "#ui/db/payments/payment-status.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Puts right what tills have made of one order without knowing of each other, once the writes of these outbox rows are at
 * head office: opens a cancelled order again for a part that was handed over, and corrects its payment status and its
 * declarations. Each till stores them as it sees the order, so if one takes the full price while another adds a garment, it
 * would wrongly show as paid. The till that reaches head office last sees both changes.
 */
export async function settleOrdersAfterSync(
  database: TillDatabase,
  rowIds: readonly string[],
  context: Acting,
): Promise<void> {
  const idsIn = (name: CollectionName) =>
    rowIds.filter((id) => id.startsWith(`${name}|`)).map((id) => id.slice(name.length + 1));
  const garments = await database.order_details.getMany(idsIn("order_details"));
  const orderIds = new Set([
    ...idsIn("orders"),
    ...garments.map(({ orderId }) => orderId),
    ...(await database.payments.getMany(idsIn("payments"))).map(({ orderId }) => orderId),
    ...(await database.fiscal_invoices.getMany(idsIn("fiscal_invoices"))).flatMap(({ orderId }) => orderId ?? []),
  ]);
  // Goods are handed over from the start.
  const finished = garments.filter(
    ({ status, goodsLine }) => !goodsLine && (status === "delivered" || status === "cancelled"),
  );
  for (const orderId of orderIds) {
    const parts = finished.filter((garment) => garment.orderId === orderId);
    if (parts.some(({ status }) => status === "delivered")) await reopenForHandOver(database, orderId, context);
    await syncPaymentStatus(database, orderId, context);
    await settleDeclarations(database, orderId, context, { hasFinishedPart: parts.length > 0 });
  }
}
