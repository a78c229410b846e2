import { activeGroupsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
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
  return [...stored, ...added].flatMap((entry: GarmentEntry) => {
    if (!fieldIds.includes(entry.fieldId)) return entry;
    const numberValue = values[entry.fieldId];
    if (numberValue !== undefined) return { ...entry, numberValue };
    const { numberValue: _cleared, ...answer } = entry;
    return answer.textValue !== undefined || answer.selectedOptions ? answer : [];
  });
}
