import { defineRules } from "#shared/rules/model.ts";

export const DESIGN_LAYER_RULES = defineRules("design_layers", {
  references: {
    // A dynamic layer always has a field, which its input schema checks. A static layer has none.
    fieldId: { target: "attribute_fields", required: false, invariants: ["SAME_BRAND"] },
  },
  // One input may feed two layers of a line, and positions may repeat.
  unique: [],
  immutable: { fields: ["businessLine", "kind"] },
});
