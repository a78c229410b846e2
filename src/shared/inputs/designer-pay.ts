/*
 * Checks the requests that pay a designer, correct the pay for one step, or cancel either. A
 * payout must be above zero. A correction of type "kept" must be exactly zero and name the
 * hand-over that fixed the fault, while the other types need an amount above zero.
 */
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { PAY_CORRECTION_TYPES } from "#shared/constants/staff-pay.ts";
import {
  clientIdSchema,
  dateStringSchema,
  enumOf,
  id,
  optionalLongTextSchema,
  plainObject,
  reasonSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { nonNegativeMoneySchema, positiveMoneySchema } from "#shared/inputs/blocks/money.ts";

// ── Payouts ──────────────────────────────────────────────────────────────────

export const createDesignerPaymentSchema = plainObject({
  clientDesignerPaymentId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  /** The terminal that issues the payout's number. */
  deviceId: id("device"),
  designerId: id("designer"),
  amount: positiveMoneySchema,
  method: enumOf(PAYMENT_METHODS),
  paidAt: dateStringSchema.optional(),
  notes: optionalLongTextSchema,
});

/**
 * Notes are the only content an edit takes; the amount, method and date of a payout have no field
 * here.
 */
export const updateDesignerPaymentSchema = plainObject({ ...versioned("payout"), notes: optionalLongTextSchema });

/**
 * A cancellation identifies the payout by id and expected version, and cannot go without a reason.
 */
export const cancelDesignerPaymentSchema = plainObject({ ...versioned("payout"), reason: reasonSchema });

// ── Corrections of one finished step ─────────────────────────────────────────

export const createDesignerPayCorrectionSchema = plainObject({
  clientDesignerPayCorrectionId: clientIdSchema,
  brandId: id("brand"),
  storeId: id("store"),
  deviceId: id("device"),
  designerAssignmentId: id("step"),
  type: enumOf(PAY_CORRECTION_TYPES),
  amount: nonNegativeMoneySchema,
  reason: reasonSchema,
  notes: optionalLongTextSchema,
  /** The spell in which somebody else fixed the step's fault. */
  redoAssignmentId: id("redo").optional(),
})
  .refine(({ type, amount }) => (type === "kept" ? amount.amount === 0 : amount.amount > 0), {
    error: "Pay kept is recorded at zero; a bonus or deduction needs an amount above zero.",
    path: ["amount"],
  })
  .refine(({ type, redoAssignmentId }) => type !== "kept" || redoAssignmentId !== undefined, {
    error: "Pay kept answers a fault fixed by somebody else, so it names that hand-over.",
    path: ["redoAssignmentId"],
  });

/**
 * Carries neither type nor amount, so the rules that link them are not applied again when a
 * correction is cancelled.
 */
export const cancelDesignerPayCorrectionSchema = plainObject({ ...versioned("correction"), reason: reasonSchema });
