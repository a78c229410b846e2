/*
 * Tests how a variant gets its label and its price, and when a compare-at price is valid beside a
 * price.
 */
import { expect, test } from "vitest";
import { compareAtPriceIsAbovePrice, resolveVariantPrice, variantLabelFor } from "#shared/business/stock/variants.ts";
import { money } from "#shared/utils/money.ts";

test("a variant is named by its option values in the product's order", () => {
  const product = {
    options: [{ values: [{ id: "l", label: "Large" }] }, { values: [{ id: "r", label: "Red" }] }],
  };
  // No value has the id "gone", so it is skipped.
  expect(variantLabelFor(product, { optionValueIds: ["l", "gone", "r"] })).toBe("Large / Red");
  expect(variantLabelFor(product, { optionValueIds: [] })).toBeUndefined();
});

test("a branch's price never uses the variant's compare-at price", () => {
  const variant = { price: money(900, "PKR"), compareAtPrice: money(1000, "PKR") };
  expect(resolveVariantPrice(variant, undefined)).toEqual(variant);
  // toStrictEqual also fails on a compareAtPrice key that holds undefined, so the key has to be
  // absent.
  expect(resolveVariantPrice(variant, { price: money(950, "PKR") })).toStrictEqual({ price: money(950, "PKR") });
  expect(compareAtPriceIsAbovePrice(money(900, "PKR"), money(900, "PKR"))).toBe(false);
  // 900 and 9 are in two currencies, so they are not compared and the pair passes.
  expect(compareAtPriceIsAbovePrice(money(900, "PKR"), money(9, "USD"))).toBe(true);
});
