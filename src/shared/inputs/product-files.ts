/** Product files that head office imports and exports, and the filters that select the products. */
import { MAX_PRODUCT_EXPORT_IDS, PRODUCT_STATUSES } from "#shared/constants/products.ts";
import { checksumSchema } from "#shared/inputs/assets.ts";
import { id, plainObject } from "#shared/inputs/blocks.ts";
import { multipartFlag } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

const MAX_SEARCH_LENGTH = 60;

export const productListFilterFields = {
  status: z.enum(PRODUCT_STATUSES).optional(),
  categoryId: id("category").optional(),
  collectionId: id("collection").optional(),
  labelId: id("label").optional(),
  q: z.string().trim().min(1).max(MAX_SEARCH_LENGTH).optional(),
};
export const PRODUCT_LIST_FILTERS = keysOf(productListFilterFields);

/** Comma-separated ids. An empty entry is refused, because it may mean that an id was lost. */
export const productIdListSchema = z
  .string()
  .transform((text) => text.split(",").map((part) => part.trim()))
  .refine((ids) => ids.length <= MAX_PRODUCT_EXPORT_IDS, `At most ${MAX_PRODUCT_EXPORT_IDS} products can be named.`)
  .refine((ids) => ids.length > MAX_PRODUCT_EXPORT_IDS || !ids.includes(""), "Every entry must be a product id.");

export const importProductsSchema = plainObject({
  checksum: checksumSchema,
  /** Whether rows for existing products update them. */
  updateExisting: multipartFlag(false),
  /** Reports what the import would do and writes nothing. */
  dryRun: multipartFlag(true),
});

export const exportProductsSchema = plainObject({
  ...productListFilterFields,
  ids: productIdListSchema.optional(),
}).superRefine((query, context) => {
  const filters = PRODUCT_LIST_FILTERS.filter((filter) => query[filter] !== undefined);
  if (query.ids === undefined || filters.length === 0) return;
  const message = `Export either the selected products or the filtered list, not both (${filters.join(", ")}).`;
  context.addIssue({ code: "custom", path: ["ids"], message });
});
