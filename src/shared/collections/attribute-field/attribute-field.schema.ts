/*
 * Defines the stored shape of an order form input, with one flat set of properties for all input
 * types. `inputType` tells which of them matter: the descriptions name SELECT, TEXT or NUMBER
 * where a property belongs to one type. The label, hint and limits are optional, and leaving one
 * out has a meaning of its own, such as no upper bound on selections.
 */
import { ATTRIBUTE_DISPLAY_CONTROLS, ATTRIBUTE_INPUT_TYPES } from "#shared/constants/catalogue.ts";
import { defineSchema, type DocumentOf } from "#shared/schema/fragment.ts";
import { imageLibraryProperty } from "#shared/schema/image-library.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  enumProperty,
  finalIdProperty,
  liveIndex,
  measurementProperty,
  positiveCountProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
} from "#shared/schema/properties.ts";

/**
 * Each property is checked alone. The schema does not tie a property to its input type, nor a
 * minimum to its maximum, so code that writes an input has to keep those in step. Whether an
 * answer is compulsory is told in a different place for each type: `minSelections` above 0,
 * `textRequired` or `numberRequired`. The index on `groupId` and `ordinal` suits reading one row's
 * inputs in form order.
 */
export const attributeFieldSchema = defineSchema({
  title: "attribute_fields",
  description: "One input inside a row of the order form.",
  version: 3,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...auditableProperties(),
    groupId: finalIdProperty("The row in which the input sits."),
    label: shortTextProperty("Printed before the value; absent where the row's label already names the input."),
    hint: shortTextProperty("Shown beside the input and never printed."),
    inputType: enumProperty(ATTRIBUTE_INPUT_TYPES),
    ordinal: countProperty("Position in the row, lower first; ties break on `id`."),
    active: { type: "boolean", default: true, description: "Whether the input is offered on new orders." },
    minSelections: countProperty("SELECT: the fewest options to choose; above 0 the input is required."),
    maxSelections: positiveCountProperty("SELECT: the most options to choose; absent means any number."),
    displayControl: enumProperty(
      ATTRIBUTE_DISPLAY_CONTROLS,
      "SELECT: how the input is drawn, which says nothing about how many options may be chosen.",
    ),
    allowFreeText: {
      type: "boolean",
      description: "SELECT: whether a value that the list lacks may be typed; it becomes a new option.",
    },
    maxLength: positiveCountProperty("TEXT: the longest value that the brand permits."),
    textRequired: { type: "boolean" },
    minValue: measurementProperty("NUMBER: the lowest value permitted."),
    maxValue: measurementProperty("NUMBER: the highest value permitted."),
    numberRequired: { type: "boolean" },
    unit: shortTextProperty("NUMBER: shown beside the value; nothing converts."),
    imageLibrary: imageLibraryProperty("The library in which this input's values name images."),
    karigarWork: { type: "boolean", description: "Whether the input is artisan work, priced by the hand rate card." },
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "brandId", "groupId", "inputType", "ordinal", "active"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId"), liveIndex("groupId", "ordinal")],
});

/**
 * Follows the schema, so a change to the properties above also reaches the code that uses this
 * type.
 */
export type AttributeField = DocumentOf<typeof attributeFieldSchema>;
