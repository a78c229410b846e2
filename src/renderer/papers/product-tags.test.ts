import { expect, test } from "vitest";
import { rupees, sample } from "#shared/business/testing/documents.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import { DEFAULT_TAX_SETTINGS } from "#shared/schema/tax-blocks.ts";
import { composeProductTag, composeTagJobs, tagFactsFor } from "#ui/papers/product-tags.ts";
import { tagTaxNoteFor } from "#ui/papers/tax-blocks.ts";
import { AE, contextOf, plain } from "#ui/papers/testing/contexts.ts";

const [SUPPLIERS, OURS, MISTYPED] = ["4006381333931", "2000000000008", "2000000000009"];
const barcodes = (ours: string) =>
  [
    { kind: "supplier", value: SUPPLIERS },
    { kind: "internal", value: ours },
  ] as ProductVariant["barcodes"];
const factsOf = (fields: Partial<ProductVariant>) =>
  tagFactsFor(
    {
      product: sample("products", { unit: "m" }),
      variant: sample("product_variants", { price: rupees(1200), barcodes: barcodes(OURS), ...fields }),
    },
    "Brand",
    "en",
  );

test("the shop's own barcode is preferred if it is valid, and without any there is no tag", () => {
  const choices = [barcodes(OURS), barcodes(MISTYPED), []];
  expect(choices.map((one) => factsOf({ barcodes: one })?.barcode)).toEqual([OURS, SUPPLIERS, undefined]);
});

test.each([
  [1500, ["price", "compareAtPrice"], { now: "1,200 / m", was: "1,500 / m" }],
  [1000, ["price", "compareAtPrice"], { now: "1,200 / m" }],
  [1500, ["price"], { now: "1,200 / m" }],
  [1500, ["compareAtPrice"], null],
] as const)("a tag's price follows the earlier price %i and the fields %j", (earlier, fields, price) => {
  const facts = factsOf({ compareAtPrice: rupees(earlier) })!;
  expect(plain(composeProductTag(fields, { facts, count: 1 }).price)).toEqual(price);
});

test.each([
  [{ fbrTier: 2 }, {}, "Includes sales tax"],
  [{ fbrTier: 2, ...AE }, {}, "Incl. VAT شامل الضريبة"],
  [{ fbrTier: 1 }, {}, null],
  [{ fbrTier: 2 }, { tagTaxNote: false }, null],
  [{ fbrTier: 2 }, { pricing: "on_top" }, null],
] as const)("the tax note on a tag follows the brand's %j and settings %j", (fields, settings, note) => {
  const taxSettings = { ...DEFAULT_TAX_SETTINGS, pricing: "included", tagTaxNote: true, ...settings } as const;
  expect(plain(tagTaxNoteFor(contextOf({ brand: { ...fields, taxSettings }, garments: [] })))).toBe(note);
});

test("a job holds at most 500 documents, and entries with a count of 0 are left out", () => {
  const facts = { barcode: OURS };
  const entries = Array.from({ length: 502 }, (_, count) => ({ facts, count }));
  expect(composeTagJobs(entries, [], "en").map(({ documents }) => documents.length)).toEqual([500, 1]);
  expect(() => composeTagJobs([{ facts, count: 1.5 }], [], "en")).toThrow("A tag is printed at least once: 1.5.");
});
