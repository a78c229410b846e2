import { expect, test } from "vitest";
import { formatNumber } from "#shared/utils/numbers.ts";

test.each([
  [1234.5, undefined, "1,234.5"],
  [0.12345, undefined, "0.123"],
  [12, 1, "12.0"],
  [-0.001, 2, "0.00"],
])("the number %d is formatted with %s decimals", (value, decimals, text) => {
  expect(formatNumber(value, decimals)).toBe(text);
});
