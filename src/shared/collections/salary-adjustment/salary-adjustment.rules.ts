/*
 * Fixes what an adjustment says about its person, month and amount; once `cancelledAt` is set,
 * `notes` is the one field listed as still editable.
 */
import { CANCELLED_BY, defineRules, person } from "#shared/rules/model.ts";

export const SALARY_ADJUSTMENT_RULES = defineRules("salary_adjustments", {
  references: {
    designerId: person("designerName", { required: true, invariants: ["SAME_BRAND"] }),
    cancelledById: CANCELLED_BY,
  },
  invariants: ["CURRENCY_MATCHES_BRAND"],
  immutable: {
    fields: ["designerId", "designerName", "type", "amount", "year", "month", "calendarSystem", "reason"],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: ["notes"],
  },
});
