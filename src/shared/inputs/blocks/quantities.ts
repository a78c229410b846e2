import { MAX_QUANTITY_PRECISION } from "#shared/constants/field-limits.ts";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { decimals } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

/** In the product's unit. */
export const positiveQuantitySchema = quantityOf(z.number().positive());
export const nonNegativeQuantitySchema = quantityOf(z.number().min(0));
/** Stock on hand may be negative, and so may a difference. */
export const signedQuantitySchema = quantityOf(z.number().min(-MAX_STOCK_QUANTITY));

function quantityOf(bounded: z.ZodNumber) {
  return bounded.max(MAX_STOCK_QUANTITY).superRefine(decimals(MAX_QUANTITY_PRECISION, "too_many_decimals"));
}

/** How many decimal places a quantity may have. */
export const quantityPrecisionSchema = z.int().min(0).max(MAX_QUANTITY_PRECISION);
