/** What the platform's operator prints on the documents of every brand. */
import {
  assetRefSchema,
  expectedVersionSchema,
  httpsUrlSchema,
  instagramHandleSchema,
  optionalLongTextSchema,
  optionalPhoneSchema,
  optionalShortTextSchema,
  optionalText,
  plainObject,
  shortTextSchema,
} from "#shared/inputs/blocks.ts";

export const optionalHttpsUrlSchema = optionalText(httpsUrlSchema);

const fields = {
  address: optionalLongTextSchema,
  phone: optionalPhoneSchema,
  instagramHandle: instagramHandleSchema,
  watermark: assetRefSchema.optional(),
  reportFooterText: optionalLongTextSchema,
  /** The base of the links with which customers track their orders. If absent, receipts have no link. */
  orderTrackingBaseUrl: optionalHttpsUrlSchema,
};

export const createPlatformSettingsSchema = plainObject({ name: shortTextSchema, ...fields });

export const updatePlatformSettingsSchema = plainObject({
  expectedVersion: expectedVersionSchema,
  name: optionalShortTextSchema,
  address: fields.address.nullish(),
  phone: fields.phone.nullish(),
  instagramHandle: fields.instagramHandle.nullish(),
  watermark: fields.watermark.nullish(),
  reportFooterText: fields.reportFooterText.nullish(),
  orderTrackingBaseUrl: fields.orderTrackingBaseUrl.nullish(),
});
