/** Pay of salaried staff. The person's id is in the URL. */
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { SALARY_ADJUSTMENT_TYPES } from "#shared/constants/staff-pay.ts";
import {
  businessDateSchema,
  enumOf,
  id,
  optionalLongTextSchema,
  plainObject,
  reasonSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import { z } from "#shared/inputs/zod.ts";

/** Wide enough for years of the Persian and of the Gregorian calendar. */
export const calendarYearSchema = z.int().min(1300).max(2200);
export const calendarMonthSchema = z.int().min(1).max(12);

export const createSalaryAdjustmentSchema = plainObject({
  brandId: id("brand").optional(),
  type: enumOf(SALARY_ADJUSTMENT_TYPES),
  /** A deduction is positive too: the type says which way it goes. */
  amount: positiveMoneySchema,
  year: calendarYearSchema,
  month: calendarMonthSchema,
  reason: reasonSchema,
  notes: optionalLongTextSchema,
});

export const updateSalaryAdjustmentSchema = plainObject({ ...versioned("adjustment"), notes: optionalLongTextSchema });

export const cancelSalaryAdjustmentSchema = plainObject({ ...versioned("adjustment"), reason: reasonSchema });

export const createSalaryPaymentSchema = plainObject({
  brandId: id("brand").optional(),
  amount: positiveMoneySchema,
  method: enumOf(PAYMENT_METHODS),
  /** Defaults to today. Head office refuses a future date. */
  paidOn: businessDateSchema.optional(),
  notes: optionalLongTextSchema,
});

export const updateSalaryPaymentSchema = plainObject({ ...versioned("payment"), notes: optionalLongTextSchema });

export const cancelSalaryPaymentSchema = plainObject({ ...versioned("payment"), reason: reasonSchema });
