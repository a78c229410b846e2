import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { insertStep, patchStep, type SagaPlan } from "#ui/db/sagas/plan.ts";
import { saleStep, stockMovementAudit } from "#ui/db/sagas/stock-steps.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

export const BRAND = "brand";
export const STORE = "store";
export const ours = { brandId: BRAND, storeId: STORE };
export const fresh = () => ({ createdAt: nowAsDateString(), updatedAt: nowAsDateString(), version: 1 });

/** An order of so many garments and the cloth of the first. Only its last step makes it whole. */
export function orderPlan(count: number, deviceId = "till") {
  const [orderId, saleId] = [newId(), newId()];
  const garments = Array.from({ length: count }, newId);
  const now = nowAsDateString();
  const plan: SagaPlan = {
    saga: "create_order",
    executionId: newId(),
    steps: [
      insertStep({
        id: "create-order",
        description: "Create the order",
        collection: "orders",
        document: documentFor("orders", { id: orderId, ...ours, clientOrderId: orderId, deviceId, ...fresh() }),
        idempotency: [{ field: "clientOrderId", value: orderId }],
        compensation: { kind: "cancel", fields: { cancelledAt: now } },
      }),
      ...garments.map((id, at) =>
        insertStep({
          id: `create-garment-${at + 1}`,
          description: "Create a garment",
          collection: "order_details",
          document: documentFor("order_details", {
            id,
            ...ours,
            orderId,
            detailNumber: at + 1,
            clientOrderDetailId: id,
            ...fresh(),
          }),
          idempotency: [{ field: "clientOrderDetailId", value: id }],
          compensation: { kind: "cancel", fields: { status: "cancelled", cancelledAt: now } },
        }),
      ),
      saleStep({
        id: "sell",
        description: "Take the cloth out of the stock",
        sale: {
          saleMovementId: saleId,
          cancelMovementId: newId(),
          ...ours,
          productId: "product",
          variantId: "variant",
          orderDetailId: String(garments[0]),
          quantity: 1,
        },
        audit: stockMovementAudit("user", undefined, now),
        occurredAt: now,
        because: "The order was not taken.",
      }),
      patchStep({
        id: "mark",
        description: "Note that the order is whole",
        collection: "orders",
        documentId: orderId,
        fields: { notes: "whole" },
        compensation: { kind: "restore", fields: {}, clearFields: ["notes"] },
      }),
    ],
  };
  return { plan, orderId, garments, saleId };
}
