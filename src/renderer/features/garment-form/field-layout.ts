/*
 * Derives from a field's settings how the form shows it: its label, whether it must be answered,
 * which control it gets and how wide that is.
 */
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";

/**
 * A label of nothing but spaces becomes `undefined`, like a missing one.
 */
export const visibleLabelOf = (field: AttributeField): string | undefined => field.label?.trim() || undefined;

/**
 * Missing settings count as not required.
 */
export const isRequired = ({ minSelections = 0, textRequired, numberRequired }: AttributeField): boolean =>
  minSelections > 0 || textRequired === true || numberRequired === true;

export const isSingleChoice = (field: AttributeField): boolean => field.maxSelections === 1;

export const isDropdown = (field: AttributeField): boolean =>
  isSingleChoice(field) && field.displayControl === "DROPDOWN";

/** Picking it reveals a quantity or an amount to fill in. */
export const asksForMore = ({ pricingType }: AttributeOption): boolean =>
  pricingType === "VARIABLE" || pricingType === "PER_UNIT";

/** For two to five tiles. */
const CHOICE_WIDTHS = ["w-96", "w-120", "w-158", "w-196"];

export function fieldWidthClass(field: AttributeField, options: readonly AttributeOption[]): string {
  if (field.inputType === "NUMBER") return "w-36";
  if (field.inputType === "TEXT") return textWidthClass(field.maxLength);
  // Fewer than two options end here, so the index below cannot be negative.
  if (isDropdown(field) || options.length < 2) return dropdownRevealsMore(field, options) ? "w-72" : "w-56";
  // Two options take index 0, `w-96`, and five take index 3, `w-196`. Six run past the list and
  // get the whole row.
  return CHOICE_WIDTHS[options.length - 2] ?? "w-full";
}

function textWidthClass(maxLength: number | undefined): string {
  if (maxLength === undefined) return "w-56";
  if (maxLength <= 8) return "w-32";
  if (maxLength <= 24) return "w-44";
  return maxLength <= 60 ? "w-56" : "w-full";
}

const dropdownRevealsMore = (field: AttributeField, options: readonly AttributeOption[]): boolean =>
  field.allowFreeText === true || options.some(asksForMore);
