import { defineRules } from "#shared/rules/model.ts";

export const HOLIDAY_RULES = defineRules("holidays", {
  references: {
    // Not `SAME_BRAND`: a national holiday belongs to no brand.
    countryHolidayId: { target: "holidays", required: false, allowInactiveTarget: true },
    storeId: { target: "stores", required: false, allowInactiveTarget: true, invariants: ["SAME_BRAND"] },
  },
  immutable: { fields: ["kind", "countryCode", "countryHolidayId", "change", "storeId"] },
});
