/*
 * Treats stock movements as a ledger: what a row says is immutable, so a mistake is put right by a
 * further row. References accept inactive targets, so a movement can still be recorded for a
 * closed branch or a withdrawn variant. The uniqueness rules apply only to rows with the reason in
 * `where`.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * A second `opening` row for the same store and variant is refused, while rows with other reasons
 * may repeat that pair freely. `productId` is taken from the variant, and a cancelling row must
 * belong to the same store as the sale it names.
 */
export const STOCK_MOVEMENT_RULES = defineRules("stock_movements", {
  references: {
    storeId: { target: "stores", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    variantId: {
      target: "product_variants",
      required: true,
      allowInactiveTarget: true,
      invariants: ["SAME_BRAND"],
      denormalize: [{ field: "productId", fromField: "productId" }],
    },
    productId: { target: "products", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    cancelsMovementId: {
      target: "stock_movements",
      required: false,
      allowInactiveTarget: true,
      invariants: ["SAME_BRAND", "SAME_STORE"],
    },
  },
  unique: [
    {
      fields: ["storeId", "variantId"],
      scope: "brand",
      where: { reason: "opening" },
      message: "This branch already has opening stock for that variant. Record a correction or a count instead.",
    },
    // Keyed by the sale, not the garment: undoing a cancellation makes a new sale, which may be cancelled too.
    {
      fields: ["cancelsMovementId"],
      scope: "brand",
      where: { reason: "sale_cancelled" },
      message: "That sale has already been cancelled.",
    },
  ],
  invariants: ["STOCK_QUANTITY_FITS_REASON"],
  cascades: [
    restrict(
      "stock_movements",
      "cancelsMovementId",
      "The ledger would show a return of stock whose departure it no longer holds.",
    ),
  ],
  immutable: {
    fields: [
      "productId",
      "variantId",
      "reason",
      "quantity",
      "countedQuantity",
      "occurredAt",
      "sourceKind",
      "sourceId",
      "referenceNumber",
      "referenceCounterparty",
      "cancelsMovementId",
      "note",
    ],
    serverAssigned: ["receivedAt"],
  },
});
