/**
 * A branch's stock, which is the sum of its movements. Head office writes all of them except sales. Most error messages
 * are codes, which the screen translates.
 */
import { stockQuantityProblem } from "#shared/business/stock/stock-quantity.ts";
import { MAX_BULK_ROWS, MAX_PRODUCT_EXPORT_IDS } from "#shared/constants/products.ts";
import {
  ADJUSTMENT_STOCK_REASONS,
  BULK_ADJUST_STOCK_REASONS,
  BULK_STOCK_MODES,
  MAX_STOCK_NOTE_LENGTH,
  MAX_STOCK_QUANTITY,
  STOCK_REASON_CODES,
} from "#shared/constants/stock.ts";
import { branchShape, businessDateSchema, id, optionalText, plainObject, strictObject } from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { datesInOrder, queryFlag, queryPage } from "#shared/inputs/blocks/queries.ts";
import { PRODUCT_LIST_FILTERS, productListFilterFields } from "#shared/inputs/product-files.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * Trimmed before the length checks, so outer spaces don't count towards the limit. A note of
 * spaces parses as no note instead of failing on `min(1)`.
 */
const stockNoteSchema = optionalText(z.string().trim().min(1).max(MAX_STOCK_NOTE_LENGTH));

// ── One variant ──────────────────────────────────────────────────────────────

export const createStockAdjustmentSchema = plainObject({
  ...branchShape,
  variantId: id("variant"),
  /** Also says which way the stock moves. */
  reason: z.enum(ADJUSTMENT_STOCK_REASONS),
  quantity: z.number().optional(),
  /** The total, for a count only. */
  countedQuantity: z.number().optional(),
  note: stockNoteSchema,
}).superRefine((adjustment, context) => {
  // Yields one problem or `undefined`, so an adjustment gets at most one error from this check,
  // even if both figures are wrong.
  const problem = stockQuantityProblem(adjustment);
  if (problem === undefined) return;
  // Too many decimals can come from either figure, so the field depends on which was sent: a count
  // of 1.2345 puts the error on `countedQuantity`, damage of 1.0005 on `quantity`. The other
  // problems have a fixed field. The table stands further down, which works because this callback
  // runs on parsing, after the module has loaded.
  const field =
    problem === "too_many_decimals"
      ? adjustment.countedQuantity === undefined
        ? "quantity"
        : "countedQuantity"
      : PROBLEM_FIELD[problem];
  context.addIssue({ code: "custom", path: [field], message: problem });
});

/**
 * Leaves out `too_many_decimals`, whose field is chosen above. A new problem code needs an entry
 * here or a branch there, or its error has no field to go to.
 */
const PROBLEM_FIELD = {
  count_takes_no_quantity: "quantity",
  count_needs_counted_quantity: "countedQuantity",
  counted_quantity_out_of_range: "countedQuantity",
  counted_quantity_only_on_count: "countedQuantity",
  needs_quantity: "quantity",
  quantity_out_of_range: "quantity",
} as const;

/**
 * The test is for `undefined`, so an expected 0 counts as given. With `counted` false, -3 passes
 * and a missing figure is refused; with `counted` true it may be missing.
 */
export const setStockTotalSchema = plainObject({
  ...branchShape,
  variantId: id("variant"),
  newTotal: z.number().min(0).max(MAX_STOCK_QUANTITY),
  /** Whether somebody counted the goods. */
  counted: z.boolean(),
  /** What the books held when the total was typed; it may be negative. */
  expectedOnHand: z.number().min(-MAX_STOCK_QUANTITY).max(MAX_STOCK_QUANTITY).optional(),
  note: stockNoteSchema,
}).refine(({ counted, expectedOnHand }) => counted || expectedOnHand !== undefined, {
  error: "required_when_not_counted",
  path: ["expectedOnHand"],
});

/**
 * The key itself is required, so leaving it out is an error and can't clear the point by accident.
 * Zero is a reorder point like any other, not a way to clear it.
 */
export const setReorderPointSchema = plainObject({
  ...branchShape,
  variantId: id("variant"),
  /** `null` clears it. */
  reorderPoint: z.number().min(0).max(MAX_STOCK_QUANTITY).nullable(),
});

// ── Queries ──────────────────────────────────────────────────────────────────

export const listStockSchema = plainObject({
  ...branchShape,
  view: z.enum(["below_reorder", "oversold"]).optional(),
  ...productListFilterFields,
  hideUntracked: queryFlag,
  ...queryPage(MAX_PRODUCT_EXPORT_IDS),
}).superRefine((query, context) => {
  // Anything but `undefined` counts as a filter, even `hideUntracked` sent as "false". With the
  // view `oversold`, that and a search for "silk" give the message `(q, hideUntracked)`.
  const filters = [...PRODUCT_LIST_FILTERS, "hideUntracked" as const].filter((filter) => query[filter] !== undefined);
  // The branch and the paging are not among the filters, so they go together with a view.
  if (query.view === undefined || filters.length === 0) return;
  const message = `A view lists the branch's stock by itself; it takes no product filter (${filters.join(", ")}).`;
  context.addIssue({ code: "custom", path: ["view"], message });
});

/**
 * The error is put on `to`: a range from 2026-03-05 to 2026-03-04 is refused there.
 */
export const listStockMovementsSchema = plainObject({
  ...branchShape,
  variantId: id("variant").optional(),
  reason: z.enum(STOCK_REASON_CODES).optional(),
  from: businessDateSchema.optional(),
  to: businessDateSchema.optional(),
  createdById: id("user").optional(),
  ...queryPage(),
}).refine(datesInOrder, { error: "The end of the range must not be before its start.", path: ["to"] });

// ── Many variants ────────────────────────────────────────────────────────────

/** The request's mode decides which figures a row needs, and their limits. */
export const bulkStockRowSchema = strictObject({
  variantId: id("variant"),
  quantity: z.number().optional(),
  newTotal: z.number().optional(),
  expectedOnHand: z.number().optional(),
});

/**
 * Kept apart from the schema so that `BulkStock` can be derived from it. `reason` and `counted`
 * are optional because each belongs to one mode.
 */
const bulkStockFields = {
  ...branchShape,
  mode: z.enum(BULK_STOCK_MODES),
  reason: z.enum(BULK_ADJUST_STOCK_REASONS).optional(),
  counted: z.boolean().optional(),
  note: stockNoteSchema,
  rows: list(bulkStockRowSchema).min(1).max(MAX_BULK_ROWS),
};

/**
 * The mode's checks wait for a request of sound shape. One with a stray key in a row reports that
 * key alone, even if its reason is missing too.
 */
export const bulkAdjustStockSchema = plainObject(bulkStockFields).superRefine((request, context) => {
  const refuse: Refuse = (message, ...path) => context.addIssue({ code: "custom", path, message });
  // Every mode other than `adjust` is checked as totals, so a further mode would need its own
  // branch here.
  if (request.mode === "adjust") checkAdjustments(request, refuse);
  else checkTotals(request, refuse);
});

type BulkStock = z.output<z.ZodObject<typeof bulkStockFields>>;
type Refuse = (message: string, ...path: (string | number)[]) => void;

/**
 * Nothing returns early, so one pass reports all problems: first those of the request, then those
 * of each row under its index.
 */
function checkAdjustments({ reason, counted, rows }: BulkStock, refuse: Refuse): void {
  if (reason === undefined) refuse("required_for_adjust", "reason");
  if (counted !== undefined) refuse("only_for_set_total", "counted");
  for (const [index, { quantity, newTotal, expectedOnHand }] of rows.entries()) {
    // A missing quantity and one out of range exclude each other, so a row gets one error for it.
    // Zero is refused, and the maximum itself is allowed.
    if (quantity === undefined) refuse("required_for_adjust", "rows", index, "quantity");
    else if (quantity <= 0 || quantity > MAX_STOCK_QUANTITY) {
      refuse("quantity_out_of_range", "rows", index, "quantity");
    }
    // Figures of the other mode are refused, not ignored, whatever the state of `quantity`.
    if (newTotal !== undefined) refuse("only_for_set_total", "rows", index, "newTotal");
    if (expectedOnHand !== undefined) refuse("only_for_set_total", "rows", index, "expectedOnHand");
  }
}

/**
 * The mirror of `checkAdjustments`: what one mode requires, the other refuses.
 */
function checkTotals({ reason, counted, rows }: BulkStock, refuse: Refuse): void {
  if (counted === undefined) refuse("required_for_set_total", "counted");
  if (reason !== undefined) refuse("only_for_adjust", "reason");
  for (const [index, { quantity, newTotal, expectedOnHand }] of rows.entries()) {
    if (quantity !== undefined) refuse("only_for_adjust", "rows", index, "quantity");
    // Unlike an adjustment's quantity, a total may be zero, for a variant that has run out; -1 is
    // out of range.
    if (newTotal === undefined) refuse("required_for_set_total", "rows", index, "newTotal");
    else if (newTotal < 0 || newTotal > MAX_STOCK_QUANTITY) {
      refuse("new_total_out_of_range", "rows", index, "newTotal");
    }
    // Compared with `false` on purpose. If `counted` is missing, the request already has an error
    // for that, and the rows don't add one each.
    if (expectedOnHand === undefined) {
      if (counted === false) refuse("required_when_not_counted", "rows", index, "expectedOnHand");
    } else if (Math.abs(expectedOnHand) > MAX_STOCK_QUANTITY) {
      // The limit holds in both directions, since the books may be below zero: -3 passes,
      // -1_000_001 does not.
      refuse("expected_on_hand_out_of_range", "rows", index, "expectedOnHand");
    }
  }
}
