import type { MeasurementStyle } from "#shared/business/customers/measurements.ts";
import { activeGroupsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { numberEntry, withEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { fieldValues } from "#ui/utils/garment-description.ts";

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

/** The stored entries with the measurements of the `changed` fields put in. One that is left blank loses its number. */
export const mergedEntries = (
  stored: readonly GarmentEntry[],
  changed: readonly AttributeField[],
  values: Measurements,
): readonly GarmentEntry[] =>
  changed.reduce<readonly GarmentEntry[]>((entries, field) => {
    const value = values[field.id];
    return withEntry(entries, value === undefined ? { fieldId: field.id } : numberEntry(field, value));
  }, stored);

/** The garment's sizes in these fields, for its cutter. */
export const sizesText = (
  { appliedAttributes }: OrderDetail,
  fields: readonly AttributeField[],
  style: MeasurementStyle,
): string =>
  appliedAttributes
    .flatMap((group) =>
      group.fields.map((field) => ({ ...field, label: field.fieldLabel?.trim() || group.groupLabel })),
    )
    .filter(({ fieldId }) => fields.some(({ id }) => id === fieldId))
    .map((field) => [field.label, ...fieldValues(field, style)].join(" "))
    .join(" · ");
