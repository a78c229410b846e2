import { currentProfileValues, type ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { garmentIsUntouched } from "#shared/business/pricing/default-entries.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { AppliedAttribute, AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { entryHoldsAValue } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";

/** Returns what a profile keeps of a composed garment: its answers, without any prices. */
export const toProfileValues = (applied: readonly AppliedAttribute[]): readonly ProfileValue[] =>
  applied.flatMap((group) => group.fields.flatMap((field) => profileValueOf(group, field) ?? []));

/** Whether an amount was agreed for this job, which a profile would not keep. */
export const losesVariableAmounts = (applied: readonly AppliedAttribute[]): boolean =>
  applied
    .flatMap(({ fields }) => fields)
    .some(({ selectedOptions = [] }) => selectedOptions.some(({ pricingType }) => pricingType === "VARIABLE"));

/** Returns the labels of the rows in which the profile would overwrite something that was entered. */
export function rowsReplacedBy(
  { measurements }: Pick<CustomerProfile, "measurements">,
  entries: readonly GarmentEntry[],
  chain: AttributeChain,
): readonly string[] {
  const answered = new Set(currentProfileValues(measurements).map(({ fieldId }) => fieldId));
  return rowsHoldingValues(
    entries.filter(({ fieldId }) => answered.has(fieldId)),
    chain,
  );
}

/** Returns the labels of the rows with values, or none while the garment has only defaults. */
export function rowsHoldingValues(entries: readonly GarmentEntry[], chain: AttributeChain): readonly string[] {
  if (garmentIsUntouched(entries, chain)) return [];
  const labels = entries.filter(entryHoldsAValue).flatMap(({ fieldId }) => {
    const field = chain.fields.find(({ id }) => id === fieldId);
    return chain.groups.find(({ id }) => id === field?.groupId)?.label ?? [];
  });
  return [...new Set(labels)];
}

function profileValueOf({ groupId, groupLabel }: AppliedAttribute, field: AppliedField): ProfileValue | undefined {
  const { fieldId, fieldLabel, inputType, unit, selectedOptions = [], textValue, numberValue } = field;
  if (selectedOptions.length === 0 && textValue === undefined && numberValue === undefined) return undefined;
  return {
    fieldId,
    groupId,
    groupLabel,
    ...(fieldLabel && { fieldLabel }),
    inputType,
    ...(unit && { unit }),
    ...(selectedOptions.length > 0 && {
      selectedOptions: selectedOptions.map(({ optionId, label, quantity }) => ({ optionId, label, quantity })),
    }),
    ...(textValue !== undefined && { textValue }),
    ...(numberValue !== undefined && { numberValue }),
  };
}
