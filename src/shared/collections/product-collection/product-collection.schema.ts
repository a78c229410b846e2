/*
 * Defines the stored shape of a product collection and derives its type from it; membership is not
 * kept here, since each product lists its collections in its own `collectionIds`.
 */
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  businessDateProperty,
  liveIndex,
  productListNameProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * Both dates are optional, so code that works out a season's span must allow for either end to be
 * missing. `active` is a separate stored flag: passing `endDate` does not change it by itself.
 */
export const productCollectionSchema = defineSchema({
  title: "product_collections",
  description: "A season or a drop to which products are assigned.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: productListNameProperty(),
    launchDate: businessDateProperty("The first day of the collection."),
    endDate: businessDateProperty("Its last day."),
    active: { type: "boolean", default: true, description: "Whether products may be added." },
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "name", "active"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("brandId", "active"), liveIndex("brandId", "name")],
});

export type ProductCollection = DocumentOf<typeof productCollectionSchema>;
