/*
 * Runs a table of stock movements through stockQuantityProblem, each with the one problem
 * expected, or undefined for a valid movement.
 */
import { expect, test } from "vitest";
import { stockQuantityProblem } from "#shared/business/stock/stock-quantity.ts";

// Zero is refused for a sale but valid as a count, which may find nothing left. NaN is tested
// because it fails every comparison with a limit.
test.each([
  [{ reason: "sale", quantity: 1_000_000 }, undefined],
  [{ reason: "sale", quantity: 0 }, "quantity_out_of_range"],
  [{ reason: "sale", quantity: Number.NaN }, "quantity_out_of_range"],
  [{ reason: "received", quantity: 0.0005 }, "too_many_decimals"],
  [{ reason: "received" }, "needs_quantity"],
  [{ reason: "opening", countedQuantity: 3 }, "counted_quantity_only_on_count"],
  [{ reason: "count", countedQuantity: 0 }, undefined],
  [{ reason: "count", countedQuantity: 1, quantity: 1 }, "count_takes_no_quantity"],
  [{ reason: "count" }, "count_needs_counted_quantity"],
  [{ reason: "count", countedQuantity: -1 }, "counted_quantity_out_of_range"],
] as const)("the stock movement %j is validated: %s", (movement, problem) => {
  expect(stockQuantityProblem(movement)).toBe(problem);
});
