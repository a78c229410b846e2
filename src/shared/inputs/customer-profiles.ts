/*
 * Checks the requests that create a customer's profile, edit it or void one of its measurements.
 * Creating and editing share one capped list of values, so an answer obeys the same rules in both.
 * Edits and voids also carry the profile's id and the version the sender expects.
 */
import { ATTRIBUTE_INPUT_TYPES } from "#shared/constants/catalogue.ts";
import { MAX_PROFILE_VALUES } from "#shared/constants/field-limits.ts";
import {
  clientIdSchema,
  id,
  lineSchema,
  longTextSchema,
  optionalLongTextSchema,
  optionalShortTextSchema,
  optionQuantitySchema,
  plainObject,
  reasonSchema,
  shortTextSchema,
  strictObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";

export const profileSelectedOptionSchema = strictObject({
  optionId: id("attribute option"),
  label: shortTextSchema,
  quantity: optionQuantitySchema,
});

/**
 * Nothing here ties the input type to the kind of answer: a "TEXT" value with no text passes. An
 * undeclared key is refused, not dropped.
 */
export const profileValueSchema = strictObject({
  fieldId: id("attribute field"),
  groupId: id("attribute group"),
  groupLabel: shortTextSchema,
  fieldLabel: optionalShortTextSchema,
  inputType: z.enum(ATTRIBUTE_INPUT_TYPES),
  unit: optionalShortTextSchema,
  selectedOptions: list(profileSelectedOptionSchema).optional(),
  /** A blank text is a valid answer, and is stored as the empty string. */
  textValue: longTextSchema.optional(),
  numberValue: z.number().optional(),
});

/**
 * There is a maximum but no minimum, so an empty list passes.
 */
const profileValuesSchema = list(profileValueSchema).max(MAX_PROFILE_VALUES);

export const createCustomerProfileSchema = plainObject({
  clientCustomerProfileId: clientIdSchema,
  brandId: id("brand"),
  customerId: id("customer"),
  businessLine: lineSchema,
  label: shortTextSchema,
  values: profileValuesSchema,
  notes: optionalLongTextSchema,
});

/** Values that differ from the current ones become a new measurement. */
export const updateCustomerProfileSchema = plainObject({
  ...versioned("customer profile"),
  label: optionalShortTextSchema,
  values: profileValuesSchema.optional(),
  notes: optionalLongTextSchema.nullish(),
});

/**
 * Both the measurement and a reason must be given; a blank reason is refused.
 */
export const voidProfileMeasurementSchema = plainObject({
  ...versioned("customer profile"),
  measurementId: clientIdSchema,
  voidReason: reasonSchema,
});
