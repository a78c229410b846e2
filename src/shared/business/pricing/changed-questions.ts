import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { Finding } from "#shared/business/pricing/garment-issues.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";

/*
 * Head office can change the order form at any time, also while answers to it wait in a draft, on a garment or in a saved
 * profile.
 */

/** The form now asks for the measurement in another unit. 40 centimetres must never become 40 inches. */
export const hasOtherUnit = (
  stored: Pick<AppliedField, "numberValue" | "unit">,
  field: Pick<AttributeField, "inputType" | "unit">,
): boolean =>
  stored.numberValue !== undefined && field.inputType === "NUMBER" && (stored.unit ?? "") !== (field.unit ?? "");

/** Why a stored answer can't be given again. `undefined` if it can, though an option of it may be gone. */
export function changeOfQuestion(
  stored: Pick<AppliedField, "fieldId" | "inputType" | "numberValue" | "unit">,
  { groups, fields }: Pick<AttributeChain, "groups" | "fields">,
): "field_gone" | "field_retired" | "field_type_changed" | "unit_changed" | undefined {
  const field = fields.find(({ id }) => id === stored.fieldId);
  if (!field) return "field_gone";
  if (!field.active || !groups.some(({ id, active }) => active && id === field.groupId)) return "field_retired";
  if (field.inputType !== stored.inputType) return "field_type_changed";
  return hasOtherUnit(stored, field) ? "unit_changed" : undefined;
}

/**
 * What a draft's entry holds and its question does not take. `inputType` is absent for a question that is no longer asked.
 * Choices without a price go unsaid: nobody pays for them, and a form that is taken apart has many.
 */
export function lostAnswers(
  { selectedOptions = [], textValue, numberValue, unit }: GarmentEntry,
  inputType: AttributeField["inputType"] | undefined,
  { options }: Pick<AttributeChain, "options">,
): Finding[] {
  const picks = inputType === "SELECT" ? [] : selectedOptions;
  const texts = [
    inputType === "NUMBER" || numberValue === undefined ? "" : [numberValue, unit].join(" "),
    // A number's box shows a text that it cannot read.
    inputType === "NUMBER" || inputType === "TEXT" ? "" : (textValue ?? ""),
  ];
  return [
    ...picks.flatMap(({ optionId }): Finding[] => {
      const option = options.find(({ id }) => id === optionId);
      return option?.pricingType === "NONE" ? [] : [{ code: "no_longer_taken", optionId, expected: option?.label }];
    }),
    ...texts.filter((text) => text.trim()).map((text): Finding => ({ code: "no_longer_taken", expected: text.trim() })),
  ];
}
