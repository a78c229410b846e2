import { defineRules } from "#shared/rules/model.ts";

/**
 * Labels need not be unique: otherwise a profile that the cashier saw saved could be refused at sync and vanish days
 * later.
 */
export const CUSTOMER_PROFILE_RULES = defineRules("customer_profiles", {
  references: {
    customerId: { target: "customers", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [{ fields: ["clientCustomerProfileId"], scope: "global", message: "This profile already exists." }],
  invariants: ["BUSINESS_LINE_ENABLED_ON_BRAND"],
  immutable: { fields: ["clientCustomerProfileId", "customerId", "businessLine"] },
});
