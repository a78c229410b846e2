import { cascadeDelete, defineRules, removeFromArray, restrict } from "#shared/rules/model.ts";

/** A dependent document is deleted with its store only if no past record needs it. */
export const STORE_RULES = defineRules("stores", {
  unique: [
    {
      fields: ["brandId", "name"],
      scope: "brand",
      caseInsensitive: true,
      message:
        "This brand already has a store with that name. Names must be distinct so figures and staff are never filed against the wrong branch.",
    },
  ],
  cascades: [
    restrict(
      "orders",
      "storeId",
      "Orders make up the store's trading history, which is still reported after the store has closed.",
    ),
    restrict(
      "order_details",
      "storeId",
      "Garments are the store's work; designers' finished work is credited through them.",
    ),
    restrict("payments", "storeId", "Takings are reconciled by store and terminal, and day closings rest on them."),
    restrict("day_closings", "storeId", "A signed-off day's figures."),
    restrict(
      "designer_assignments",
      "storeId",
      "Artisans' earnings derive from these spells; past payouts must stay checkable.",
    ),
    restrict("designer_payments", "storeId", "Paid-out money keeps its evidence."),
    restrict("leave_marks", "storeId", "Part of the branch's attendance history."),
    restrict("time_punches", "storeId", "Part of the branch's attendance history."),
    restrict("holidays", "storeId", "They explain the branch's empty days."),
    restrict("wage_places", "placementStoreId", "The branch's share of a person's wage days."),
    restrict("designer_pay_corrections", "storeId", "Earnings changes at this branch stay beside its payouts."),
    restrict(
      "devices",
      "storeId",
      "The number sequence of the branch's terminals, which a replacement terminal continues, lives on these records.",
    ),
    restrict("shelves", "storeId", "Garments name the bin they waited on, including delivered ones."),
    cascadeDelete("attribute_option_store_prices", "storeId", "Configuration only; orders carry their own prices."),
    cascadeDelete("attribute_option_store_hand_rates", "storeId", "Configuration only; spells carry their own rates."),
    cascadeDelete(
      "product_variant_store_prices",
      "storeId",
      "Only configuration: every sale already carries its own price.",
    ),
    restrict("stock_movements", "storeId", "The branch's stock history; on-hand figures are computed from it."),
    removeFromArray("users", "storeIds", "Only this store's id leaves each user's list; the users remain."),
  ],
});
