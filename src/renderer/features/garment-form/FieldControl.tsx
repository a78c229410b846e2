/*
 * Picks the control for one attribute field by its input type: an option picker, a number box or a
 * text box, the last with code suggestions when the field names an image library. Number and text
 * changes go up through the context's onEntry as an entry that carries the field's id. The
 * surrounding frame with label, hint and error is built once and shared by all three.
 */
import { type ComponentProps, memo } from "react";
import { sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { AttributeField } from "#shared/collections/attribute-field/attribute-field.schema.ts";
import type { AttributeGroup } from "#shared/collections/attribute-group/attribute-group.schema.ts";
import type { AttributeOption } from "#shared/collections/attribute-option/attribute-option.schema.ts";
import { numberEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { CodeInput } from "#ui/features/garment-form/CodeInput.tsx";
import type { FieldContext } from "#ui/features/garment-form/field-context.ts";
import { isRequired, visibleLabelOf } from "#ui/features/garment-form/field-layout.ts";
import { SelectField } from "#ui/features/garment-form/SelectField.tsx";
import { useFieldCodes } from "#ui/features/garment-form/useFieldCodes.ts";

interface FieldControlProps {
  readonly field: AttributeField;
  readonly group: AttributeGroup;
  /** The active ones, in order. */
  readonly options: readonly AttributeOption[];
  readonly entry: GarmentEntry;
  readonly error: string | undefined;
  /** Other fields of the row have a label. */
  readonly reserveLabel: boolean;
  readonly reserveError: boolean;
  readonly context: FieldContext;
}

/** Entries are compared by value, because every write brings the whole draft back as new objects. */
const sameProps = (a: FieldControlProps, b: FieldControlProps): boolean =>
  keysOf(a).every((name) => (name === "entry" ? sameEntry(a.entry, b.entry) : a[name] === b[name]));

/**
 * Props other than entry are compared by identity. A parent that builds a new context or options
 * array on each render makes every field draw again, even if the contents are equal.
 */
export const FieldControl = memo(function FieldControl(props: FieldControlProps) {
  const { field, group, options, entry, error, reserveLabel, reserveError, context } = props;
  const { disabled, measurementStyle, onEntry } = context;
  const label = visibleLabelOf(field);
  // A field without a visible label takes the group's label as its accessible name, so the control
  // is never left unnamed on that account.
  const accessibleName = label ?? group.label;
  const invalid = error !== undefined;
  const frame = { label, reserveLabel, reserveError, required: isRequired(field), hint: field.hint, error };

  if (field.inputType === "SELECT") {
    return (
      <FieldGroup {...frame}>
        <SelectField {...{ field, options, entry, accessibleName, invalid, context }} />
      </FieldGroup>
    );
  }

  const box = { "aria-label": accessibleName, disabled };
  // Typed text that gives no number arrives with size undefined. It is stored as textValue and
  // returns through unread, so it is not lost. The entry's own unit goes before the field's. A
  // missing minimum counts as 0, so only a field with a minimum such as -5 is signed.
  if (field.inputType === "NUMBER") {
    return (
      <Field {...frame}>
        <NumberEntryInput
          {...box}
          invalid={invalid}
          unit={entry.unit ?? field.unit}
          measurementStyle={measurementStyle}
          isSigned={(field.minValue ?? 0) < 0}
          value={entry.numberValue}
          unread={entry.textValue}
          onChange={(size, textValue) =>
            onEntry(size === undefined ? { fieldId: field.id, textValue } : numberEntry(field, size))
          }
        />
      </Field>
    );
  }

  // The shop may allow more than is stored.
  const maxLength = Math.min(field.maxLength ?? MAX_LONG_TEXT_LENGTH, MAX_LONG_TEXT_LENGTH);
  // A missing text becomes an empty one, which keeps the input controlled from its first render.
  const textBox = { ...box, value: entry.textValue ?? "", maxLength };
  // The entry is built anew from the id and the text, so nothing else from the earlier entry is
  // carried along.
  const setText = (textValue: string) => onEntry({ fieldId: field.id, textValue });
  return (
    <Field {...frame}>
      {field.imageLibrary ? (
        <LibraryCodeInput
          {...textBox}
          businessLine={group.businessLine}
          library={field.imageLibrary}
          invalid={invalid}
          onChange={setText}
        />
      ) : (
        <Input
          {...textBox}
          aria-invalid={invalid}
          autoComplete="off"
          onChange={(event) => setText(event.currentTarget.value)}
        />
      )}
    </Field>
  );
}, sameProps);

/**
 * A component of its own, because useFieldCodes is a hook and FieldControl reaches this branch
 * only for some fields. Here it runs unconditionally, and fields without a library never call it.
 */
function LibraryCodeInput({
  businessLine,
  library,
  ...box
}: Omit<ComponentProps<typeof CodeInput>, "codes"> & {
  readonly businessLine: BusinessLine;
  readonly library: string;
}) {
  return <CodeInput {...box} codes={useFieldCodes(businessLine, library)} />;
}
