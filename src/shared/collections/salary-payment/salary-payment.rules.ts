/*
 * Links a payment to the person paid and the one who recorded it, and keeps who, how much, how and
 * when from being changed afterwards.
 */
import { CANCELLED_BY, defineRules, person } from "#shared/rules/model.ts";

export const SALARY_PAYMENT_RULES = defineRules("salary_payments", {
  references: {
    designerId: person("designerName", { required: true, invariants: ["SAME_BRAND"] }),
    paidById: person("paidByName"),
    cancelledById: CANCELLED_BY,
  },
  invariants: ["CURRENCY_MATCHES_BRAND"],
  immutable: {
    fields: ["designerId", "designerName", "amount", "method", "paidAt"],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: ["notes"],
  },
});
