/** Files that are kept at head office, and the job there that fetches product photos. */
import { ASSET_KINDS } from "#shared/constants/assets.ts";
import { MAX_ASSET_BYTE_SIZE, SHA256_HEX_LENGTH } from "#shared/constants/field-limits.ts";
import { PHOTO_FETCH_LIMITS, PHOTO_FETCH_STATUSES } from "#shared/constants/products.ts";
import { enumOf, id, plainObject, positiveCountSchema, shortTextSchema, versioned } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

export const checksumSchema = z
  .string()
  .trim()
  .toLowerCase()
  .regex(
    new RegExp(`^[0-9a-f]{${SHA256_HEX_LENGTH}}$`),
    `A checksum is a ${SHA256_HEX_LENGTH}-character SHA-256 digest.`,
  );

const MAX_CONTENT_TYPE_LENGTH = 150;

export const contentTypeSchema = z
  .string()
  .trim()
  .toLowerCase()
  .max(MAX_CONTENT_TYPE_LENGTH)
  .regex(/^[a-z0-9][a-z0-9!#$&^_.+-]*\/[a-z0-9][a-z0-9!#$&^_.+-]*$/, "Not a valid file type.");

/** The checksum detects a file that is sent twice. */
export const createAssetSchema = plainObject({
  /** Absent for a file of the platform. */
  brandId: id("brand").optional(),
  kind: enumOf(ASSET_KINDS),
  fileName: shortTextSchema,
  contentType: contentTypeSchema,
  byteSize: positiveCountSchema.max(MAX_ASSET_BYTE_SIZE),
  checksum: checksumSchema,
});

export const renameAssetSchema = plainObject({ ...versioned("file"), fileName: shortTextSchema.optional() });

export const runPhotoFetchSchema = plainObject({
  /** How many photos the run takes on. */
  limit: z.int().min(PHOTO_FETCH_LIMITS.minRunLimit).max(PHOTO_FETCH_LIMITS.maxRunLimit).optional(),
});

export const listPhotoFetchesSchema = plainObject({
  productId: id("product").optional(),
  status: z.enum(PHOTO_FETCH_STATUSES).optional(),
});
