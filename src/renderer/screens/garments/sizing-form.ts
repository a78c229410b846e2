import { activeGroupsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { entryHoldsAValue } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";

/** By the field's id. `undefined` is an empty box. */
type Measurements = Readonly<Record<string, number | undefined>>;

export type SizingGroup = ReturnType<typeof activeGroupsOf>[number];

/** The form's number fields, by group. */
export const sizingGroupsOf = (chain: AttributeChain): readonly SizingGroup[] =>
  activeGroupsOf(chain)
    .map(({ group, fields }) => ({ group, fields: fields.filter(({ inputType }) => inputType === "NUMBER") }))
    .filter(({ fields }) => fields.length > 0);

export const measurementsOf = (entries: readonly GarmentEntry[]): Measurements =>
  Object.fromEntries(entries.map(({ fieldId, numberValue }) => [fieldId, numberValue]));

/**
 * The stored entries with the measurements put in. A field that is left blank loses its number, and keeps an answer from
 * before it asked for one.
 */
export function mergedEntries(
  stored: readonly GarmentEntry[],
  fieldIds: readonly string[],
  values: Measurements,
): GarmentEntry[] {
  const added = fieldIds.filter((id) => !stored.some(({ fieldId }) => fieldId === id)).map((fieldId) => ({ fieldId }));
  return [...stored, ...added]
    .map((entry) => (fieldIds.includes(entry.fieldId) ? { ...entry, numberValue: values[entry.fieldId] } : entry))
    .filter(entryHoldsAValue);
}
