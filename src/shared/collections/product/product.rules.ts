/*
 * Declares which documents a product may point to, that its code is unique in the brand, and what
 * stops its removal.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * No reference is required, so a draft can be saved before it is filed or photographed. The dotted
 * path reaches the photo of each value inside each option. The code rule has no `where`, so
 * archived products count too. Variants and stock movements each block a removal on their own.
 */
export const PRODUCT_RULES = defineRules("products", {
  references: {
    categoryId: { target: "product_categories", required: false, invariants: ["SAME_BRAND"] },
    collectionIds: { target: "product_collections", required: false, invariants: ["SAME_BRAND"] },
    labelId: { target: "product_labels", required: false, invariants: ["SAME_BRAND"] },
    imageAssetIds: { target: "assets", required: false, invariants: ["SAME_BRAND"] },
    "options.values.imageAssetId": { target: "assets", required: false, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["brandId", "code"],
      scope: "brand",
      message: "Another product already uses this code. Codes name one product for good — pick another.",
    },
  ],
  invariants: ["ASSET_REF_KIND_MATCHES_USE"],
  cascades: [
    restrict(
      "product_variants",
      "productId",
      "Variants carry the product's sales, counts and tags; products are archived, never removed.",
    ),
    restrict(
      "stock_movements",
      "productId",
      "The ledger states quantities in the product's unit and must keep its product.",
    ),
  ],
});
