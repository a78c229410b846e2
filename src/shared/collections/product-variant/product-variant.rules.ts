/*
 * Declares what keeps a variant's identity stable: its codes, its combination of values, its
 * product, and what happens to dependent rows when it is removed.
 */
import { cascadeDelete, defineRules, restrict } from "#shared/rules/model.ts";

/**
 * SKUs and barcodes are unique across the brand, but a combination only within its product.
 * `barcodes.value` reaches into the array, so each barcode counts, not just the first. Branch
 * prices go with a removed variant, whereas a stock movement blocks the removal.
 * `allowInactiveTarget` lets a variant keep pointing to a product that is no longer active.
 */
export const PRODUCT_VARIANT_RULES = defineRules("product_variants", {
  references: {
    productId: { target: "products", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
  },
  // These include retired variants, so that a code on an old tag or receipt never means something else.
  unique: [
    {
      fields: ["brandId", "sku"],
      scope: "brand",
      message: "Another variant already has this SKU. A SKU is never reused — pick another.",
    },
    {
      fields: ["brandId", "barcodes.value"],
      scope: "brand",
      message: "Another variant already carries this barcode. A barcode is never reused.",
    },
    {
      fields: ["productId", "combinationKey"],
      scope: "brand",
      message: "This product already has a variant with these values. Reactivate that one instead.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND"],
  cascades: [
    cascadeDelete(
      "product_variant_store_prices",
      "variantId",
      "A branch price of a removed variant has nothing to price; sales hold their own price.",
    ),
    restrict(
      "stock_movements",
      "variantId",
      "The variant's stock history and on-hand figures hang on it; variants are deactivated, never removed.",
    ),
  ],
  immutable: { fields: ["productId"] },
});
