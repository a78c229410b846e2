/*
 * Describes the stored document that replaces an option's brand price in one store. Shared
 * property groups are spread in first and the document's own two fields follow, while the document
 * type is derived from the schema constant.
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
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  storeScopedProperties,
  tieredPriceProperty,
} from "#shared/schema/properties.ts";

/**
 * `price` is required, so an override without a price cannot be stored: a store goes back to the
 * brand's price by having no override at all.
 */
export const attributeOptionStorePriceSchema = defineSchema({
  title: "attribute_option_store_prices",
  description: "What one store charges for one option instead of the brand's price.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    optionId: finalIdProperty("The option that the store reprices."),
    price: tieredPriceProperty("Replaces the brand's price whole, both rates."),
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "storeId", "optionId", "price"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("storeId", "optionId"), liveIndex("optionId")],
});

export type AttributeOptionStorePrice = DocumentOf<typeof attributeOptionStorePriceSchema>;
