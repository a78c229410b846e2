/*
 * Drives the schemas for product lists, products, variants, combined saves, product files and
 * assets through one table. The constants and builders give small valid inputs, and a row spreads
 * one of them and changes what it tests. outcomeOf reduces a parse to the cleaned data or the list
 * of issues, which is compared with the last column. Many accepted rows therefore also show a
 * conversion, such as trimming, capitals or folded digits, and the refused ones fix the order in
 * which issues appear.
 */
import { expect, test } from "vitest";
import { createAssetSchema, listPhotoFetchesSchema, runPhotoFetchSchema } from "#shared/inputs/assets.ts";
import { exportProductsSchema, importProductsSchema } from "#shared/inputs/product-files.ts";
import {
  createProductCollectionSchema,
  reorderProductCategoriesSchema,
  updateProductCategorySchema,
  updateProductCollectionSchema,
} from "#shared/inputs/product-lists.ts";
import {
  bulkEditProductsSchema,
  createComposedProductSchema,
  updateComposedProductSchema,
} from "#shared/inputs/product-saves.ts";
import {
  createProductVariantSchema,
  updateProductVariantSchema,
  upsertProductVariantStorePriceSchema,
} from "#shared/inputs/product-variants.ts";
import { createProductSchema, updateProductSchema } from "#shared/inputs/products.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";
import { ean13CheckDigit } from "#shared/utils/codes.ts";

/**
 * The pair that every versioned edit needs. Product and variant rows share it on purpose, which
 * shows that equal ids of different kinds do not clash.
 */
const target = { id: "x1", expectedVersion: 1 };
/**
 * Whole numbers, so `money(1001)` is the lowest "was" price that passes against a price of
 * `money(1000)`.
 */
const money = (amount: number, currencyCode = "PKR") => ({ amount, currencyCode });
/**
 * The code is already in its stored form. That lets the row with " kurta۱ " expect this very
 * object back, after trimming, capitals and the change of the Persian digit.
 */
const product = { title: "Kurta", code: "KURTA1" };
/**
 * Labels and codes clash regardless of case: "Red" with "red", and "r1" with "R1".
 */
const value = (label: string, code: string) => ({ label, code });
/**
 * Called without values it gives an empty list, which is refused. Names are compared after
 * trimming and regardless of case, so "Size" and " size " are one name.
 */
const option = (name: string, ...values: object[]) => ({ name, values });
/**
 * Valid for a product without options. In a combined save the same object is refused, because
 * `productId` and `optionValueIds` are undeclared keys there.
 */
const variant = { productId: "p1", optionValueIds: [], price: money(1000) };
/**
 * Builds distinct valid barcodes by counting upwards: the first is 4000000000006, the second
 * 4000000000013. A variant may have 20 with its internal one, so 19 pass and 20 do not.
 */
const barcodes = (count: number) =>
  Array.from({ length: count }, (_, index) => {
    // Twelve digits; the thirteenth is computed from them.
    const digits = String(400_000_000_000 + index);
    // A wrong last digit would be refused for each barcode, as 4006381333932 is, and the row would
    // no longer test the number of barcodes.
    return `${digits}${ean13CheckDigit(digits)}`;
  });
/**
 * An empty `set` is accepted, so the rows about repeats and kinds get no issue from the fields.
 */
const productRow = { kind: "product", ...target, set: {} };
/**
 * Written in cleaned form, so it is also the expected result for a type in capitals with a leading
 * space. One byte is the smallest size that passes; 26,214,400 is the largest, and the row with
 * one byte more is refused. The checksum is "ab" 32 times, the 64 characters that a digest needs.
 */
const asset = {
  kind: "product_image",
  fileName: "a.png",
  contentType: "image/svg+xml",
  byteSize: 1,
  checksum: "ab".repeat(32),
};

// A hundred commas split into 101 empty entries. That is one too many, and the complaint about
// empty entries is held back for a list over the limit, so only the count is reported. The clash
// with filters is added to it, naming them in the order of the declared fields (status, q)
// although the input has `q` first. A precision of 4 is reported twice, by the field's own limit
// and by the rule for the unit. `null` removes a variant's "was" price in an edit, but a branch
// price does not take it.
test.each<[string, z.ZodType, unknown, unknown]>([
  // Lists
  ["category to the top", updateProductCategorySchema, { ...target, parentId: null }, { ...target, parentId: null }],
  ["order of the top", reorderProductCategoriesSchema, { parentId: null, ids: ["a"] }, { parentId: null, ids: ["a"] }],
  [
    "order of nowhere",
    reorderProductCategoriesSchema,
    { ids: [] },
    ["parentId: A valid category is required.", "ids: A reorder needs at least one category."],
  ],
  [
    "order with a repeat",
    reorderProductCategoriesSchema,
    { parentId: "p", ids: ["a", "b", "a"] },
    ["ids: The same category appears twice in this order."],
  ],
  [
    "collection of one day",
    createProductCollectionSchema,
    { name: " Eid ", launchDate: "2026-03-05", endDate: "2026-03-05" },
    { name: "Eid", launchDate: "2026-03-05", endDate: "2026-03-05" },
  ],
  [
    "collection that ends first",
    updateProductCollectionSchema,
    { ...target, launchDate: "2026-03-05", endDate: "2026-03-04" },
    ["endDate: The end date cannot be before the launch date."],
  ],
  [
    "collection without an end",
    updateProductCollectionSchema,
    { ...target, launchDate: "2026-03-05", endDate: null },
    { ...target, launchDate: "2026-03-05", endDate: null },
  ],

  // Products
  ["code from a Persian keyboard", createProductSchema, { ...product, code: " kurta۱ " }, product],
  [
    "code with a hyphen",
    createProductSchema,
    { ...product, code: "K-1" },
    ["code: A product code is 1–12 letters A–Z and digits."],
  ],
  [
    "part of a piece",
    createProductSchema,
    { ...product, quantityPrecision: 2 },
    ["quantityPrecision: Pieces are whole: the precision must be 0."],
  ],
  [
    "precision beyond the scale",
    createProductSchema,
    { ...product, unit: "gaz", quantityPrecision: 4 },
    ["quantityPrecision: too_big", "quantityPrecision: At most 3 decimal places."],
  ],
  [
    "precision for the stored unit",
    updateProductSchema,
    { ...target, quantityPrecision: 2, categoryId: null },
    { ...target, quantityPrecision: 2, categoryId: null },
  ],
  [
    "unsound options",
    createProductSchema,
    {
      ...product,
      collectionIds: ["c", "c"],
      options: [
        option("Size", value("Red", "r1"), value("red", "R1")),
        option(" size ", value("S", "S")),
        option("Cut"),
        option("Cloth", ...Array.from({ length: 51 }, (_, index) => value(`${index}`, `${index}`))),
      ],
    },
    [
      "collectionIds: The same collection appears twice.",
      "options: A product has at most 3 options.",
      "options.0.values.1.label: This option already has a value with this name.",
      "options.0.values.1.code: This option already has a value with this code.",
      "options.1.name: Two options have this name.",
      "options.2.values: An option needs at least one value.",
      "options.3.values: This option has too many values.",
    ],
  ],
  [
    "option with its value's id",
    updateProductSchema,
    { ...target, options: [{ id: "o", ...option("Size", { id: "o", ...value("S", "S"), active: false }) }] },
    ["options: The same option or value id appears twice."],
  ],

  // Variants
  [
    "variant with every barcode it may have",
    createProductVariantSchema,
    { ...variant, sku: " k-1 ", supplierBarcodes: barcodes(19), compareAtPrice: money(1001) },
    { ...variant, sku: "K-1", supplierBarcodes: barcodes(19), compareAtPrice: money(1001) },
  ],
  [
    "variant with a barcode too many",
    createProductVariantSchema,
    { ...variant, supplierBarcodes: barcodes(20) },
    ["supplierBarcodes: A variant carries at most 20 barcodes, its own included."],
  ],
  [
    "barcode in two scripts",
    createProductVariantSchema,
    { ...variant, supplierBarcodes: ["4006381333931", "۴۰۰۶۳۸۱۳۳۳۹۳۱"] },
    ["supplierBarcodes: The same barcode appears twice."],
  ],
  [
    "barcode misread",
    createProductVariantSchema,
    { ...variant, supplierBarcodes: ["4006381333932"] },
    ["supplierBarcodes.0: A barcode must be an EAN-13: thirteen digits with a valid check digit."],
  ],
  [
    "was price that is the price",
    createProductVariantSchema,
    { ...variant, compareAtPrice: money(1000) },
    ['compareAtPrice: The "was" price must be higher than the price.'],
  ],
  [
    "was price to remove",
    updateProductVariantSchema,
    { ...target, price: money(5), compareAtPrice: null },
    { ...target, price: money(5), compareAtPrice: null },
  ],
  [
    "branch's was price to remove",
    upsertProductVariantStorePriceSchema,
    { variantId: "v", storeId: "s", price: money(5), compareAtPrice: null },
    ["compareAtPrice: invalid_type"],
  ],

  // Saves of several records
  [
    "product with its variants",
    createComposedProductSchema,
    { product, variants: [{ optionValueCodes: ["s"], price: money(0) }], other: 1 },
    { product, variants: [{ optionValueCodes: ["S"], price: money(0) }] },
  ],
  [
    "composition with a stray key and a wrong precision",
    createComposedProductSchema,
    { product: { ...product, quantityPrecision: 1 }, variants: [{ ...variant, optionValueCodes: [] }] },
    ["product.quantityPrecision: Pieces are whole: the precision must be 0.", "variants.0: unrecognized_keys"],
  ],
  [
    "composition that changes prices",
    updateComposedProductSchema,
    { expectedVersion: 1, variants: { update: [{ ...target, price: money(2), compareAtPrice: money(1) }] } },
    ['variants.update.0.compareAtPrice: The "was" price must be higher than the price.'],
  ],
  [
    "table with a product and a variant of one id",
    bulkEditProductsSchema,
    { rows: [productRow, { ...productRow, kind: "variant" }] },
    { rows: [productRow, { ...productRow, kind: "variant" }] },
  ],
  [
    "table with a product in three rows",
    bulkEditProductsSchema,
    { rows: [productRow, productRow, productRow] },
    [
      "rows.1.id: This record already has a row in this save.",
      "rows.2.id: This record already has a row in this save.",
    ],
  ],
  [
    "collection added and removed",
    bulkEditProductsSchema,
    { rows: [{ ...productRow, set: { addCollectionIds: ["a", "b"], removeCollectionIds: ["b"] } }] },
    ["rows.0.set.addCollectionIds.1: A collection cannot be added and removed in one row."],
  ],
  [
    "row of no kind",
    bulkEditProductsSchema,
    { rows: [{ ...productRow, kind: "label" }] },
    ["rows.0.kind: invalid_union"],
  ],

  // Files
  [
    "import that says nothing",
    importProductsSchema,
    { checksum: ` ${"AB".repeat(32)}` },
    { checksum: "ab".repeat(32), updateExisting: false, dryRun: true },
  ],
  [
    "import with unclear flags",
    importProductsSchema,
    { checksum: "ab", updateExisting: "yes", dryRun: "TRUE" },
    [
      "checksum: A checksum is a 64-character SHA-256 digest.",
      "updateExisting: invalid_value",
      "dryRun: invalid_value",
    ],
  ],
  ["export of named products", exportProductsSchema, { ids: "a, b,a" }, { ids: ["a", "b", "a"] }],
  ["export with a gap", exportProductsSchema, { ids: "a,,b" }, ["ids: Every entry must be a product id."]],
  [
    "export of too many products, and of a filter",
    exportProductsSchema,
    { ids: ",".repeat(100), q: "silk", status: "draft" },
    [
      "ids: At most 100 products can be named.",
      "ids: Export either the selected products or the filtered list, not both (status, q).",
    ],
  ],
  ["blank search", exportProductsSchema, { q: " " }, ["q: too_small"]],
  ["file type in capitals", createAssetSchema, { ...asset, contentType: " Image/SVG+XML" }, asset],
  [
    "empty file of no type",
    createAssetSchema,
    { ...asset, contentType: "png", byteSize: 0 },
    ["contentType: Not a valid file type.", "byteSize: too_small"],
  ],
  ["file over 25 MiB", createAssetSchema, { ...asset, byteSize: 26_214_401 }, ["byteSize: too_big"]],
  ["run of photos as text", runPhotoFetchSchema, { limit: "5" }, ["limit: invalid_type"]],
  ["photos that failed", listPhotoFetchesSchema, { status: "failed" }, { status: "failed" }],
])("%s", (_, schema, input, outcome) => {
  // An accepted input must match key for key, so the undeclared `other` has to be gone and the
  // import flags have to be filled in with `false` and `true`. For a refused one, an additional
  // issue or a changed order fails the row.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
