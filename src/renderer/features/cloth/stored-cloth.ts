/*
 * Reads cloth stored with committed garments, either back into the form's terms or to find what a
 * cancellation could return to stock. Both work on the stored data alone, without catalogue or
 * stock counts.
 */
import { canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { STOCK_OVERRIDE_REASONS } from "#shared/constants/stock.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";

/** A committed garment's cloth as the cloth form would hold it, so that an untouched one reads as unchanged. */
export function clothChoiceOfLine(cloth: OrderCloth): ClothChoice {
  if (cloth.kind === "own") return { kind: "own", ...(cloth.note && { note: cloth.note }) };
  const { variantId = "", quantity = 0 } = cloth;
  // A stored discount of 0 is the same as none, so its key is dropped below.
  const discountAmount = cloth.discount?.amount ?? 0;
  const override = approvalOf(cloth, quantity);
  return {
    kind: "stock",
    variantId,
    quantity,
    ...(discountAmount > 0 && { discountAmount }),
    ...(override && { override }),
  };
}

function approvalOf(cloth: OrderCloth, quantity: number): StockOverride | undefined {
  const { overrideApprovedById: approvedById, overrideApprovedByName: approvedByName, overrideNote: note } = cloth;
  // Searching the known reasons also narrows the type; a reason no longer in the list gives
  // undefined.
  const reason = STOCK_OVERRIDE_REASONS.find((known) => known === cloth.overrideReason);
  // An approval is kept whole or not at all.
  if (!approvedById || !approvedByName || !reason) return undefined;
  // Takes the length sold as the approved quantity, so a longer length would go beyond it.
  return { approvedById, approvedByName, reason, ...(note && { note }), quantity };
}

/** The garments whose cloth could go back into stock if the order, or that one garment, were cancelled. */
export const clothRestockGarments = (
  garments: readonly OrderDetail[],
  target: "order" | Pick<OrderDetail, "id">,
): readonly { readonly garment: OrderDetail; readonly cloth: OrderCloth }[] =>
  garments.flatMap((garment) => {
    const { id, status, cloth } = garment;
    const isCancelled = (target === "order" || target.id === id) && canTransitionOrderDetailStatus(status, "cancelled");
    // Uncounted cloth, or cloth without a sale movement, has nothing to put back.
    return isCancelled && cloth?.kind === "stock" && cloth.tracked && cloth.saleMovementId ? [{ garment, cloth }] : [];
  });
