import { defineRules, restrict } from "#shared/rules/model.ts";

export const LEAVE_TYPE_RULES = defineRules("leave_types", {
  unique: [
    {
      fields: ["brandId", "name"],
      scope: "brand",
      caseInsensitive: true,
      message: "This brand already has a leave type with this name.",
    },
  ],
  cascades: [
    restrict("leave_marks", "leaveTypeId", "Marks stay under their type; an unwanted type is deactivated instead."),
  ],
});
