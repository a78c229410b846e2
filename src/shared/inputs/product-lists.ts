/** The lists that products are filed in: categories, which form a tree, collections and the makers' labels. */
import { MAX_PRODUCT_LIST_NAME_LENGTH } from "#shared/constants/products.ts";
import { businessDateSchema, countSchema, id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { distinctIds } from "#shared/inputs/id-lists.ts";
import { z } from "#shared/inputs/zod.ts";

export const productListNameSchema = z.string().trim().min(1).max(MAX_PRODUCT_LIST_NAME_LENGTH);

// ── Categories ───────────────────────────────────────────────────────────────

export const createProductCategorySchema = plainObject({
  brandId: id("brand").optional(),
  name: productListNameSchema,
  /** Absent: at the top. */
  parentId: id("category").optional(),
  /** The place among its siblings. */
  ordinal: countSchema,
});

export const updateProductCategorySchema = plainObject({
  ...versioned("category"),
  name: productListNameSchema.optional(),
  /** `null` moves it to the top. */
  parentId: id("category").nullish(),
  ordinal: countSchema.optional(),
});

/** The children of one category, or those at the top, in their new order. */
export const reorderProductCategoriesSchema = plainObject({
  brandId: id("brand").optional(),
  parentId: id("category").nullable(),
  ids: distinctIds("category", {
    none: "A reorder needs at least one category.",
    tooMany: "Too many categories to reorder in one request.",
    repeated: "The same category appears twice in this order.",
  }),
});

// ── Collections ──────────────────────────────────────────────────────────────

/** Compares only the two dates in the edit. The operation compares them with the stored ones. */
const endsAfterLaunch = (days: { readonly launchDate?: string | null; readonly endDate?: string | null }): boolean =>
  !days.launchDate || !days.endDate || days.launchDate <= days.endDate;
const ENDS_BEFORE_LAUNCH = { error: "The end date cannot be before the launch date.", path: ["endDate"] };

export const createProductCollectionSchema = plainObject({
  brandId: id("brand").optional(),
  name: productListNameSchema,
  launchDate: businessDateSchema.optional(),
  endDate: businessDateSchema.optional(),
}).refine(endsAfterLaunch, ENDS_BEFORE_LAUNCH);

export const updateProductCollectionSchema = plainObject({
  ...versioned("collection"),
  name: productListNameSchema.optional(),
  launchDate: businessDateSchema.nullish(),
  endDate: businessDateSchema.nullish(),
}).refine(endsAfterLaunch, ENDS_BEFORE_LAUNCH);

// ── Labels ───────────────────────────────────────────────────────────────────

export const createProductLabelSchema = plainObject({
  brandId: id("brand").optional(),
  name: productListNameSchema,
  /** The brand's own designs, not goods that it resells. */
  ownLabel: z.boolean().optional(),
});

export const updateProductLabelSchema = plainObject({
  ...versioned("label"),
  name: productListNameSchema.optional(),
  ownLabel: z.boolean().optional(),
});
