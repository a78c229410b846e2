import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { type StatusContext, syncPaymentStatus } from "#ui/db/payments/payment-status.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type SentWrite = Pick<SyncState, "collectionName" | "documentId">;

/**
 * Works out anew the payment status of the orders that these writes changed. A till stores the status as it sees it: one
 * takes the full price while another adds a garment, and the order is missing from every list of those who owe. The till
 * that reaches head office last sees both changes.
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
