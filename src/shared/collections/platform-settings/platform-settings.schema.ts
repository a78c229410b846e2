/*
 * Defines the stored shape of the platform operator's details and derives the `PlatformSettings`
 * type from the same object, so a field changed in the schema changes the type with it.
 */
import { PLATFORM_SETTINGS_ID } from "#shared/constants/platform.ts";
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import {
  assetRefProperty,
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  enumProperty,
  longTextProperty,
  shortTextProperty,
  urlProperty,
} from "#shared/schema/properties.ts";

/**
 * `id` is declared after the shared groups, so it replaces any `id` that they bring. Its enum
 * holds a single value and it is also the primary key, which together leave room for only one
 * document. Beyond the base fields only `name` is required, so readers must allow for a missing
 * watermark, footer or address.
 */
export const platformSettingsSchema = defineSchema({
  title: "platform_settings",
  description: "The platform operator's own details, printed on the documents and reports of every brand.",
  version: 0,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...auditableProperties(),
    id: enumProperty([PLATFORM_SETTINGS_ID], "The fixed identity of the one document there is."),
    name: shortTextProperty(),
    address: longTextProperty("Printed as it stands, as one line."),
    phone: shortTextProperty(),
    instagramHandle: shortTextProperty("With its leading at sign."),
    watermark: assetRefProperty("For printed documents of all brands."),
    reportFooterText: longTextProperty("Printed at the foot of every report, above the brand's own footer."),
    orderTrackingBaseUrl: urlProperty(
      "The base address of the public order-tracking page; absent means that receipts carry no tracking code.",
    ),
  },
  required: [...BASE_ENTITY_REQUIRED, "name"],
});

export type PlatformSettings = DocumentOf<typeof platformSettingsSchema>;
