/*
 * Checks the requests that record a day's close, edit its notes or amend its counted cash. Both
 * cash figures may be missing at first.
 */
import {
  businessDateSchema,
  clientIdSchema,
  id,
  optionalLongTextSchema,
  plainObject,
  reasonSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { nonNegativeMoneySchema } from "#shared/inputs/blocks/money.ts";

export const createDayClosingSchema = plainObject({
  clientDayClosingId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  businessDate: businessDateSchema,
  /** Normally absent: a close covers the whole branch. */
  deviceId: id("terminal").optional(),
  openingFloat: nonNegativeMoneySchema.optional(),
  countedCash: nonNegativeMoneySchema.optional(),
  notes: optionalLongTextSchema,
});

export const updateDayClosingNotesSchema = plainObject({ ...versioned("close"), notes: optionalLongTextSchema });

/**
 * Unlike the first close, an amendment must state the cash, where zero is valid, and a reason.
 */
export const amendDayClosingSchema = plainObject({
  ...versioned("close"),
  countedCash: nonNegativeMoneySchema,
  reason: reasonSchema,
});
