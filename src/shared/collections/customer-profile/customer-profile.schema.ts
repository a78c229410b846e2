/*
 * Stores a customer's measurements for one business line as a growing history. A profile holds
 * measurements, a measurement holds values, and a value holds either chosen options, a text or a
 * number. Values keep both ids, used to match the present form, and snapshot texts, which stay
 * readable after the form has changed. The three nested shapes refuse undeclared properties, so a
 * new key must be added here before anything writes it.
 */
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { ATTRIBUTE_INPUT_TYPES } from "#shared/constants/catalogue.ts";
import { MAX_PROFILE_MEASUREMENTS, MAX_PROFILE_VALUES } from "#shared/constants/field-limits.ts";
import { defineSchema, type DocumentOf, fragment, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  enumProperty,
  finalIdProperty,
  idProperty,
  liveIndex,
  longTextProperty,
  positiveQuantityProperty,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * `optionId` does the matching and `label` never does, so an option renamed after saving is still
 * found, while the profile goes on showing the old text.
 */
const profileSelectedOptionProperty = () =>
  fragment({
    type: "object",
    properties: {
      optionId: idProperty("What the option is found by when the profile is applied."),
      label: shortTextProperty("[SNAPSHOT] The option's text at saving, for people only."),
      quantity: positiveQuantityProperty("Held to the option's present limits when the profile is applied."),
    },
    required: ["optionId", "label", "quantity"],
    additionalProperties: false,
  });

/**
 * None of the three answers is required, because `inputType` decides which one applies and
 * requiring any of them would refuse the other kinds. A number means nothing without its saved
 * unit: 40 stored in inches must not be read as 40 centimetres after the field's unit changes.
 */
const profileValueProperty = () =>
  fragment({
    type: "object",
    properties: {
      fieldId: idProperty("The attribute field answered; the value is usable only while that field exists."),
      groupId: idProperty("Places the value under a heading once its field has gone."),
      groupLabel: shortTextProperty("[SNAPSHOT] The group's text at saving."),
      fieldLabel: shortTextProperty("[SNAPSHOT] The field's own text at saving, if it had one."),
      inputType: enumProperty(
        ATTRIBUTE_INPUT_TYPES,
        "[SNAPSHOT] What the field collected at saving, and so which of the three answers below is used.",
      ),
      unit: shortTextProperty("[SNAPSHOT] The field's unit at saving; a number is never converted to another."),
      selectedOptions: { type: "array", items: profileSelectedOptionProperty() },
      textValue: longTextProperty(),
      numberValue: { type: "number" },
    },
    required: ["fieldId", "groupId", "groupLabel", "inputType"],
    additionalProperties: false,
  });

/**
 * The void fields are optional because a measurement in use has none of them; voiding adds them
 * and leaves the rest alone. A voided entry still takes up a place: three measurements with one
 * voided count as three towards the maximum.
 */
const profileMeasurementProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("What a void and the merge of two histories know the measurement by, never its position."),
      values: { type: "array", items: profileValueProperty(), maxItems: MAX_PROFILE_VALUES },
      recordedAt: timestampProperty(),
      recordedById: idProperty(),
      recordedByName: shortTextProperty("[SNAPSHOT] That person's name as it was then."),
      voidedAt: timestampProperty("When the measurement was withdrawn; it stays in the list."),
      voidedById: idProperty(),
      voidedByName: shortTextProperty("[SNAPSHOT] That person's name as it was then."),
      voidReason: reasonProperty(),
    },
    required: ["id", "values", "recordedAt", "recordedById", "recordedByName"],
    additionalProperties: false,
  });

/**
 * `measurements` must be present but may be empty, so a profile can exist before anything is
 * measured. Since voided entries stay in the list, its last entry is not necessarily one to apply.
 */
export const customerProfileSchema = defineSchema({
  title: "customer_profiles",
  description: "A customer's saved measurements and choices for one business line, to be applied to a new garment.",
  version: 5,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    clientCustomerProfileId: finalIdProperty("Minted on the terminal, so that a profile sent twice stays one."),
    customerId: finalIdProperty(),
    businessLine: frozen(
      registryEnumProperty(BUSINESS_LINES, "The line in whose attribute form the values mean something."),
    ),
    label: shortTextProperty("What staff call the profile; two of one customer may share it."),
    measurements: {
      type: "array",
      items: profileMeasurementProperty(),
      maxItems: MAX_PROFILE_MEASUREMENTS,
      description: "Every occasion at the tape measure, oldest first; appended to and voided, never edited.",
    },
    notes: longTextProperty(),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "clientCustomerProfileId",
    "customerId",
    "businessLine",
    "label",
    "measurements",
  ],
  indexes: [liveIndex("brandId", "customerId", "businessLine"), ["clientCustomerProfileId"]],
});

/**
 * Derived from the schema, nested measurements and values included.
 */
export type CustomerProfile = DocumentOf<typeof customerProfileSchema>;
