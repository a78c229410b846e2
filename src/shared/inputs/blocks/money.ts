/*
 * Checks sums of money that come in as input, and the settings for cash rounding. `moneySchema`
 * bounds an amount on both sides and matches it to its currency; the narrower schemas add one rule
 * each through `refine`, so the base rules still apply to them.
 */
import { CASH_ROUNDING_MODES, MAX_CASH_ROUNDING_MINOR, MIN_CASH_ROUNDING_MINOR } from "#shared/constants/countries.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import type { PaymentMethod, PaymentType } from "#shared/constants/payments.ts";
import { enumOf, plainObject, strictObject } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";
import { isValidAmount } from "#shared/utils/money.ts";

const TOO_LARGE = "This amount is too large.";

export const currencyCodeSchema = enumOf(SUPPORTED_CURRENCIES);

/** Also accepts negative amounts. Operations use one of the narrower schemas below. */
export const moneySchema = plainObject({
  amount: z.number().min(-MAX_MONEY_AMOUNT, TOO_LARGE).max(MAX_MONEY_AMOUNT, TOO_LARGE),
  currencyCode: currencyCodeSchema,
}).refine(isValidAmount, "This currency does not use fractional amounts.");

export const positiveMoneySchema = moneySchema.refine(({ amount }) => amount > 0, "Amount must be more than zero.");
/**
 * Zero passes here but fails `positiveMoneySchema`.
 */
export const nonNegativeMoneySchema = moneySchema.refine(({ amount }) => amount >= 0, "Amount cannot be negative.");

/**
 * Both ends of the range are allowed. The message is built from the same constants as the check,
 * so the two change together.
 */
export const cashRoundingMoneySchema = moneySchema.refine(
  ({ amount }) => amount >= MIN_CASH_ROUNDING_MINOR && amount <= MAX_CASH_ROUNDING_MINOR,
  `Cash rounding is ${MIN_CASH_ROUNDING_MINOR} to ${MAX_CASH_ROUNDING_MINOR} minor units.`,
);

/** Only cash that comes in is rounded. */
export const cashRoundingAllowedOn = (payment: {
  readonly method: PaymentMethod;
  readonly type: PaymentType;
}): boolean => payment.method === "cash" && payment.type === "payment";

export const cashRoundingModeSchema = z.enum(CASH_ROUNDING_MODES);
/**
 * Strict, so an unknown key is refused instead of being dropped.
 */
export const updateBrandCashRoundingSchema = strictObject({ cashRounding: cashRoundingModeSchema });
