import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { type StatusContext, syncPaymentStatus } from "#ui/db/payments/payment-status.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type SentWrite = Pick<SyncState, "collectionName" | "documentId">;

/**
 * Recomputes the payment status of the orders that these writes changed. Each till stores the status as it sees it, so
 * if one takes the full price while another adds a garment, the order would wrongly show as paid. The till that reaches
 * head office last sees both changes.
 */
export async function syncPaymentStatusAfter(
  database: TillDatabase,
  writes: readonly SentWrite[],
  context: StatusContext,
): Promise<void> {
  const idsIn = (name: SentWrite["collectionName"]) =>
    writes.filter(({ collectionName }) => collectionName === name).map(({ documentId }) => documentId);
  const entries = [
    ...(await database.payments.getMany(idsIn("payments"))),
    ...(await database.order_details.getMany(idsIn("order_details"))),
  ];
  for (const orderId of new Set([...idsIn("orders"), ...entries.map((entry) => entry.orderId)])) {
    await syncPaymentStatus(database, orderId, context);
  }
}
