/** The inputs within a row of the order form. A field never moves to another row. */
import { ATTRIBUTE_DISPLAY_CONTROLS, ATTRIBUTE_INPUT_TYPES } from "#shared/constants/catalogue.ts";
import {
  countSchema,
  id,
  optionalShortTextSchema,
  plainObject,
  positiveCountSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { orderedIds } from "#shared/inputs/id-lists.ts";
import { imageLibrary } from "#shared/inputs/image-libraries.ts";
import { z } from "#shared/inputs/zod.ts";

/** A setting that does not apply to the field's input type is still accepted. */
const settings = {
  label: optionalShortTextSchema,
  hint: optionalShortTextSchema,
  ordinal: countSchema,
  minSelections: countSchema.optional(),
  maxSelections: positiveCountSchema.optional(),
  displayControl: z.enum(ATTRIBUTE_DISPLAY_CONTROLS).optional(),
  allowFreeText: z.boolean().optional(),
  karigarWork: z.boolean().optional(),
  maxLength: positiveCountSchema.optional(),
  textRequired: z.boolean().optional(),
  minValue: z.number().optional(),
  maxValue: z.number().optional(),
  numberRequired: z.boolean().optional(),
  unit: optionalShortTextSchema,
  imageLibrary: imageLibrary("A library name may hold only lower-case letters, digits and dashes.").optional(),
};

export const createAttributeFieldSchema = plainObject({
  brandId: id("brand").optional(),
  groupId: id("group"),
  inputType: z.enum(ATTRIBUTE_INPUT_TYPES),
  ...settings,
}).superRefine(checkFieldRanges);

/** Bounds are compared only within the edit, not with the stored ones. */
export const updateAttributeFieldSchema = plainObject({
  ...versioned("field"),
  inputType: z.enum(ATTRIBUTE_INPUT_TYPES).optional(),
  ...settings,
  // Overriding these keys does not change their position from `settings`.
  label: settings.label.nullish(),
  hint: settings.hint.nullish(),
  ordinal: settings.ordinal.optional(),
  minSelections: settings.minSelections.nullish(),
  maxSelections: settings.maxSelections.nullish(),
  displayControl: settings.displayControl.nullish(),
  maxLength: settings.maxLength.nullish(),
  minValue: settings.minValue.nullish(),
  maxValue: settings.maxValue.nullish(),
  unit: settings.unit.nullish(),
  imageLibrary: settings.imageLibrary.nullish(),
  active: z.boolean().optional(),
}).superRefine(checkFieldRanges);

export const reorderAttributeFieldsSchema = plainObject({
  brandId: id("brand").optional(),
  groupId: id("group"),
  ids: orderedIds("field"),
});

type Bound = "minSelections" | "maxSelections" | "minValue" | "maxValue";

function checkFieldRanges(field: { readonly [Name in Bound]?: number | null }, context: z.core.$RefinementCtx): void {
  checkRange(context, field.minSelections, field.maxSelections, {
    path: ["maxSelections"],
    message: "The most that may be selected cannot be fewer than the least.",
  });
  checkRange(context, field.minValue, field.maxValue, {
    path: ["maxValue"],
    message: "The highest allowed value cannot be below the lowest.",
  });
}

/** A bound that is absent or null is ignored. */
export function checkRange(
  context: z.core.$RefinementCtx,
  least: number | null | undefined,
  most: number | null | undefined,
  refusal: { readonly path: string[]; readonly message: string },
): void {
  if ((least ?? -Infinity) > (most ?? Infinity)) context.addIssue({ code: "custom", ...refusal, input: most });
}
