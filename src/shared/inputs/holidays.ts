/**
 * Public holidays, and a brand's own closed days. Head office compares the dates. An edit has the row's id in its URL.
 */
import { HOLIDAY_CHANGES } from "#shared/constants/attendance.ts";
import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import {
  businessDateSchema,
  enumOf,
  expectedVersionSchema,
  id,
  plainObject,
  shortTextSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

const days = { from: businessDateSchema, to: businessDateSchema, name: shortTextSchema };
const editedDays = { from: days.from.optional(), to: days.to.optional(), name: days.name.optional() };

export const createCountryHolidaySchema = plainObject({
  countryCode: enumOf(SUPPORTED_COUNTRIES),
  ...days,
  /** Set by the sighting of the moon, and confirmed later. */
  lunar: z.boolean(),
});

export const updateCountryHolidaySchema = plainObject({
  ...editedDays,
  lunar: z.boolean().optional(),
  confirmed: z.boolean().optional(),
  expectedVersion: expectedVersionSchema,
});

export const createClosedDaySchema = plainObject({
  brandId: id("brand").optional(),
  /** Absent: every branch. */
  storeId: id("branch").optional(),
  ...days,
});

export const updateClosedDaySchema = plainObject({ ...editedDays, expectedVersion: expectedVersionSchema });

/** A brand's change to one of its country's holidays. */
export const changeCountryHolidaySchema = plainObject({
  brandId: id("brand").optional(),
  countryHolidayId: id("holiday"),
  change: z.enum(HOLIDAY_CHANGES),
  ...editedDays,
});

export const removeHolidaySchema = plainObject(versioned("holiday"));
