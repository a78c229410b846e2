import { defineRules } from "#shared/rules/model.ts";

export const BRAND_RULES = defineRules("brands", {
  references: {
    "logo.assetId": {
      target: "assets",
      required: false,
      invariants: ["SAME_BRAND"],
      denormalize: [
        { field: "logo.fileName", fromField: "fileName" },
        { field: "logo.contentType", fromField: "contentType" },
      ],
    },
  },
  unique: [
    {
      fields: ["name"],
      scope: "global",
      caseInsensitive: true,
      message:
        "A brand with this name already exists. Names must be distinct so the wrong business is never picked from a list.",
    },
  ],
  invariants: ["ASSET_REF_KIND_MATCHES_USE"],
  // Every stored amount and salaried month depends on these, so changing one would restate the past.
  immutable: { fields: ["currencyCode", "countryCode", "calendarSystem"] },
});
