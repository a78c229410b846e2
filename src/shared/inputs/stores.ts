/*
 * Parses the requests that open and change a branch. Both use the same address schema, so an
 * update that touches the address has to send all its required parts.
 */
import { PROFILE_PROMPT_MODES } from "#shared/constants/catalogue.ts";
import { PAPER_SIZES } from "#shared/constants/papers.ts";
import {
  countryCodeSchema,
  id,
  lineSchema,
  optionalPhoneSchema,
  optionalShortTextSchema,
  phoneSchema,
  plainObject,
  shortTextSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { designerTicketPaperMapSchema } from "#shared/inputs/brand-settings.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * Blank optional parts drop out: a province of one space is missing from the result. The country
 * code is tidied, so ` ir ` becomes `IR`.
 */
export const postalAddressSchema = plainObject({
  street: shortTextSchema,
  city: shortTextSchema,
  province: optionalShortTextSchema,
  countryCode: countryCodeSchema,
  postalCode: optionalShortTextSchema,
});

/**
 * Takes no overrides of the brand's settings: a paper size sent along is dropped without an error.
 */
export const createStoreSchema = plainObject({
  brandId: id("brand").optional(),
  name: shortTextSchema,
  address: postalAddressSchema,
  phone: phoneSchema,
  /** Head office checks which time zones the country allows. */
  timeZone: shortTextSchema.optional(),
});

/** The last three override the brand's settings. `null` removes an override. */
export const updateStoreSchema = plainObject({
  ...versioned("store"),
  name: shortTextSchema.optional(),
  address: postalAddressSchema.optional(),
  phone: optionalPhoneSchema,
  timeZone: shortTextSchema.optional(),
  profilePrompt: z.partialRecord(lineSchema, z.enum(PROFILE_PROMPT_MODES)).nullish(),
  customerReceiptPaper: z.enum(PAPER_SIZES).nullish(),
  designerTicketPaper: designerTicketPaperMapSchema.nullish(),
});
