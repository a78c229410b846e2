/*
 * Defines the stored shape of a product variant and derives its type from it. A variant names its
 * product and the ids of the option values it stands for, and repeats those ids in one string key.
 * That key is what the uniqueness rule compares, as a plain string is simpler to compare than a
 * list. Labels are not stored here, so they must be looked up among the product's options.
 */
import { externalRefsProperty } from "#shared/collections/product/product.blocks.ts";
import { MAX_ID_LENGTH } from "#shared/constants/field-limits.ts";
import {
  BARCODE_KINDS,
  MAX_BARCODES_PER_VARIANT,
  MAX_PRODUCT_OPTIONS,
  MAX_SKU_LENGTH,
} from "#shared/constants/products.ts";
import { defineSchema, type DocumentOf, fragment } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  idProperty,
  liveIndex,
  moneyProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/** One value id for each option, with a separator between them. */
export const MAX_COMBINATION_KEY_LENGTH = MAX_PRODUCT_OPTIONS * MAX_ID_LENGTH + MAX_PRODUCT_OPTIONS - 1;

/**
 * The value is text because a number would lose leading zeros: "0012345678905" would become
 * 12345678905, two digits short. The pattern tests length and digits only.
 */
const barcodeProperty = () =>
  fragment({
    type: "object",
    properties: {
      value: { type: "string", maxLength: 13, pattern: "^[0-9]{13}$", description: "An EAN-13." },
      kind: enumProperty(BARCODE_KINDS),
    },
    required: ["value", "kind"],
    additionalProperties: false,
  });

/**
 * The longest key holds one id for each option and one separator fewer than there are options:
 * with 3 options and ids of 10 characters, 3 * 10 + 3 - 1 = 32. `optionValueIds` has no minimum,
 * so a product without options can have a variant with an empty list. The SKU pattern refuses
 * lower case and the empty string. `compareAtPrice` and `externalRefs` may be missing.
 */
export const productVariantSchema = defineSchema({
  title: "product_variants",
  description: "What is actually sold and counted: one choice of value for each option of a product.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    productId: idProperty(),
    optionValueIds: {
      type: "array",
      items: idProperty(),
      maxItems: MAX_PRODUCT_OPTIONS,
      description: "The chosen value of each option, in the order of the product's options.",
    },
    combinationKey: {
      type: "string",
      maxLength: MAX_COMBINATION_KEY_LENGTH,
      description: "The value ids in one key, so that no combination exists twice. Made by head office.",
    },
    sku: {
      type: "string",
      maxLength: MAX_SKU_LENGTH,
      pattern: `^[A-Z0-9-]{1,${MAX_SKU_LENGTH}}$`,
      description: "Never given out again, even when the variant is deactivated.",
    },
    barcodes: {
      type: "array",
      items: barcodeProperty(),
      minItems: 1,
      maxItems: MAX_BARCODES_PER_VARIANT,
      description: "Exactly one of the brand's own, and any that suppliers print.",
    },
    price: moneyProperty("Charged by every branch that has no price of its own."),
    compareAtPrice: moneyProperty("The earlier, higher price shown beside the price."),
    tracked: { type: "boolean", default: true, description: "Whether sales and other moves are written to the stock." },
    externalRefs: externalRefsProperty(),
    active: { type: "boolean", default: true, description: "Whether the variant is on offer." },
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "productId",
    "optionValueIds",
    "combinationKey",
    "sku",
    "barcodes",
    "price",
    "tracked",
    "active",
  ],
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("brandId"),
    liveIndex("productId"),
    liveIndex("brandId", "sku"),
    liveIndex("brandId", "active"),
  ],
});

export type ProductVariant = DocumentOf<typeof productVariantSchema>;
