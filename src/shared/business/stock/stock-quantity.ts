/*
 * Decides whether a stock movement carries the right quantity field with a usable number. The
 * direction of its reason picks the branch: an anchor takes `countedQuantity` alone, any other
 * reason `quantity` alone. Both branches check presence, then range, then decimals, and return the
 * first problem found, or undefined.
 */
import { MAX_QUANTITY_PRECISION } from "#shared/constants/field-limits.ts";
import { MAX_STOCK_QUANTITY, STOCK_REASONS, type StockReason } from "#shared/constants/stock.ts";
import { quantityFitsPrecision } from "#shared/utils/quantities.ts";

/** Stored quantities have no sign: the reason says which way stock moves. A count sets the quantity outright. */
export const stockDirection = (reason: StockReason) => STOCK_REASONS[reason].direction;

type StockQuantityProblem =
  | "count_takes_no_quantity"
  | "count_needs_counted_quantity"
  | "counted_quantity_out_of_range"
  | "counted_quantity_only_on_count"
  | "needs_quantity"
  | "quantity_out_of_range"
  | "too_many_decimals";

export function stockQuantityProblem(movement: {
  readonly reason: StockReason;
  readonly quantity?: number;
  readonly countedQuantity?: number;
}): StockQuantityProblem | undefined {
  const { reason, quantity, countedQuantity } = movement;
  if (stockDirection(reason) === "anchor") {
    if (quantity !== undefined) return "count_takes_no_quantity";
    if (countedQuantity === undefined) return "count_needs_counted_quantity";
    // Written as a negated range so that NaN is refused too: `countedQuantity < 0` would be false
    // for it and let it through.
    if (!(countedQuantity >= 0 && countedQuantity <= MAX_STOCK_QUANTITY)) return "counted_quantity_out_of_range";
    return decimalsProblem(countedQuantity);
  }
  // Compared with undefined, so a counted 0 is refused here as well.
  if (countedQuantity !== undefined) return "counted_quantity_only_on_count";
  if (quantity === undefined) return "needs_quantity";
  if (!(quantity > 0 && quantity <= MAX_STOCK_QUANTITY)) return "quantity_out_of_range";
  return decimalsProblem(quantity);
}

const decimalsProblem = (quantity: number) =>
  quantityFitsPrecision(quantity, MAX_QUANTITY_PRECISION) ? undefined : "too_many_decimals";
