import { MAX_QUANTITY_PRECISION } from "#shared/constants/field-limits.ts";

/** Decimal places that a rate carries in exact arithmetic. */
export const RATE_DECIMALS = 3;

/** Turns a stock quantity into whole thousandths, in which sums and differences are exact. */
export const SCALE = 10 ** MAX_QUANTITY_PRECISION;

/** A quantity or a rate of at most three decimals as a whole number. */
export const toThousandths = (value: number): number => Math.round(value * SCALE);

/**
 * Truncates the value to a whole number or, with a positive precision, rounds it to that many decimals, halves up. The
 * terminal and head office must agree on every value, so this uses plain double arithmetic.
 */
export function quantizeQuantity(value: number, precision = 0): number {
  if (precision <= 0) return Math.trunc(value);
  const scale = 10 ** precision;
  return Math.round(value * scale) / scale;
}

export const quantityFitsPrecision = (value: number, precision?: number): boolean =>
  Number.isFinite(value) && quantizeQuantity(value, precision) === value;

export const smallestQuantityStep = (precision = 0): number => (precision > 0 ? 1 / 10 ** precision : 1);

export const sumStockQuantities = (quantities: readonly number[]): number =>
  quantities.reduce((sum, quantity) => sum + toThousandths(quantity), 0) / SCALE;

export const subtractStockQuantities = (from: number, quantity: number): number =>
  (toThousandths(from) - toThousandths(quantity)) / SCALE;
