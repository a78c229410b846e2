import { expect, test } from "vitest";
import {
  quantityFitsPrecision,
  quantizeQuantity,
  smallestQuantityStep,
  subtractStockQuantities,
  sumStockQuantities,
} from "#shared/utils/quantities.ts";

test.each([
  [2.7, undefined, 2],
  [-2.7, 0, -2],
  [2.7, 1, 2.7],
  [1.0005, 3, 1.001],
  [-0.25, 1, -0.2],
])("%d at precision %s is %d", (value, precision, expected) => {
  expect(quantizeQuantity(value, precision)).toBe(expected);
});

test.each([
  [1.001, 3, true],
  [1.0001, 3, false],
  [0.1 + 0.2, 3, false],
  [3, 0, true],
  [3.5, undefined, false],
  [Number.NaN, 3, false],
  [Number.POSITIVE_INFINITY, 0, false],
])("%d fits precision %s: %s", (value, precision, fits) => {
  expect(quantityFitsPrecision(value, precision)).toBe(fits);
});

test("lengths of cloth add up exactly", () => {
  expect(sumStockQuantities([0.1, 0.2])).toBe(0.3);
  expect(sumStockQuantities(Array.from({ length: 1000 }, () => 1.001))).toBe(1001);
  expect(sumStockQuantities([])).toBe(0);
  expect(subtractStockQuantities(2.5, 2.3)).toBe(0.2);
  expect(smallestQuantityStep(3)).toBe(0.001);
  expect(smallestQuantityStep()).toBe(1);
});
