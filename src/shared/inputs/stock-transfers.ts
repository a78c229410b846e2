/** Stock that goes from one branch to another: sent, or asked for by the branch that needs it. */
import {
  MAX_INCOMING_VARIANTS,
  MAX_TRANSFER_LINES,
  MAX_TRANSFER_NOTE_LENGTH,
  STOCK_TRANSFER_DIRECTIONS,
  STOCK_TRANSFER_KINDS,
  STOCK_TRANSFER_STATUSES,
} from "#shared/constants/stock.ts";
import {
  changesSomething,
  expectedVersionSchema,
  id,
  optionalText,
  plainObject,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { eachOnceBy, list } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeQuantitySchema, positiveQuantitySchema } from "#shared/inputs/blocks/quantities.ts";
import { commaList, queryPage } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * Optional wherever it is used below, so a request that leaves the brand out still parses.
 */
const brandId = id("brand").optional();
const transferNoteSchema = optionalText(z.string().trim().max(MAX_TRANSFER_NOTE_LENGTH));

/**
 * Strict, so a key other than these two is refused instead of dropped.
 */
export const stockTransferLineInputSchema = strictObject({
  variantId: id("variant"),
  quantity: positiveQuantitySchema,
});
/**
 * A variant may stand on one line only: 2 and 3 of the same variant have to come as one line of 5.
 */
export const transferLinesSchema = list(stockTransferLineInputSchema)
  .min(1)
  .max(MAX_TRANSFER_LINES)
  .superRefine(eachOnceBy("variantId"));

/**
 * The rule compares two fields, so it sits on the whole object and puts its error on `toStoreId`:
 * from s1 to s1 gives `same_as_from` there.
 */
export const createStockTransferSchema = plainObject({
  brandId,
  kind: z.enum(STOCK_TRANSFER_KINDS),
  fromStoreId: id("sending branch"),
  toStoreId: id("receiving branch"),
  note: transferNoteSchema,
  lines: transferLinesSchema,
}).refine(({ fromStoreId, toStoreId }) => fromStoreId !== toStoreId, { error: "same_as_from", path: ["toStoreId"] });

/**
 * Lines may be left out, but an empty list is refused, because `transferLinesSchema` needs at
 * least one. An update therefore cannot empty a transfer.
 */
export const updateStockTransferSchema = plainObject({
  brandId,
  expectedRevision: expectedVersionSchema,
  note: transferNoteSchema.nullish(),
  /** Replaces the stored lines. */
  lines: transferLinesSchema.optional(),
}).refine(changesSomething, "nothing_to_change");

// ── Steps ────────────────────────────────────────────────────────────────────

const step = { brandId, expectedRevision: expectedVersionSchema, note: transferNoteSchema };

/**
 * For a step that says nothing about single lines. Shipping and receiving spread the same three
 * fields and add their own.
 */
export const stockTransferStepSchema = plainObject(step);

/**
 * Lines go by their own id here, not by variant as on creation. Zero is allowed, so a line can be
 * reported as not sent.
 */
export const shipStockTransferSchema = plainObject({
  ...step,
  lines: list(strictObject({ lineId: id("line"), shippedQuantity: nonNegativeQuantitySchema }))
    .min(1)
    .max(MAX_TRANSFER_LINES)
    .superRefine(eachOnceBy("lineId")),
});

/**
 * A line can be split, say 10 into 7 good, 2 damaged and 1 cancelled. Each figure may be zero or
 * left out.
 */
export const receiveStockTransferSchema = plainObject({
  ...step,
  lines: list(
    strictObject({
      lineId: id("line"),
      good: nonNegativeQuantitySchema.optional(),
      damaged: nonNegativeQuantitySchema.optional(),
      cancelled: nonNegativeQuantitySchema.optional(),
    }),
  )
    .min(1)
    .max(MAX_TRANSFER_LINES)
    .superRefine(eachOnceBy("lineId")),
});

// ── Queries ──────────────────────────────────────────────────────────────────

const MAX_SEARCH_LENGTH = 40;

/**
 * The search text is trimmed before its length is checked, so outer spaces don't count towards the
 * 40 characters.
 */
export const listStockTransfersSchema = plainObject({
  brandId,
  direction: z.enum(STOCK_TRANSFER_DIRECTIONS).optional(),
  status: commaList(list(z.enum(STOCK_TRANSFER_STATUSES)).min(1).max(STOCK_TRANSFER_STATUSES.length)).optional(),
  storeId: id("store").optional(),
  otherStoreId: id("other store").optional(),
  q: optionalText(z.string().trim().min(1).max(MAX_SEARCH_LENGTH)),
  ...queryPage(),
});

/** How much of the named variants is on its way to the branch. */
export const listIncomingStockSchema = plainObject({
  brandId,
  storeId: id("store"),
  variantIds: commaList(list(id("variant")).min(1).max(MAX_INCOMING_VARIANTS)),
});
