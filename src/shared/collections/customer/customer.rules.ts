/*
 * Keeps one customer per phone number within a brand, and blocks the removal of a customer who
 * still has orders or payments.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * Customer numbers are unique per terminal, not per brand: terminals A and B may both issue 17,
 * but A may not issue it twice. Number and device code are both immutable, so the pair stays a
 * stable reference.
 */
export const CUSTOMER_RULES = defineRules("customers", {
  unique: [
    {
      fields: ["brandId", "phoneNormalized"],
      scope: "brand",
      message:
        "A customer with this phone number already exists. Open that record instead of creating a second one, so their order history and balance stay together.",
    },
    { fields: ["clientCustomerId"], scope: "global", message: "This customer record already exists." },
    {
      fields: ["brandId", "deviceCode", "customerNumber"],
      scope: "brand",
      message: "This customer number has already been issued.",
    },
  ],
  cascades: [
    restrict(
      "orders",
      "customerId",
      "Customer totals (order count, balance, tier) come from the orders; they must not lose orders silently, even though each order still prints correctly from its own snapshot of the name and phone.",
    ),
    restrict("payments", "customerId", "Payments are reconciled by customer."),
  ],
  immutable: { fields: ["clientCustomerId", "customerNumber", "deviceCode"] },
});
