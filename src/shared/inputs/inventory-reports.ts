/** Queries for a branch's inventory reports. Most have two forms: paged for the screen, and complete. */
import {
  MAX_DEAD_STOCK_DAYS,
  MAX_INVENTORY_REPORT_SPAN_DAYS,
  MIN_DEAD_STOCK_DAYS,
  PROFIT_GROUPINGS,
  REPORT_PAGE_SIZES,
  SELL_THROUGH_GROUPINGS,
  STOCK_REASON_CODES,
} from "#shared/constants/stock.ts";
import { branchShape, businessDateSchema, id, number, plainObject } from "#shared/inputs/blocks.ts";
import { queryCursorSchema } from "#shared/inputs/blocks/queries.ts";
import { productListFilterFields } from "#shared/inputs/product-files.ts";
import { z } from "#shared/inputs/zod.ts";
import { businessDateSpan } from "#shared/utils/business-date.ts";

/**
 * Picks three of the product list's filters, so that other filters of that list do not become part
 * of the report queries.
 */
const { categoryId, collectionId, labelId } = productListFilterFields;
const productFilters = { categoryId, collectionId, labelId };
const period = { from: businessDateSchema, to: businessDateSchema };

/**
 * The text of the query becomes a number before the refinement compares it. The message is built
 * from the same list as the check, so a change to the offered sizes reaches both.
 */
const reportPageSize = number()
  .refine(
    (size) => REPORT_PAGE_SIZES.some((offered) => offered === size),
    `Choose ${REPORT_PAGE_SIZES.join(", ")} rows per page.`,
  )
  .optional();
const page = { limit: reportPageSize, cursor: queryCursorSchema };

/**
 * Shared by the reports that take a period. The span counts both ends: the same day twice is 1
 * day, and an end on the day before the start gives 0, which is refused as backwards.
 */
function refinePeriod(
  { from, to }: { readonly from?: string; readonly to?: string },
  context: z.core.$RefinementCtx,
): void {
  // Only the stock movement report may leave an end open. With one end missing there is no span to
  // measure, so no limit on its length applies.
  if (from === undefined || to === undefined) return;
  // NaN if either is not a date. That has its own issue, so nothing is reported here.
  const days = businessDateSpan(from, to);
  // Both comparisons are false for NaN, so it falls through to `undefined`. Rewriting the test as
  // `!(days >= 1)` would report an invalid date a second time, as a backwards period.
  const message =
    days < 1
      ? "The end of the period must not be before its start."
      : days > MAX_INVENTORY_REPORT_SPAN_DAYS
        ? `A report period may cover at most ${MAX_INVENTORY_REPORT_SPAN_DAYS} days; this one covers ${days}. Choose a shorter period.`
        : undefined;
  if (message !== undefined) context.addIssue({ code: "custom", path: ["to"], message });
}

// ── Stock ────────────────────────────────────────────────────────────────────

/** Absent: as of today. */
const stockAsOf = { ...branchShape, asOf: businessDateSchema.optional(), ...productFilters };
export const stockAsOfReportPageSchema = plainObject({ ...stockAsOf, ...page });
export const stockAsOfReportSchema = plainObject(stockAsOf);

const sellThrough = { ...branchShape, ...period, groupBy: z.enum(SELL_THROUGH_GROUPINGS), ...productFilters };
/**
 * The period rule belongs to the finished schema and not to the shared fields, so the paged and
 * the complete form must each add it. Leaving it out of one would let a period of any length
 * through there.
 */
export const sellThroughReportPageSchema = plainObject({ ...sellThrough, ...page }).superRefine(refinePeriod);
export const sellThroughReportSchema = plainObject(sellThrough).superRefine(refinePeriod);

/**
 * Covers a single product, so it takes neither the product filters nor a page.
 */
export const productPeriodReportSchema = plainObject({
  ...branchShape,
  productId: id("product"),
  ...period,
}).superRefine(refinePeriod);

/**
 * `days` has no default: leaving it out is an error, "0" is too small, and "365" is read as 365.
 */
const deadStock = {
  ...branchShape,
  /** Days without a sale. */
  days: number().int().min(MIN_DEAD_STOCK_DAYS).max(MAX_DEAD_STOCK_DAYS),
  ...productFilters,
};
export const deadStockReportPageSchema = plainObject({ ...deadStock, ...page });
export const deadStockReportSchema = plainObject(deadStock);

const periodStock = { ...branchShape, ...period, ...productFilters };
export const periodStockReportPageSchema = plainObject({ ...periodStock, ...page }).superRefine(refinePeriod);
export const periodStockReportSchema = plainObject(periodStock).superRefine(refinePeriod);

export const branchReportSchema = plainObject(branchShape);

/**
 * Either end of the period, or both, may be absent; `refinePeriod` acts only when both are given.
 */
export const stockMovementReportSchema = plainObject({
  ...branchShape,
  reason: z.enum(STOCK_REASON_CODES).optional(),
  from: businessDateSchema.optional(),
  to: businessDateSchema.optional(),
  /** Who recorded the movements. */
  createdById: id("user").optional(),
}).superRefine(refinePeriod);

const filteredStock = { ...branchShape, ...productFilters };
export const filteredStockReportPageSchema = plainObject({ ...filteredStock, ...page });
export const filteredStockReportSchema = plainObject(filteredStock);

// ── Profit ───────────────────────────────────────────────────────────────────

const profit = { ...branchShape, ...period, groupBy: z.enum(PROFIT_GROUPINGS), ...productFilters };
export const profitReportPageSchema = plainObject({ ...profit, ...page }).superRefine(refinePeriod);
export const profitReportSchema = plainObject(profit).superRefine(refinePeriod);
