/*
 * Declares, as data, how an order relates to other records: what it must point at, which values
 * may not repeat, what happens to its dependants when it is removed, and which fields stay as
 * first written. Nothing is checked here; the declaration is handed to `defineRules`.
 */
import { cascadeDelete, defineRules, person, restrict } from "#shared/rules/model.ts";

/**
 * An order number is unique only together with its device code and brand, so two terminals may
 * both issue number 7. The client id and the tracking token must be unique across all brands. The
 * copied customer name and phone are also immutable, so they keep what was taken at the order.
 * Most immutable fields are marked frozen or final in the order schema too, so a change to one
 * list belongs in the other.
 */
export const ORDER_RULES = defineRules("orders", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
    deviceId: {
      target: "devices",
      required: true,
      invariants: ["SAME_STORE"],
      denormalize: [{ field: "deviceCode", fromField: "deviceCode" }],
    },
    customerId: {
      target: "customers",
      required: true,
      invariants: ["SAME_BRAND"],
      denormalize: [
        { field: "customerName", fromField: "name" },
        { field: "customerPhone", fromField: "phone" },
      ],
    },
    // Required, unlike elsewhere: the customer's receipt prints who took the order.
    createdById: person("createdByName", { required: true }),
    amendedById: person("amendedByName"),
  },
  unique: [
    {
      fields: ["brandId", "deviceCode", "orderNumber"],
      scope: "brand",
      message:
        "This order number already exists. It usually means a terminal was replaced while still holding orders that had not synced.",
    },
    { fields: ["clientOrderId"], scope: "global", message: "This order already exists." },
    { fields: ["trackingToken"], scope: "global", message: "This tracking token already exists." },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND", "BUSINESS_LINE_ENABLED_ON_BRAND"],
  cascades: [
    cascadeDelete(
      "order_details",
      "orderId",
      "Garments live only inside their order; once work or money is attached, the garments' own `RESTRICT` rules block the removal first.",
    ),
    restrict("payments", "orderId", "Received money stays recorded against its order."),
    restrict("designer_assignments", "orderId", "Spells feed earnings and name the order in reports."),
  ],
  immutable: {
    fields: [
      "clientOrderId",
      "storeId",
      "deviceId",
      "deviceCode",
      "orderNumber",
      "trackingToken",
      "customerId",
      "businessLine",
      "createdById",
      "customerName",
      "customerPhone",
      "createdByName",
    ],
  },
});
