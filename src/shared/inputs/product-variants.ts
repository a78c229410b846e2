/** Variants: what is sold of a product, with its barcodes and prices. */
import { compareAtPriceIsAbovePrice } from "#shared/business/stock/variants.ts";
import { MAX_BARCODES_PER_VARIANT, MAX_PRODUCT_OPTIONS, MAX_SKU_LENGTH } from "#shared/constants/products.ts";
import { id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";
import { canonicalCode, uniqueIds } from "#shared/inputs/products.ts";
import { z } from "#shared/inputs/zod.ts";
import { isValidEan13 } from "#shared/utils/codes.ts";
import type { Money } from "#shared/utils/money.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

// ── Values ───────────────────────────────────────────────────────────────────

export const skuSchema = canonicalCode(
  new RegExp(`^[A-Z0-9-]{1,${MAX_SKU_LENGTH}}$`),
  `A SKU is 1–${MAX_SKU_LENGTH} letters A–Z, digits and hyphens.`,
);

export const ean13Schema = z
  .string()
  .overwrite(foldDigitsToAscii)
  .trim()
  .refine(isValidEan13, "A barcode must be an EAN-13: thirteen digits with a valid check digit.");

/** One fewer than the limit, because the variant also has its internal barcode. */
export const supplierBarcodesSchema = list(ean13Schema)
  .max(
    MAX_BARCODES_PER_VARIANT - 1,
    `A variant carries at most ${MAX_BARCODES_PER_VARIANT} barcodes, its own included.`,
  )
  .refine((barcodes) => !duplicates(barcodes), "The same barcode appears twice.");

/** For every input that sets both a price and a compare-at price. */
export const wasPriceIsHigher = (prices: { readonly price?: Money; readonly compareAtPrice?: Money | null }): boolean =>
  compareAtPriceIsAbovePrice(prices.price, prices.compareAtPrice ?? undefined);
export const WAS_PRICE_TOO_LOW = {
  error: 'The "was" price must be higher than the price.',
  path: ["compareAtPrice"],
};

// ── Variants ─────────────────────────────────────────────────────────────────

export const createVariantFields = {
  sku: skuSchema.optional(),
  supplierBarcodes: supplierBarcodesSchema.optional(),
  price: nonNegativeMoneySchema,
  compareAtPrice: nonNegativeMoneySchema.optional(),
  /** Whether its stock is kept. */
  tracked: z.boolean().optional(),
};

export const updateVariantFields = {
  sku: skuSchema.optional(),
  supplierBarcodes: supplierBarcodesSchema.optional(),
  price: nonNegativeMoneySchema.optional(),
  compareAtPrice: nonNegativeMoneySchema.nullish(),
  tracked: z.boolean().optional(),
};

export const createProductVariantSchema = plainObject({
  brandId: id("brand").optional(),
  productId: id("product"),
  /** One of each option, in the product's order. */
  optionValueIds: uniqueIds("value", MAX_PRODUCT_OPTIONS),
  ...createVariantFields,
}).refine(wasPriceIsHigher, WAS_PRICE_TOO_LOW);

/** A variant's option values never change. */
export const updateProductVariantSchema = plainObject({
  ...versioned("variant"),
  ...updateVariantFields,
}).refine(wasPriceIsHigher, WAS_PRICE_TOO_LOW);

/** What one branch charges instead. */
export const upsertProductVariantStorePriceSchema = plainObject({
  brandId: id("brand").optional(),
  variantId: id("variant"),
  storeId: id("store"),
  price: nonNegativeMoneySchema,
  compareAtPrice: nonNegativeMoneySchema.optional(),
}).refine(wasPriceIsHigher, WAS_PRICE_TOO_LOW);
