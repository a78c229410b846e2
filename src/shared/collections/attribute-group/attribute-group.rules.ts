/*
 * Declares which rows may share a name and what is deleted together with a row.
 */
import { cascadeDelete, defineRules } from "#shared/rules/model.ts";

/**
 * "Collar" and "collar" clash within one business line, but an inactive row does not block the
 * name. Deletion reaches further than the inputs, whose own rules cascade to options and layers.
 */
export const ATTRIBUTE_GROUP_RULES = defineRules("attribute_groups", {
  unique: [
    {
      fields: ["brandId", "businessLine", "label"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message:
        "This business line already has a row with that name. Two rows reading the same leaves both the counter and the artisan guessing which is which.",
    },
  ],
  invariants: ["BUSINESS_LINE_ENABLED_ON_BRAND"],
  cascades: [cascadeDelete("attribute_fields", "groupId", "Fields are parts of their row and go with it.")],
  immutable: { fields: ["businessLine"] },
});
