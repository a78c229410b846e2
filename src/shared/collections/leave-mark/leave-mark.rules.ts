import { CANCELLED_BY, defineRules, person } from "#shared/rules/model.ts";

export const LEAVE_MARK_RULES = defineRules("leave_marks", {
  references: {
    storeId: { target: "stores", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    userId: person("userName", { required: true, invariants: ["SAME_BRAND"] }),
    leaveTypeId: {
      target: "leave_types",
      required: true,
      allowInactiveTarget: false,
      invariants: ["SAME_BRAND"],
      denormalize: [{ field: "leaveTypeName", fromField: "name" }],
    },
    cancelledById: CANCELLED_BY,
  },
  unique: [{ fields: ["clientLeaveMarkId"], scope: "global", message: "This leave has already been marked." }],
  immutable: {
    fields: [
      "clientLeaveMarkId",
      "storeId",
      "userId",
      "userName",
      "from",
      "to",
      "portion",
      "leaveTypeId",
      "leaveTypeName",
      "paid",
    ],
    frozenOnceSet: "cancelledAt",
    editableWhenFrozen: ["note"],
  },
});
