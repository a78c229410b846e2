import { activeGroupsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { sortByOrdinal } from "#shared/utils/ordinals.ts";

/** The entries that a new garment starts with. */
export function defaultGarmentEntries(chain: AttributeChain): GarmentEntry[] {
  const defaults = sortByOrdinal(chain.options.filter((option) => option.active && option.onByDefault));
  return activeGroupsOf(chain)
    .flatMap(({ fields }) => fields)
    .filter((field) => field.inputType === "SELECT")
    .map((field) => ({
      fieldId: field.id,
      selectedOptions: defaults
        .filter((option) => option.fieldId === field.id)
        .slice(0, field.maxSelections)
        .map((option) => ({ optionId: option.id, quantity: option.quantityMin ?? 1 })),
    }))
    .filter((entry) => entry.selectedOptions.length > 0);
}

/** True while nothing was entered that a saved profile would overwrite. Unticking a default does not count. */
export function garmentIsUntouched(entries: readonly GarmentEntry[], chain: AttributeChain): boolean {
  const defaults = new Map(defaultGarmentEntries(chain).map((entry) => [entry.fieldId, entry.selectedOptions]));
  return entries.every(
    ({ fieldId, textValue, numberValue, selectedOptions = [] }) =>
      !textValue?.trim() &&
      numberValue === undefined &&
      selectedOptions.every(
        ({ optionId, quantity, amount, unread }) =>
          amount === undefined &&
          unread === undefined &&
          defaults.get(fieldId)?.some((preset) => preset.optionId === optionId && preset.quantity === quantity),
      ),
  );
}
