/** Saves of several records at once: a product together with its variants, and a table of products and variants. */
import {
  MAX_ACTIVE_VARIANTS_PER_PRODUCT,
  MAX_BULK_ROWS,
  MAX_PRODUCT_OPTIONS,
  PRODUCT_STATUSES,
} from "#shared/constants/products.ts";
import { expectedVersionSchema, id, plainObject, strictObject, versioned } from "#shared/inputs/blocks.ts";
import { refuseLaterRepeats, list } from "#shared/inputs/blocks/lists.ts";
import { quantityPrecisionSchema } from "#shared/inputs/blocks/quantities.ts";
import {
  createVariantFields,
  updateVariantFields,
  WAS_PRICE_TOO_LOW,
  wasPriceIsHigher,
} from "#shared/inputs/product-variants.ts";
import {
  collectionIdsSchema,
  createProductFields,
  optionValueCodeSchema,
  refineCreateProduct,
  refineUpdateProduct,
  updateProductFields,
} from "#shared/inputs/products.ts";
import { z } from "#shared/inputs/zod.ts";

// ── A product with its variants ──────────────────────────────────────────────

/** Refers to its option values by code, because the same save may create them. */
export const composeVariantCreateSchema = strictObject({
  optionValueCodes: list(optionValueCodeSchema).max(MAX_PRODUCT_OPTIONS),
  ...createVariantFields,
}).refine(wasPriceIsHigher, WAS_PRICE_TOO_LOW);
/**
 * Bounds the variants created by one request. In an update it does not count those that the
 * product already has.
 */
export const composeVariantCreatesSchema = list(composeVariantCreateSchema).max(MAX_ACTIVE_VARIANTS_PER_PRODUCT);

/**
 * Takes the id and expected version and refuses any other key, so a row that switches a variant
 * off or on cannot also change it.
 */
export const versionedVariantRefSchema = strictObject(versioned("variant"));

/**
 * Undeclared keys are dropped at the top level but refused inside the product and its variants.
 * Each part is checked alone: whether the option value codes fit the product's options is not
 * decided here.
 */
export const createComposedProductSchema = plainObject({
  brandId: id("brand").optional(),
  product: strictObject(createProductFields).superRefine(refineCreateProduct),
  variants: composeVariantCreatesSchema,
});

/**
 * An `id` in the input is dropped as undeclared, so the caller must learn from elsewhere which
 * product is meant. Every part but the version is optional, and each list of variants has its own
 * limit.
 */
export const updateComposedProductSchema = plainObject({
  /** The product's version. */
  expectedVersion: expectedVersionSchema,
  product: strictObject(updateProductFields).superRefine(refineUpdateProduct).optional(),
  variants: strictObject({
    create: composeVariantCreatesSchema.optional(),
    update: list(
      strictObject({ ...versioned("variant"), ...updateVariantFields }).refine(wasPriceIsHigher, WAS_PRICE_TOO_LOW),
    )
      .max(MAX_BULK_ROWS)
      .optional(),
    /** A variant is never deleted: its SKU and barcodes stay taken. */
    deactivate: list(versionedVariantRefSchema).max(MAX_BULK_ROWS).optional(),
    reactivate: list(versionedVariantRefSchema).max(MAX_BULK_ROWS).optional(),
  }).optional(),
});

// ── A table of records ───────────────────────────────────────────────────────

export const bulkProductRowSchema = strictObject({
  kind: z.literal("product"),
  ...versioned("product"),
  set: strictObject({
    status: z.enum(PRODUCT_STATUSES).optional(),
    categoryId: id("category").nullish(),
    labelId: id("label").nullish(),
    addCollectionIds: collectionIdsSchema.optional(),
    removeCollectionIds: collectionIdsSchema.optional(),
    quantityPrecision: quantityPrecisionSchema.optional(),
  }).superRefine(({ addCollectionIds = [], removeCollectionIds }, context) => {
    // Without `removeCollectionIds` this is an empty set, and nothing can clash.
    const removed = new Set(removeCollectionIds);
    // The index goes into the path, so the issue points at the added entry: adding a and b while
    // removing b marks `addCollectionIds.1`. The loop reports every clash, not just the first.
    for (const [index, collectionId] of addCollectionIds.entries()) {
      if (!removed.has(collectionId)) continue;
      const message = "A collection cannot be added and removed in one row.";
      context.addIssue({ code: "custom", path: ["addCollectionIds", index], message });
    }
  }),
});

/**
 * The two prices are compared only within this row. A `compareAtPrice` of `null` removes the "was"
 * price and counts as absent in the comparison.
 */
export const bulkVariantRowSchema = strictObject({
  kind: z.literal("variant"),
  ...versioned("variant"),
  set: strictObject(updateVariantFields).refine(wasPriceIsHigher, WAS_PRICE_TOO_LOW),
});

/**
 * The kind is part of the key because a product and a variant may share an id: "product x1" and
 * "variant x1" can stand in one table, two rows of "product x1" cannot. Products and variants
 * count together towards the row limit.
 */
export const bulkEditProductsSchema = plainObject({
  rows: list(z.discriminatedUnion("kind", [bulkProductRowSchema, bulkVariantRowSchema]))
    .min(1)
    .max(MAX_BULK_ROWS)
    .superRefine(
      refuseLaterRepeats((row) => `${row.kind} ${row.id}`, "id", "This record already has a row in this save."),
    ),
});
