/*
 * Keeps option names distinct within a field and says what happens to dependent data when an
 * option is removed. Store prices and hand rates for the option are deleted with it, while users
 * lose just the matching array element.
 */
import { cascadeDelete, defineRules, removeFromArray } from "#shared/rules/model.ts";

/**
 * The name check ignores case and looks at active options: "Silk" and "silk" clash within one
 * field, but not across two fields or with an inactive option.
 */
export const ATTRIBUTE_OPTION_RULES = defineRules("attribute_options", {
  references: {
    fieldId: { target: "attribute_fields", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["fieldId", "label"],
      scope: "brand",
      caseInsensitive: true,
      where: { active: true },
      message:
        "This field already offers an option with that name. Pick the existing one rather than adding a second — duplicates split the same work across separate lines in every report.",
    },
  ],
  invariants: ["CURRENCY_MATCHES_BRAND"],
  cascades: [
    cascadeDelete(
      "attribute_option_store_prices",
      "optionId",
      "An override has nothing to apply to once its option is gone; orders hold their own resolved price.",
    ),
    cascadeDelete(
      "attribute_option_store_hand_rates",
      "optionId",
      "A branch figure for a removed option can pay for nothing; work spells hold their own figure.",
    ),
    removeFromArray(
      "users",
      "handRateExceptions.optionId",
      "The exception can no longer match any work; only the element naming the option is taken out, the karigar's other exceptions stay.",
    ),
  ],
  immutable: { fields: ["fieldId"] },
});
