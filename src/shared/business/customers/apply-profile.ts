import { liveMeasurements, type ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { hasOtherUnit } from "#shared/business/pricing/compose-garment.ts";
import type { PickedOption } from "#shared/business/pricing/compose-options.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { GarmentEntry, ProfileNotice } from "#shared/collections/order-draft/order-draft.blocks.ts";

/** The values that a profile gives a garment. */
export interface ProfileSeed {
  readonly entries: readonly GarmentEntry[];
  readonly sourceProfileId: string;
  readonly sourceProfileLabel: string;
  /** Empty when the profile has no current measurement. */
  readonly sourceProfileMeasurementId: string;
  /** The profile's note, or the empty text. */
  readonly notes: string;
  readonly profileNotices: readonly ProfileNotice[];
}

/** Applies the profile's current measurement to a garment that is being ordered. */
export function applyProfileToGarment(profile: CustomerProfile, chain: AttributeChain): ProfileSeed {
  const current = liveMeasurements(profile.measurements).at(-1);
  const { entries, notices } = applyProfile(current?.values ?? [], chain);
  return {
    entries,
    sourceProfileId: profile.id,
    sourceProfileLabel: profile.label,
    sourceProfileMeasurementId: current?.id ?? "",
    notes: profile.notes ?? "",
    profileNotices: notices,
  };
}

/**
 * The form may have changed since the values were saved. Keeps the values that still mean the same, and returns a notice
 * for every difference, so that the cashier can fix it while the customer is there. `composeGarment` prices them.
 */
export function applyProfile(
  values: readonly ProfileValue[],
  chain: AttributeChain,
): { readonly entries: readonly GarmentEntry[]; readonly notices: readonly ProfileNotice[] } {
  const notices: ProfileNotice[] = [];
  const entries = values.flatMap((value): GarmentEntry | [] => {
    const field = chain.fields.find(({ id }) => id === value.fieldId);
    const group = chain.groups.find(({ id }) => id === (field?.groupId ?? value.groupId));
    const fieldLabel = field?.label || value.fieldLabel;
    const place = { fieldId: value.fieldId, groupLabel: group?.label ?? value.groupLabel };
    const report: Report = (code, details) =>
      notices.push({ code, ...place, ...(fieldLabel && { fieldLabel }), ...details });

    if (!field) report("field_gone");
    else if (!group?.active || !field.active) report("field_retired");
    else if (field.inputType !== value.inputType) {
      report("field_type_changed", { previous: value.inputType, current: field.inputType });
    } else {
      const answer = answerOf(value, field, chain, report);
      if (answer) return { fieldId: field.id, ...answer };
    }
    return [];
  });
  return { entries, notices };
}

type Report = (code: ProfileNotice["code"], details?: Pick<ProfileNotice, "optionId" | "previous" | "current">) => void;
type Answer = Omit<GarmentEntry, "fieldId">;
type SavedOption = NonNullable<ProfileValue["selectedOptions"]>[number];

function answerOf(
  value: ProfileValue,
  field: AttributeField,
  chain: AttributeChain,
  report: Report,
): Answer | undefined {
  if (field.inputType === "TEXT") return textAnswer(value, field, report);
  if (field.inputType === "NUMBER") return numberAnswer(value, field, report);
  const selectedOptions = (value.selectedOptions ?? []).flatMap((saved) => pickOf(saved, field, chain, report) ?? []);
  return selectedOptions.length > 0 ? { selectedOptions } : undefined;
}

function textAnswer({ textValue }: ProfileValue, { maxLength }: AttributeField, report: Report): Answer | undefined {
  if (!textValue) return undefined;
  if (maxLength !== undefined && textValue.length > maxLength) {
    report("text_too_long", { previous: String(textValue.length), current: String(maxLength) });
  }
  return { textValue };
}

function numberAnswer(value: ProfileValue, field: AttributeField, report: Report): Answer | undefined {
  const { numberValue, unit: savedUnit = "" } = value;
  const { unit = "", minValue = -Infinity, maxValue = Infinity } = field;
  if (numberValue === undefined) return undefined;
  if (hasOtherUnit(value, field)) {
    report("unit_changed", { previous: savedUnit, current: unit });
    return undefined;
  }
  if (numberValue < minValue || numberValue > maxValue) {
    const bound = numberValue < minValue ? minValue : maxValue;
    report("number_out_of_range", { previous: String(numberValue), current: String(bound) });
  }
  return { numberValue };
}

function pickOf(
  { optionId, label, quantity: saved }: SavedOption,
  field: AttributeField,
  { options }: AttributeChain,
  report: Report,
): PickedOption | undefined {
  const option = options.find(({ id }) => id === optionId);
  if (!option?.active || option.fieldId !== field.id) {
    report("option_gone", { optionId, previous: label });
    return undefined;
  }
  const quantity = quantityFor(option, saved);
  if (option.label !== label) report("option_renamed", { optionId, previous: label, current: option.label });
  if (quantity !== saved) {
    report("quantity_clamped", { optionId, previous: String(saved), current: String(quantity) });
  }
  if (option.pricingType === "VARIABLE") report("needs_amount", { optionId, current: option.label });
  return { optionId, quantity };
}

const quantityFor = ({ pricingType, quantityMin = 1, quantityMax = Infinity }: AttributeOption, saved: number) =>
  pricingType === "PER_UNIT" ? Math.min(Math.max(saved, quantityMin), quantityMax) : 1;
