/*
 * Declares that a branch's rate belongs to one option and one branch of the same brand.
 */
import { defineRules } from "#shared/rules/model.ts";

/**
 * One option may have a figure at each of two branches, but not two figures at one.
 */
export const ATTRIBUTE_OPTION_STORE_HAND_RATE_RULES = defineRules("attribute_option_store_hand_rates", {
  references: {
    optionId: { target: "attribute_options", required: true, invariants: ["SAME_BRAND"] },
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["optionId", "storeId"],
      scope: "brand",
      message: "This branch already has a karigar figure for that option. Edit it rather than adding a second.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND"],
  immutable: { fields: ["optionId"] },
});
