/*
 * Declares the one link that the platform settings hold to another collection, the optional
 * watermark asset, and pairs two watermark fields with the asset fields they are filled from.
 */
import { defineRules } from "#shared/rules/model.ts";

export const PLATFORM_SETTINGS_RULES = defineRules("platform_settings", {
  references: {
    "watermark.assetId": {
      target: "assets",
      required: false,
      invariants: ["SAME_BRAND"],
      denormalize: [
        { field: "watermark.fileName", fromField: "fileName" },
        { field: "watermark.contentType", fromField: "contentType" },
      ],
    },
  },
  invariants: ["ASSET_REF_KIND_MATCHES_USE"],
});
