/*
 * Ties each branch price to one variant and one store of the same brand, and allows one price for
 * each such pair.
 */
import { defineRules } from "#shared/rules/model.ts";

/**
 * `variantId` is fixed once written, so pricing another variant takes a new row.
 */
export const PRODUCT_VARIANT_STORE_PRICE_RULES = defineRules("product_variant_store_prices", {
  references: {
    variantId: { target: "product_variants", required: true, invariants: ["SAME_BRAND"] },
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["variantId", "storeId"],
      scope: "brand",
      message: "This branch already has a price for that variant. Edit it rather than adding a second.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND"],
  immutable: { fields: ["variantId"] },
});
