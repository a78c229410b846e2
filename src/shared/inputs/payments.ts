/*
 * Checks the input for recording, editing and cancelling a payment. Creation first validates the
 * fields one by one and then passes the parsed payment to a check that weighs the rounding against
 * method, type, currency and amount. Edits and cancellations name the payment by its id and
 * expected version.
 */
import { cashRoundingIncrementForCurrency } from "#shared/constants/countries.ts";
import { PAYMENT_METHODS, PAYMENT_TYPES } from "#shared/constants/payments.ts";
import {
  clientIdSchema,
  dateStringSchema,
  enumOf,
  id,
  optionalLongTextSchema,
  optionalShortTextSchema,
  optionalText,
  plainObject,
  reasonSchema,
  strictObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { cashRoundingAllowedOn, cashRoundingMoneySchema, positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import {
  businessBuyerSchema,
  fbrTierSchema,
  strnOrTrnSchema,
  taxRegistrationSchema,
} from "#shared/inputs/blocks/tax.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Replaces `strn` in the registration and in the buyer, so that both also take a TRN. `safeExtend`
 * keeps the refinements of the extended schema: a buyer with a blank number is still refused for
 * having neither NTN nor STRN.
 */
const salesTaxNumber = { strn: optionalText(strnOrTrnSchema) };

export const createPaymentSchema = plainObject({
  clientPaymentId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  /** The terminal that issued the receipt's number. */
  deviceId: id("terminal"),
  orderId: id("order"),
  customerId: id("customer"),
  type: enumOf(PAYMENT_TYPES),
  method: enumOf(PAYMENT_METHODS),
  /** What changed hands, after any rounding. */
  amount: positiveMoneySchema,
  paidAt: dateStringSchema.optional(),
  reference: optionalShortTextSchema,
  /** The receipt that is refunded. The rules of the stored payments require it on every refund. */
  refundsPaymentId: id("payment").optional(),
  notes: optionalLongTextSchema,
  fbrStanding: strictObject({
    tier: fbrTierSchema,
    registration: taxRegistrationSchema.safeExtend(salesTaxNumber),
    buyer: businessBuyerSchema.safeExtend(salesTaxNumber).optional(),
  }).optional(),
  /** Charged on top of the amount. */
  posFee: positiveMoneySchema.optional(),
  /** The amount waived by rounding down. */
  cashRounding: cashRoundingMoneySchema.optional(),
}).superRefine(checkCashRounding);

/**
 * The rounding rules do not show in this type; only parsing enforces them.
 */
export type CreatePaymentDto = z.output<typeof createPaymentSchema>;

/** Neither text can be removed, only replaced. */
export const updatePaymentSchema = plainObject({
  ...versioned("payment"),
  reference: optionalShortTextSchema,
  notes: optionalLongTextSchema,
});

export const cancelPaymentSchema = plainObject({ ...versioned("payment"), reason: reasonSchema });

/**
 * Example in dollars: 1878 is due, 1875 changes hands as `amount` and 3 is waived as
 * `cashRounding`. A function declaration is hoisted, so the schema above can already refer to it.
 */
function checkCashRounding(payment: CreatePaymentDto, context: z.core.$RefinementCtx): void {
  const { amount, cashRounding } = payment;
  if (cashRounding === undefined) return;
  // Records an issue and lets the check go on, so that one parse can report several faults.
  const refuse = (field: "amount" | "cashRounding", message: string) =>
    context.addIssue({ code: "custom", path: [field], message, input: payment[field] });

  if (!cashRoundingAllowedOn(payment)) {
    refuse("cashRounding", "Only a cash payment can be rounded; a card, a transfer and a refund are never rounded.");
    // Steps and currencies mean nothing for a payment that cannot be rounded, so further issues
    // would only mislead.
    return;
  }
  if (cashRounding.currencyCode !== amount.currencyCode) {
    refuse("cashRounding", "Cash rounding is in the same currency as the payment.");
  }
  // Taken from the amount's currency, even if the rounding was just refused for having another
  // one.
  const step = cashRoundingIncrementForCurrency(amount.currencyCode);
  // Waiving a whole step or more would mean that the amount was not rounded to the nearest step
  // below: with a step of 5, 4 passes and 5 does not.
  if (cashRounding.amount >= step) {
    refuse("cashRounding", `Cash rounding is under one step of ${step} minor units.`);
  }
  // 1877 leaves 2 over a step of 5 and is refused; 1875 leaves nothing.
  if (amount.amount % step !== 0) {
    refuse(
      "amount",
      `A rounded cash payment takes a whole multiple of ${step} ${step === 5 ? "cents" : "minor units"}.`,
    );
  }
}
