/*
 * Ties a store's own option price to one option and one store of the same brand, with one override
 * for each such pair. The rules are plain data handed to `defineRules`; no check runs here.
 */
import { defineRules } from "#shared/rules/model.ts";

export const ATTRIBUTE_OPTION_STORE_PRICE_RULES = defineRules("attribute_option_store_prices", {
  references: {
    optionId: { target: "attribute_options", required: true, invariants: ["SAME_BRAND"] },
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["optionId", "storeId"],
      scope: "brand",
      message:
        "This store already overrides the price for that option. Edit the existing override rather than adding a second.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND"],
  immutable: { fields: ["optionId"] },
});
