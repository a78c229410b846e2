import type { CollectionName } from "#shared/constants/collections.ts";
import { reverseDoubles } from "#ui/db/fiscal/reverse-doubles.ts";
import { type StatusContext, syncPaymentStatus } from "#ui/db/payments/payment-status.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * Recomputes the payment status of the orders that these writes changed, which are named by their outbox rows. Each till
 * stores the status as it sees it, so if one takes the full price while another adds a garment, the order would wrongly
 * show as paid. The till that reaches head office last sees both changes. It also takes back what both declared.
 */
export async function syncPaymentStatusAfter(
  database: TillDatabase,
  rowIds: readonly string[],
  context: StatusContext,
): Promise<void> {
  const idsIn = (name: CollectionName) =>
    rowIds.filter((id) => id.startsWith(`${name}|`)).map((id) => id.slice(name.length + 1));
  const entries = [
    ...(await database.payments.getMany(idsIn("payments"))),
    ...(await database.order_details.getMany(idsIn("order_details"))),
  ];
  for (const orderId of new Set([...idsIn("orders"), ...entries.map((entry) => entry.orderId)])) {
    await syncPaymentStatus(database, orderId, context);
    await reverseDoubles(database, orderId);
  }
}
