/** The link between a brand's stock and its Shopify shop. */
import { LENGTH_UNITS, PRODUCT_IMPORT_LIMITS } from "#shared/constants/products.ts";
import { SHOPIFY_SHOP_DOMAIN_PATTERN, SHOPIFY_UNIT_SIZE_LIMITS } from "#shared/constants/stock.ts";
import { countSchema, decimals, id, strictObject } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";

// ── Connection ───────────────────────────────────────────────────────────────

const MAX_DOMAIN_LENGTH = 255;
/**
 * Without the g flag, test() keeps no position between calls, so one shared expression gives the
 * same answer each time.
 */
const SHOP_DOMAIN = new RegExp(SHOPIFY_SHOP_DOMAIN_PATTERN);

/**
 * Trimming and lowercasing come before the check, so " Sara.MyShopify.com " comes out as
 * "sara.myshopify.com" and the length is that of the trimmed text. Code after parsing sees just
 * this one spelling.
 */
export const shopifyShopDomainSchema = z
  .string()
  .trim()
  .toLowerCase()
  .refine(
    (domain) => domain.length <= MAX_DOMAIN_LENGTH && SHOP_DOMAIN.test(domain),
    "Enter the shop’s address on myshopify.com, e.g. my-shop.myshopify.com.",
  );

/**
 * Both keys match in either case but, unlike the domain, are not lowercased: after trimming they
 * keep the case in which they were entered. The prefix of the secret is optional and stays in the
 * value.
 */
export const connectShopifySchema = strictObject({
  shopDomain: shopifyShopDomainSchema,
  clientId: z
    .string()
    .trim()
    .regex(/^[0-9a-f]{32}$/i, "A client id is 32 hexadecimal characters."),
  clientSecret: z
    .string()
    .trim()
    .regex(/^(?:shpss_)?[0-9a-f]{32}$/i, "A client secret is 32 hexadecimal characters, sometimes after shpss_."),
});

// ── Queries passed on to the shop ────────────────────────────────────────────

const MAX_PARAMETERS = 20;

/**
 * Names have up to 64 characters and values up to 2048, and an empty value passes. With 20
 * parameters that bounds a query at 20 * (64 + 2048) = 42,240 characters.
 */
export const shopifyQuerySchema = z
  .record(z.string().max(64), z.string().max(2048))
  .refine((query) => Object.keys(query).length <= MAX_PARAMETERS, "Too many parameters.");

export const shopifyQueryBodySchema = strictObject({ query: shopifyQuerySchema });

// ── Locations ────────────────────────────────────────────────────────────────

const MAX_LOCATIONS = 200;

/**
 * The pattern is anchored at both ends and names the resource, so the gid of a product is refused.
 * The gid stays a string, as 20 digits would exceed what a number holds exactly.
 */
export const mapShopifyLocationsSchema = strictObject({
  locations: list(
    strictObject({
      storeId: id("store"),
      locationGid: z
        .string()
        .trim()
        .regex(/^gid:\/\/shopify\/Location\/[0-9]{1,20}$/, "Not a Shopify location."),
    }),
  ).max(MAX_LOCATIONS),
  /** Unlike a record's version, it may be 0. */
  expectedVersion: countSchema.optional(),
});

// ── Sizes of the units in which the shop counts ──────────────────────────────

const unitSizeSchema = z
  .number()
  .min(SHOPIFY_UNIT_SIZE_LIMITS.min)
  .max(SHOPIFY_UNIT_SIZE_LIMITS.max)
  .superRefine(decimals(SHOPIFY_UNIT_SIZE_LIMITS.maxDecimals, "At most two decimals."));

export const setShopifyUnitSizeSchema = strictObject({
  unitSize: unitSizeSchema,
  /** For a product that is sold by length. */
  unit: z.enum(LENGTH_UNITS).optional(),
});

/**
 * Only product ids are compared, so a product listed twice is refused even with two different
 * sizes. The issue is on the list, not on a row.
 */
export const setShopifyUnitSizesSchema = strictObject({
  unitSizes: list(strictObject({ productId: id("product"), unitSize: unitSizeSchema }))
    .max(PRODUCT_IMPORT_LIMITS.maxProducts)
    .refine((sizes) => !duplicates(sizes.map(({ productId }) => productId)), "duplicate")
    .optional(),
});

const MAX_SOLD = 1_000_000;

/**
 * The quantity sold is signed and need not be whole; both limits are themselves allowed.
 */
export const stockSinceCountSchema = strictObject({
  countedBefore: z.boolean(),
  soldSince: z.number().min(-MAX_SOLD).max(MAX_SOLD),
});
