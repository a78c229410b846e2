/*
 * Runs one form with several mistakes through checkProductOptions and compares the whole list, so
 * the order of the problems is tested along with their kinds and indexes.
 */
import { expect, test } from "vitest";
import { checkProductOptions } from "#shared/business/stock/product-options.ts";

test("product options: a duplicate is reported on the later option", () => {
  const value = { label: "Red", code: "R" };
  // The fourth option reuses a value of the first without a problem, because labels and codes are
  // compared within one option.
  const options = [
    { name: "Colour", values: [value, { label: " red ", code: "r" }] },
    { name: "colour ", values: [] },
    { name: "Size", values: Array.from({ length: 51 }, (_, index) => ({ label: `${index}`, code: `${index}` })) },
    { name: "Cut", values: [value] },
  ];
  expect(checkProductOptions(options)).toEqual([
    { kind: "too_many_options", max: 3 },
    { kind: "duplicate_value_label", optionIndex: 0, valueIndex: 1 },
    { kind: "duplicate_value_code", optionIndex: 0, valueIndex: 1 },
    { kind: "duplicate_option_name", optionIndex: 1 },
    { kind: "no_values", optionIndex: 1 },
    { kind: "too_many_values", optionIndex: 2, max: 50 },
  ]);
});
