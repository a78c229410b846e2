import { defineRules, restrict } from "#shared/rules/model.ts";

export const SHELF_RULES = defineRules("shelves", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["storeId", "label"],
      scope: "store",
      caseInsensitive: true,
      where: { active: true },
      message:
        "This store already has an active bin with that label. Two bins reading the same is how a customer ends up waiting while someone searches the wrong one.",
    },
    // Keyed by position, not label: labels depend on the layout when a bin was made, so one position could have two.
    {
      fields: ["storeId", "rowIndex", "columnIndex"],
      scope: "store",
      where: { active: true },
      message: "This store already has an active bin at that grid position.",
    },
  ],
  cascades: [
    restrict(
      "order_details",
      "shelfId",
      "Garments waiting on a bin would be lost track of; as `shelfId` is cleared at collection, only an empty bin can go.",
    ),
  ],
  immutable: { fields: ["label"] },
});
