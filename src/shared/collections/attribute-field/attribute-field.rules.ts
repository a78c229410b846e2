import { cascadeDelete, defineRules, restrict } from "#shared/rules/model.ts";

/** Positions may repeat: terminals reorder offline, one row at a time. Readers break ties by `id`. */
export const ATTRIBUTE_FIELD_RULES = defineRules("attribute_fields", {
  references: {
    groupId: { target: "attribute_groups", required: true, invariants: ["SAME_BRAND"] },
  },
  cascades: [
    cascadeDelete("attribute_options", "fieldId", "Options only make sense as choices of their input."),
    cascadeDelete(
      "design_layers",
      "fieldId",
      "A dynamic layer shows the image named by its input's code; with the input gone the layer has no source, and previews are never part of an order.",
    ),
    restrict(
      "tappe_sets",
      "groupBindings.fieldId",
      "The set's link group takes its tile from this input; without the input that lane stays blank.",
    ),
    restrict(
      "tappe_sets",
      "paramBindings.fieldId",
      "The set reads a size from this input; without the input it quietly keeps its default size.",
    ),
  ],
  immutable: { fields: ["groupId"] },
});
