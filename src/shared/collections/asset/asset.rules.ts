/*
 * Declares, as data for the shared rule model, which documents keep an asset from being deleted
 * and which of its fields stay as they were at upload.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * All the cascades restrict, so no deletion spreads from an asset to what shows it. `fileName` is
 * left out of both immutable lists because it may be corrected.
 */
export const ASSET_RULES = defineRules("assets", {
  references: {
    uploadedById: { target: "users", required: false, allowInactiveTarget: true },
  },
  cascades: [
    restrict("brands", "logo.assetId", "Customer documents print it."),
    restrict("platform_settings", "watermark.assetId", "It marks every brand's printed documents."),
    restrict(
      "order_details",
      "deliverables.assetId",
      "A deliverable is paid work; garments are never destroyed, so the asset document stays, and storage comes back only when the retention rule purges the stored bytes, with the reference left in place.",
    ),
    restrict("products", "imageAssetIds", "Remove the photo from the product's gallery first."),
    restrict("products", "options.values.imageAssetId", "Clear the photo from the option value first."),
  ],
  immutable: {
    fields: ["kind", "contentType", "byteSize", "checksum", "uploadedById", "purgeEligibleAt"],
    serverAssigned: ["purgedAt", "supersededAt"],
  },
});
