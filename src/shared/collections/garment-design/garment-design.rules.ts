import { defineRules, person } from "#shared/rules/model.ts";

export const GARMENT_DESIGN_RULES = defineRules("garment_designs", {
  references: {
    storeId: { target: "stores", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    orderId: { target: "orders", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND", "SAME_STORE"] },
    orderDetailId: {
      target: "order_details",
      required: true,
      allowInactiveTarget: true,
      invariants: ["SAME_BRAND", "SAME_STORE", "SAME_ORDER"],
    },
    setId: { target: "tappe_sets", required: true, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
    createdById: person("createdByName", { required: true }),
  },
  unique: [
    // Two terminals that amend one garment offline pick the same number. The second to arrive is refused and must be
    // repeated.
    {
      fields: ["orderDetailId", "designRevision"],
      scope: "brand",
      message: "This garment already has a design with that version number.",
    },
  ],
  immutable: {
    fields: [
      "storeId",
      "orderId",
      "orderDetailId",
      "designRevision",
      "cause",
      "setId",
      "setName",
      "templateId",
      "templateVersion",
      "state",
      "tiles",
      "codes",
      "drawingKey",
    ],
  },
});
