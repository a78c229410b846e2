/*
 * Checks the schemas of order form rows, fields, options and design layers through one table of
 * cases. Each case runs an input through a schema with outcomeOf and compares the result with
 * either the parsed value or a list of faults written as "path: message or code". The constants
 * above the table are small valid inputs that cases spread first and then extend or override, so a
 * change to one of them reaches many cases.
 */
import { expect, test } from "vitest";
import { createAttributeFieldSchema, updateAttributeFieldSchema } from "#shared/inputs/attribute-fields.ts";
import {
  copyAttributeGroupsSchema,
  reorderAttributeGroupsSchema,
  updateAttributeGroupSchema,
} from "#shared/inputs/attribute-groups.ts";
import {
  createAttributeOptionSchema,
  INLINE_OPTION_PRICE_REFUSAL,
  updateAttributeOptionSchema,
} from "#shared/inputs/attribute-options.ts";
import {
  createDesignLayerSchema,
  reorderDesignLayersSchema,
  updateDesignLayerSchema,
} from "#shared/inputs/design-layers.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

const money = (amount: number) => ({ amount, currencyCode: "PKR" });
const price = { normal: money(500) };
/**
 * What versioned() demands of every edit. Update cases spread it into the input and, when the edit
 * is accepted, into the expected value too.
 */
const target = { id: "x1", expectedVersion: 2 };
/**
 * Just enough for a field to be created. It is a NUMBER field, yet cases add selection bounds and
 * an image library to it, since settings are not matched against the input type.
 */
const field = { groupId: "g1", inputType: "NUMBER", ordinal: 0 };
/**
 * Holds the keys that updateAttributeFieldSchema lets an edit clear. They must come back as null:
 * settle() drops a key only when its value is undefined. A key that becomes clearable in the
 * schema has to be added here to be covered.
 */
const emptied = {
  label: null,
  hint: null,
  minSelections: null,
  maxSelections: null,
  displayControl: null,
  maxLength: null,
  minValue: null,
  maxValue: null,
  unit: null,
  imageLibrary: null,
};
/**
 * NONE makes this valid without a price, so adding a price alone is refused. Cases that need a
 * priced or variable option override pricingType after the spread.
 */
const option = { fieldId: "f1", label: "Lace", ordinal: 0, pricingType: "NONE" };
const line = { businessLine: "mens" };
const layer = { ...line, layerOrder: 0 };
/**
 * The ids g0 to g1000 are all different, so the case that uses them meets only the limit on length
 * and not the rule against repeats.
 */
const many = Array.from({ length: 1001 }, (_, index) => `g${index}`);
/**
 * The path is pricingType even when a hand piece rate caused the refusal, because the schema's
 * refine names one fixed path for both causes.
 */
const INLINE = `pricingType: ${INLINE_OPTION_PRICE_REFUSAL}`;

// Faults are listed in the order the schema raises them: those of single fields first, then the
// rules of the whole object in the order they are chained. With minSelections 3 and maxSelections
// 2, 3 > 2 is refused; with maxSelections null the upper bound counts as Infinity, so 3 passes. A
// cashier's PER_UNIT option without a price breaks two rules and gets both faults, as neither
// stops the other. A rate of money(0) is still a rate, so an inline option may not carry it.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "a row without a say in the summary",
    updateAttributeGroupSchema,
    { ...target, businessLine: "retail", showInOrdersListSummary: null },
    ["showInOrdersListSummary: invalid_type"],
  ],
  [
    "no rows in order",
    reorderAttributeGroupsSchema,
    { ...line, ids: [] },
    ["ids: A reorder needs at least one record."],
  ],
  [
    "too many rows in order",
    reorderAttributeGroupsSchema,
    { ...line, ids: many },
    ["ids: Too many records to reorder in one request."],
  ],
  [
    "a row twice in order, a blank one between",
    reorderAttributeGroupsSchema,
    { ...line, ids: ["g1", "", "g1"] },
    ["ids.1: A valid group is required.", "ids: The same record appears twice in this order."],
  ],
  ["every row of another brand", copyAttributeGroupsSchema, { sourceBrandId: "b1" }, { sourceBrandId: "b1" }],
  [
    "no row of one's own brand",
    copyAttributeGroupsSchema,
    { sourceBrandId: "b1", brandId: "b1", groupIds: [] },
    [
      "groupIds: Tick at least one row to copy.",
      "sourceBrandId: Pick a different brand to copy from — a brand already has its own rows.",
    ],
  ],

  [
    "a field of one value",
    createAttributeFieldSchema,
    { ...field, hint: " ", minValue: -2.5, maxValue: -2.5, imageLibrary: " lace-2 " },
    { ...field, minValue: -2.5, maxValue: -2.5, imageLibrary: "lace-2" },
  ],
  [
    "a field with its bounds reversed",
    createAttributeFieldSchema,
    { ...field, minSelections: 3, maxSelections: 2, minValue: -2.5, maxValue: -3, imageLibrary: "Lace" },
    [
      "imageLibrary: A library name may hold only lower-case letters, digits and dashes.",
      "maxSelections: The most that may be selected cannot be fewer than the least.",
      "maxValue: The highest allowed value cannot be below the lowest.",
    ],
  ],
  ["a field that loses what it can", updateAttributeFieldSchema, { ...target, ...emptied }, { ...target, ...emptied }],
  [
    "a field that must choose three of any number",
    updateAttributeFieldSchema,
    { ...target, label: "", minSelections: 3, maxSelections: null },
    { ...target, minSelections: 3, maxSelections: null },
  ],
  [
    "faults in the order of the fields",
    updateAttributeFieldSchema,
    { ...target, inputType: "DATE", label: 1, ordinal: null, karigarWork: null, unit: 1, active: 1 },
    [
      "inputType: invalid_value",
      "label: invalid_type",
      "ordinal: invalid_type",
      "karigarWork: invalid_type",
      "unit: invalid_type",
      "active: invalid_type",
    ],
  ],

  [
    "an option with a price",
    createAttributeOptionSchema,
    { ...option, pricingType: "FLAT", price },
    { ...option, pricingType: "FLAT", price },
  ],
  [
    "an option priced on the order",
    createAttributeOptionSchema,
    { ...option, pricingType: "VARIABLE", createdInline: true },
    { ...option, pricingType: "VARIABLE", createdInline: true },
  ],
  [
    "an option without its price, its quantities reversed",
    createAttributeOptionSchema,
    { ...option, pricingType: "FLAT", quantityMin: 2, quantityMax: 1 },
    ["quantityMax: The largest quantity cannot be below the smallest.", "price: A FLAT option needs a price."],
  ],
  [
    "a variable option with a price",
    createAttributeOptionSchema,
    { ...option, pricingType: "VARIABLE", price },
    ["price: A variable-priced option must not carry a stored price — the amount is entered on the order."],
  ],
  [
    "a free option with a price",
    createAttributeOptionSchema,
    { ...option, price },
    ["price: An option that adds nothing must not carry a price."],
  ],
  [
    "a cashier's option with a price to come",
    createAttributeOptionSchema,
    { ...option, createdInline: true, pricingType: "PER_UNIT" },
    ["price: A PER_UNIT option needs a price.", INLINE],
  ],
  [
    "a cashier's option with a rate of nothing",
    createAttributeOptionSchema,
    { ...option, createdInline: true, handPieceRate: money(0) },
    [INLINE],
  ],
  [
    "an option in half a decimal place",
    createAttributeOptionSchema,
    { ...option, quantityPrecision: 1.5 },
    ["quantityPrecision: invalid_type"],
  ],
  [
    "an option's new price and no rate",
    updateAttributeOptionSchema,
    { ...target, price, createdInline: true, handPieceRate: null },
    { ...target, price, createdInline: true, handPieceRate: null },
  ],
  [
    "an option's price taken away",
    updateAttributeOptionSchema,
    { ...target, price: null, quantityMin: 0 },
    ["price: invalid_type", "quantityMin: too_small"],
  ],

  [
    "a fixed image",
    createDesignLayerSchema,
    { ...layer, kind: "static", imageLibrary: "lace", imageCode: " L 1 " },
    { ...layer, kind: "static", imageLibrary: "lace", imageCode: "L 1" },
  ],
  [
    "a library without a code",
    createDesignLayerSchema,
    { ...layer, kind: "static", imageLibrary: "lace" },
    [
      "imageCode: A library needs a code to point at.",
      "imageCode: A fixed layer has to name the image it always shows.",
    ],
  ],
  [
    "a path for an image",
    createDesignLayerSchema,
    { ...layer, kind: "static", imageLibrary: "../lace", imageCode: "1.png" },
    [
      "imageLibrary: Use lower-case letters, digits and hyphens only — this is a name, not a path.",
      "imageCode: A code cannot contain a slash, a backslash or a dot.",
    ],
  ],
  [
    "a code for a layer that the form feeds",
    createDesignLayerSchema,
    { ...layer, kind: "dynamic", imageCode: "L1" },
    [
      "imageLibrary: A layer fed by the order form takes its image from the input’s own library. Remove the fixed image, or make this a static layer.",
      "imageLibrary: A code needs a library to look in.",
      "fieldId: A layer fed by the order form has to say which input feeds it.",
    ],
  ],
  [
    "a field for a fixed image",
    createDesignLayerSchema,
    { ...layer, kind: "static", fieldId: "f1", imageLibrary: "lace", imageCode: "L1" },
    [
      "fieldId: A fixed layer is the same on every garment, so it names no input. Remove the field, or make this a dynamic layer.",
    ],
  ],
  ["a layer's new image", updateDesignLayerSchema, { ...target, imageCode: "L2" }, { ...target, imageCode: "L2" }],
  [
    "a layer's new image from two sources",
    updateDesignLayerSchema,
    { ...target, fieldId: "f1", imageCode: "L2" },
    ["fieldId: A layer takes its image from an input or from a fixed code, never both. Send one of them."],
  ],
  [
    "a layer twice in order",
    reorderDesignLayersSchema,
    { ...line, ids: ["l1", "l1"] },
    ["ids: The same layer appears twice in this order."],
  ],
])("%s", (_, schema, input, outcome) => {
  // Strict equality matters here: a blank hint must leave no key at all, and a looser comparison
  // would also accept a key holding undefined. For faults it fixes the number and the order as
  // well as the text.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
