/*
 * Describes the stored record of a file, apart from the bytes themselves. The facts about the
 * bytes are frozen, since the checksum and size would no longer describe them if either side
 * changed. The optional timestamps tell the later life of the file, and a missing one means that
 * the event has not happened or is not planned.
 */
import { ASSET_KINDS } from "#shared/constants/assets.ts";
import { MAX_ASSET_BYTE_SIZE, SHA256_HEX_LENGTH } from "#shared/constants/field-limits.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  idProperty,
  liveIndex,
  optionalBrandScopedProperties,
  registryEnumProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * The checksum must be lowercase hex, so a digest written in capitals fails the pattern. A size of
 * 0 is valid. `uploadedById` and `purgeEligibleAt` are not frozen here; the immutable list in the
 * asset rules names them. The index on `brandId` and `checksum` is for finding equal files within
 * a brand and does not make them unique.
 */
export const assetSchema = defineSchema({
  title: "assets",
  description: "One stored file. Its bytes are an attachment of this document, or fetched where they are shown.",
  version: 1,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...auditableProperties(),
    ...optionalBrandScopedProperties(),
    kind: frozen(registryEnumProperty(ASSET_KINDS, "Decides how the bytes travel and whether they are kept for ever.")),
    fileName: shortTextProperty("The one thing about a file that a person may correct."),
    contentType: frozen(shortTextProperty("Its media type, such as image/png.")),
    byteSize: frozen({ type: "integer", minimum: 0, maximum: MAX_ASSET_BYTE_SIZE, multipleOf: 1 }),
    checksum: frozen({
      type: "string",
      minLength: SHA256_HEX_LENGTH,
      maxLength: SHA256_HEX_LENGTH,
      pattern: "^[0-9a-f]{64}$",
      description: "SHA-256 of the bytes. Not unique: two brands may hold the same file.",
    }),
    uploadedById: idProperty(),
    purgeEligibleAt: timestampProperty(
      "When the bytes may be destroyed, from the retention at upload; absent means never.",
    ),
    purgedAt: timestampProperty("When the bytes were destroyed; the document stays as the record of the file."),
    supersededAt: timestampProperty("When the record for which the file was uploaded ceased to point at it."),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "kind",
    "fileName",
    "contentType",
    "byteSize",
    "checksum",
  ],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId", "kind"), liveIndex("brandId", "checksum")],
  attachments: { encrypted: false },
});

/**
 * Derived from the schema, so a property is declared in one place only.
 */
export type Asset = DocumentOf<typeof assetSchema>;
