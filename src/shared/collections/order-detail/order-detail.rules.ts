import { defineRules, person, restrict } from "#shared/rules/model.ts";

export const ORDER_DETAIL_RULES = defineRules("order_details", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    orderId: { target: "orders", required: true, invariants: ["SAME_BRAND"] },
    designerId: {
      target: "users",
      required: false,
      invariants: ["SAME_BRAND"],
      denormalize: [
        { field: "designerName", fromField: "name" },
        { field: "designerRole", fromField: "role" },
      ],
    },
    shelfId: { target: "shelves", required: false, invariants: ["SAME_STORE"] },
    "deliverables.assetId": { target: "assets", required: false, invariants: ["SAME_BRAND"] },
    amendedById: person("amendedByName"),
  },
  unique: [
    {
      fields: ["orderId", "detailNumber"],
      scope: "brand",
      message: "This order already has a garment with that number.",
    },
    { fields: ["clientOrderDetailId"], scope: "global", message: "This garment already exists." },
  ],
  invariants: [
    "CURRENCY_MATCHES_BRAND",
    "ASSET_REF_KIND_MATCHES_USE",
    "GOODS_LINE_PRICED_ONCE",
    "GOODS_LINE_SALE_MATCHES_TRACKING",
    "CLOTH_LINE_WELL_FORMED",
    "CLOTH_SALE_MATCHES_TRACKING",
    "TRIAL_ENTRY_SHAPE",
  ],
  cascades: [
    restrict(
      "designer_assignments",
      "orderDetailId",
      "Spells on the garment feed earnings; payouts must stay checkable.",
    ),
  ],
  // Price and choices are editable only while the garment is pending, and measurements for longer; the order writers
  // enforce both. Freezing either here would refuse measurements taken after work has begun.
  immutable: {
    fields: ["clientOrderDetailId", "orderId", "storeId", "detailNumber", "goodsLine", "taxRatePercent", "taxPricing"],
  },
});
