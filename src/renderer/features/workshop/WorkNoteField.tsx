import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";

interface WorkNoteFieldProps {
  readonly label: string;
  readonly hint: string;
  readonly value: string;
  readonly onValueChange: (value: string) => void;
  readonly disabled: boolean;
  readonly required?: boolean;
  readonly autoFocus?: boolean;
}

/** Takes what `WorkNotes` shows. */
export const WorkNoteField = ({ label, hint, required, value, onValueChange, ...props }: WorkNoteFieldProps) => (
  <Field label={label} hint={hint} required={required}>
    <Textarea
      {...props}
      rows={2}
      maxLength={MAX_LONG_TEXT_LENGTH}
      dir={value ? "auto" : undefined}
      value={value}
      onChange={(event) => onValueChange(event.currentTarget.value)}
    />
  </Field>
);
