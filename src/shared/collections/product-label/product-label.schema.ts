/*
 * Defines the stored shape of a product label and derives its type from it; products point here
 * through their optional `labelId`, and a label holds no list of its products.
 */
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  liveIndex,
  productListNameProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * `ownLabel` and `active` are required as well as given defaults, so a valid label states both
 * outright and readers need not tell false from missing. Names have an index of their own with
 * `brandId`, which suits listing a brand's labels by name.
 */
export const productLabelSchema = defineSchema({
  title: "product_labels",
  description: "A maker of goods: one whose goods the brand resells, or the brand itself.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: productListNameProperty(),
    ownLabel: { type: "boolean", default: false, description: "The brand's own designs, not goods bought in." },
    active: { type: "boolean", default: true, description: "Whether products may be filed here." },
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "name", "ownLabel", "active"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("brandId", "active"), liveIndex("brandId", "name")],
});

export type ProductLabel = DocumentOf<typeof productLabelSchema>;
