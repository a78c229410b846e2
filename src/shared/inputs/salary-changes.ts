/**
 * Changes to a person's monthly salary, which are only ever appended to the account. The person's id is in the URL. The
 * version is the account's, so that two concurrent changes conflict.
 */
import { expectedVersionSchema, plainObject, reasonSchema, shortTextSchema } from "#shared/inputs/blocks.ts";
import { positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import { calendarMonthSchema, calendarYearSchema } from "#shared/inputs/salaries.ts";

export const payChangeYearSchema = calendarYearSchema;
export const payChangeMonthSchema = calendarMonthSchema;

export const createSalaryChangeSchema = plainObject({
  expectedVersion: expectedVersionSchema,
  salaryAmount: positiveMoneySchema,
  /** The first month with the new figure, in the brand's calendar. */
  year: payChangeYearSchema,
  month: payChangeMonthSchema,
  /** The person reads it on their statement. */
  reason: reasonSchema,
});

/** Only before the change takes effect. */
export const cancelSalaryChangeSchema = plainObject({
  changeId: shortTextSchema,
  expectedVersion: expectedVersionSchema,
  reason: reasonSchema,
});
