/*
 * Defines the stored shape of a product category and derives its type from it. The tree exists
 * only as `parentId` links from child to parent, so a category's children are found by querying
 * for its id, not by reading a list on the parent.
 */
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  idProperty,
  liveIndex,
  productListNameProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * `parentId` is left out of `required` because a top-level category has none. `ordinal` need not
 * be unique: siblings with ordinals 1, 1 and 2 are valid, and the two that tie are put in order by
 * `id`.
 */
export const productCategorySchema = defineSchema({
  title: "product_categories",
  description: "One entry in the brand's tree of product categories.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    name: productListNameProperty(),
    parentId: idProperty("The category above; absent at the top of the tree."),
    ordinal: countProperty("Position among its siblings, lower first; ties break on `id`."),
    active: { type: "boolean", default: true, description: "Whether products may be filed here." },
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "name", "ordinal", "active"],
  // The `parentId` index leaves out top-level categories. It is listed before the brand's index, so that a query
  // planner choosing between equal indexes does not pick it.
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("parentId"),
    liveIndex("brandId"),
    liveIndex("brandId", "active"),
    liveIndex("brandId", "ordinal"),
  ],
});

export type ProductCategory = DocumentOf<typeof productCategorySchema>;
