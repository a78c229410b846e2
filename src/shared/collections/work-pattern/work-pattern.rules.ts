/*
 * Fixes a working week once it is written.
 */
import { CANCELLED_BY, defineRules } from "#shared/rules/model.ts";

/**
 * A changed week is a new row with its own `from`, so earlier days keep their pattern.
 */
export const WORK_PATTERN_RULES = defineRules("work_patterns", {
  references: {
    userId: { target: "users", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    cancelledById: CANCELLED_BY,
  },
  immutable: {
    fields: ["userId", "from", "week", "tracksAttendance"],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: [],
  },
});
