/*
 * Declares what a payout refers to, how its number stays unique and that its facts are fixed once
 * recorded. A mistaken payout is cancelled rather than edited, after which only the notes can
 * change.
 */
import { CANCELLED_BY, defineRules, person } from "#shared/rules/model.ts";

/**
 * A payout number is unique within its terminal's code: terminals A and B may both issue payout 7,
 * but A may not issue it twice. The rule has no condition on cancellation, so a cancelled payout
 * keeps its number.
 */
export const DESIGNER_PAYMENT_RULES = defineRules("designer_payments", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    deviceId: {
      target: "devices",
      required: true,
      invariants: ["SAME_STORE"],
      denormalize: [{ field: "deviceCode", fromField: "deviceCode" }],
    },
    // A person who has left is still paid what they are owed.
    designerId: person("designerName", { required: true, invariants: ["SAME_BRAND"] }),
    paidById: person("paidByName", { invariants: ["SAME_BRAND"] }),
    cancelledById: CANCELLED_BY,
  },
  unique: [
    {
      fields: ["clientDesignerPaymentId"],
      scope: "global",
      message: "This payout has already been recorded.",
    },
    {
      fields: ["brandId", "deviceCode", "payoutNumber"],
      scope: "brand",
      message: "This payout number has already been issued.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND", "PAYOUT_WITHIN_EARNED_BALANCE"],
  immutable: {
    fields: [
      "clientDesignerPaymentId",
      "deviceId",
      "deviceCode",
      "payoutNumber",
      "designerId",
      "storeId",
      "amount",
      "method",
      "paidAt",
      "paidById",
      "designerName",
      "paidByName",
    ],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: ["notes"],
  },
});
