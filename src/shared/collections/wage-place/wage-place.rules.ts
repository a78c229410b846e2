/*
 * Lets a row be written once and afterwards only withdrawn.
 */
import { CANCELLED_BY, defineRules } from "#shared/rules/model.ts";

/**
 * `editableWhenFrozen` is empty, so nothing can change after `cancelledAt` is set; a new decision
 * takes a new row.
 */
export const WAGE_PLACE_RULES = defineRules("wage_places", {
  references: {
    userId: { target: "users", required: false, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    placementStoreId: { target: "stores", required: false, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    cancelledById: CANCELLED_BY,
  },
  immutable: {
    fields: ["kind", "userId", "from", "choice", "placementStoreId"],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: [],
  },
});
