/*
 * Defines the stored shape of a product, with its options and their values nested inside it, and
 * derives its type. Options and values are built by two small functions, one inside the other, and
 * have no collection of their own. Variants refer back to them by value id and by position, so an
 * edit to this nested list can change what existing variants mean.
 */
import { externalRefsProperty } from "#shared/collections/product/product.blocks.ts";
import {
  MAX_OPTION_VALUE_CODE_LENGTH,
  MAX_PRODUCT_CODE_LENGTH,
  MAX_PRODUCT_COLLECTIONS,
  MAX_PRODUCT_IMAGES,
  MAX_PRODUCT_OPTION_LABEL_LENGTH,
  MAX_PRODUCT_OPTION_VALUES,
  MAX_PRODUCT_OPTIONS,
  MAX_PRODUCT_TITLE_LENGTH,
  MAX_TAX_CATEGORY_LENGTH,
  PRODUCT_STATUSES,
  PRODUCT_UNITS,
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
  quantityPrecisionProperty,
  registryEnumProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";
import { productTaxOverrideProperty } from "#shared/schema/tax-blocks.ts";

/**
 * A retired value is marked inactive and kept, because variants store only its id and need the
 * label from here. `active` has no default, so whoever builds a value must set it. The code
 * pattern has no hyphen, and neither has that of the product code, though a SKU may contain one; a
 * hyphen in a SKU therefore never comes from either code.
 */
const optionValueProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("Unique in the whole product."),
      label: { type: "string", minLength: 1, maxLength: MAX_PRODUCT_OPTION_LABEL_LENGTH },
      code: {
        type: "string",
        maxLength: MAX_OPTION_VALUE_CODE_LENGTH,
        pattern: `^[A-Z0-9]{1,${MAX_OPTION_VALUE_CODE_LENGTH}}$`,
        description: "Used in SKUs.",
      },
      active: {
        type: "boolean",
        description: "A value no longer offered stays, so that older variants can still name themselves.",
      },
      imageAssetId: idProperty("A photo of this value."),
    },
    required: ["id", "label", "code", "active"],
    additionalProperties: false,
  });

/**
 * An option needs at least one value, while a product may have no options at all. Keeping ids
 * unique is a rule for whoever writes the options, since `uniqueItems` in JSON Schema compares
 * whole items, not one field of them.
 */
const optionProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("Unique among the product's options."),
      name: { type: "string", minLength: 1, maxLength: MAX_PRODUCT_OPTION_LABEL_LENGTH },
      values: {
        type: "array",
        items: optionValueProperty(),
        minItems: 1,
        maxItems: MAX_PRODUCT_OPTION_VALUES,
        description: "In the shop's own order.",
      },
    },
    required: ["id", "name", "values"],
    additionalProperties: false,
  });

/**
 * The order of `options` gives meaning to each variant's `optionValueIds`. With size first and
 * colour second, a variant stores the size id and then the colour id; swapping the options would
 * make its size id read as a colour. `MAX_PRODUCT_OPTIONS` also bounds that list and the length of
 * the combination key in the variant schema, so a change to it reaches both. `collectionIds`,
 * `options` and `imageAssetIds` are required but may be empty: a product in no collection stores
 * an empty list.
 */
export const productSchema = defineSchema({
  title: "products",
  description:
    "One product sold over the counter, with the options in which it comes; what is sold is a variant of it.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    title: { type: "string", minLength: 1, maxLength: MAX_PRODUCT_TITLE_LENGTH },
    code: {
      type: "string",
      maxLength: MAX_PRODUCT_CODE_LENGTH,
      pattern: `^[A-Z0-9]{1,${MAX_PRODUCT_CODE_LENGTH}}$`,
      description: "Begins the SKUs of the variants; stays taken when the product is archived.",
    },
    categoryId: idProperty(),
    collectionIds: { type: "array", items: idProperty(), maxItems: MAX_PRODUCT_COLLECTIONS, uniqueItems: true },
    labelId: idProperty("The product's maker."),
    unit: registryEnumProperty(PRODUCT_UNITS, "What one unit of quantity is; open to change only in a draft."),
    quantityPrecision: quantityPrecisionProperty("Decimal places of a quantity; open to change only in a draft."),
    options: {
      type: "array",
      items: optionProperty(),
      maxItems: MAX_PRODUCT_OPTIONS,
      description: "Keep their order and ids once a variant exists.",
    },
    sellWhenOutOfStock: { type: "boolean", default: false },
    taxCategory: { type: "string", maxLength: MAX_TAX_CATEGORY_LENGTH, description: "Not written yet." },
    externalRefs: externalRefsProperty(),
    imageAssetIds: {
      type: "array",
      items: idProperty(),
      maxItems: MAX_PRODUCT_IMAGES,
      uniqueItems: true,
      description: "The gallery, in the order shown.",
    },
    status: enumProperty(PRODUCT_STATUSES, "Being prepared, on sale or off sale.", "draft"),
    taxOverride: productTaxOverrideProperty(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "title",
    "code",
    "collectionIds",
    "unit",
    "quantityPrecision",
    "options",
    "sellWhenOutOfStock",
    "imageAssetIds",
    "status",
  ],
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("brandId"),
    liveIndex("brandId", "status"),
    liveIndex("brandId", "title"),
    liveIndex("brandId", "code"),
  ],
});

export type Product = DocumentOf<typeof productSchema>;
