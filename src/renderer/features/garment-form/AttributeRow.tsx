import { activeGroupsOf, activeOptionsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { GarmentIssue } from "#shared/business/pricing/garment-issues.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeGroup } from "#shared/collections/attribute-group/attribute-group.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import type { AppliedAttribute } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { FieldContext } from "#ui/features/garment-form/field-context.ts";
import { fieldWidthClass, isRequired, visibleLabelOf } from "#ui/features/garment-form/field-layout.ts";
import { FieldControl } from "#ui/features/garment-form/FieldControl.tsx";
import { FieldAnchor, GroupRow, type RowState } from "#ui/features/garment-form/GroupRow.tsx";
import { fieldErrorText } from "#ui/features/garment-form/issues.ts";
import { summariseFields } from "#ui/features/garment-form/summarise-fields.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface Row {
  readonly group: AttributeGroup;
  readonly fields: readonly { readonly field: AttributeField; readonly options: readonly AttributeOption[] }[];
}

/** What is active of the chain, in order. A group without active fields has no row. */
export const attributeRowsOf = (chain: AttributeChain): readonly Row[] =>
  activeGroupsOf(chain)
    .filter(({ fields }) => fields.length > 0)
    .map(({ group, fields }) => ({
      group,
      fields: fields.map((field) => ({ field, options: activeOptionsOf(chain, field) })),
    }));

interface AttributeRowProps extends Row, RowState {
  readonly entries: readonly GarmentEntry[];
  readonly applied: AppliedAttribute | undefined;
  readonly showsAmount: boolean;
  readonly showsMissing: boolean;
  readonly issues: readonly GarmentIssue[];
  readonly blockingIssues: readonly GarmentIssue[];
  readonly context: FieldContext;
}

export function AttributeRow(props: AttributeRowProps) {
  const {
    group,
    fields,
    entries,
    applied,
    showsAmount,
    showsMissing,
    issues,
    blockingIssues,
    context,
    open,
    onToggle,
  } = props;
  const t = useStrings();
  const entryOf = ({ id }: AttributeField) => entries.find(({ fieldId }) => fieldId === id) ?? { fieldId: id };
  const errorOf = ({ id }: AttributeField) =>
    issues
      // The box itself says how to write a number.
      .filter(({ fieldId, code }) => fieldId === id && code !== "number_unreadable")
      .map((issue) => fieldErrorText(issue, t, context.measurementStyle))
      .join(" · ") || undefined;

  const hasLabels = fields.some(({ field }) => visibleLabelOf(field));
  // A chosen tile cannot be pressed off.
  const optional = fields.filter(({ field }) => !isRequired(field) && entryOf(field).selectedOptions?.length);
  function clear() {
    for (const { field } of optional) context.onEntry({ fieldId: field.id });
  }

  return (
    <GroupRow
      title={group.label}
      required={fields.some(({ field }) => !visibleLabelOf(field) && isRequired(field))}
      summary={summariseFields(applied?.fields ?? [], context.measurementStyle)}
      amount={showsAmount && applied?.subtotal ? <MoneyText money={applied.subtotal} /> : undefined}
      blocking={blockingIssues.filter(({ fieldId }) => fields.some(({ field }) => field.id === fieldId)).length}
      open={open}
      onToggle={onToggle}
      onClear={optional.length > 0 && !context.disabled ? clear : undefined}
    >
      {fields.map(({ field, options }) => (
        <FieldAnchor key={field.id} fieldId={field.id} width={fieldWidthClass(field, options)}>
          <FieldControl
            {...{ field, group, options, context }}
            entry={entryOf(field)}
            error={errorOf(field)}
            reserveLabel={hasLabels}
            reserveError={showsMissing && isRequired(field)}
          />
        </FieldAnchor>
      ))}
    </GroupRow>
  );
}
