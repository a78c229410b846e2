/*
 * Checks the rounding of `multiplyDivide` and the sharing out by `splitByWeight`, with amounts on
 * both sides of what a double holds exactly.
 */
import { expect, test } from "vitest";
import { multiplyDivide, splitByWeight } from "#shared/utils/whole-numbers.ts";

test.each([
  [5, 1, 2, 3],
  [-5, 1, 2, -3],
  [7, 1, 3, 2],
  [999_999_999_999, 8875, 100_000, 88_750_000_000],
  // Doubles round this product up to the half and end one unit higher.
  [782_115_500_042, 333_333, 1_000_000, 260_704_905_975],
  [-782_115_500_042, 333_333, 1_000_000, -260_704_905_975],
])("%d × %d ÷ %d is %d", (value, numerator, denominator, expected) => {
  expect(multiplyDivide(value, numerator, denominator)).toBe(expected);
});

// For 5 over 3, 3 and 0 the products 15, 15 and 0 are divided by 6: shares 2, 2 and 0, remainders
// 3, 3 and 0. The unit left over goes to the first line.
test.each([
  ["the largest remainder takes what is left", 100, [1, 1, 4], [17, 17, 66]],
  ["equal remainders: the first line does", 100, [1, 1, 1], [34, 33, 33]],
  ["a line never gets more than it is worth", 5, [3, 3, 0], [3, 2, 0]],
  ["amounts whose products pass doubles", 999_999_999_999, [1e12, 1e12 - 1, 1], [500_000_000_000, 499_999_999_999, 0]],
  ["nothing to split over", 10, [0, -5], [0, 0]],
  ["no lines", 10, [], []],
])("%s", (_, total, weights, shares) => {
  expect(splitByWeight(total, weights)).toEqual(shares);
});
