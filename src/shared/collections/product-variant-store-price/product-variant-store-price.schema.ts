/*
 * Defines a branch's exception to a variant's price and derives its type. A row exists only where
 * a branch differs, so finding none is an ordinary result that means the variant's own price
 * applies.
 */
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  finalIdProperty,
  liveIndex,
  moneyProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  storeScopedProperties,
} from "#shared/schema/properties.ts";

/**
 * A row replaces both prices of the variant together. If a variant costs 100 with an earlier price
 * of 120, and the branch row says 90 with no `compareAtPrice`, the branch shows 90 alone, not 90
 * beside 120.
 */
export const productVariantStorePriceSchema = defineSchema({
  title: "product_variant_store_prices",
  description:
    "One branch's own price of one variant. Where there is none, the branch charges the variant's own price.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    variantId: finalIdProperty("The variant priced."),
    price: moneyProperty("What the branch charges, in place of the variant's own price."),
    compareAtPrice: moneyProperty(
      "An earlier, higher price shown beside it. Without one the branch shows none, whatever the variant carries.",
    ),
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "storeId", "variantId", "price"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("storeId", "variantId"), liveIndex("variantId")],
});

export type ProductVariantStorePrice = DocumentOf<typeof productVariantStorePriceSchema>;
