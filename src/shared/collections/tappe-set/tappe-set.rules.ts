/*
 * States, as data for `defineRules`, what a pattern set may point at, which sets may not exist
 * side by side and what is fixed.
 */
import { defineRules } from "#shared/rules/model.ts";

/**
 * Both unique rules count active sets only, so retiring a set frees its name and its place as the
 * default. A line may have many active sets but one active default.
 */
export const TAPPE_SET_RULES = defineRules("tappe_sets", {
  references: {
    "groupBindings.fieldId": { target: "attribute_fields", required: false, invariants: ["SAME_BRAND"] },
    "groupBindings.tileId": { target: "tappe_tiles", required: false, invariants: ["SAME_BRAND"] },
    "paramBindings.fieldId": { target: "attribute_fields", required: false, invariants: ["SAME_BRAND"] },
    "codeAliases.tileId": { target: "tappe_tiles", required: false, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["brandId", "businessLine", "name"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message: "There is already a set with that name on this line. Use the existing one, or rename one of them.",
    },
    {
      fields: ["brandId", "businessLine"],
      scope: "brand",
      where: { active: true, isDefault: true },
      message: "This line already has a default set. Make that one not the default first.",
    },
  ],
  immutable: { fields: ["businessLine"] },
});
