/*
 * Offers a list of questions to bind to, where the caller decides through `accepts` which ones
 * fit. The empty entry is turned into null for `onChange`, so callers never handle an empty id.
 */
import type { TappeField } from "#pattern/design/tappe-fields.ts";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

interface QuestionSelectProps {
  readonly label: string;
  /** The entry that means no question. */
  readonly placeholder: string;
  readonly fields: readonly TappeField[];
  readonly accepts: (field: TappeField) => boolean;
  readonly fieldId: string | undefined;
  readonly disabled: boolean;
  readonly onChange: (fieldId: string | null) => void;
}

/** The chosen question is always listed, also when it is retired, unfit or gone. */
export function QuestionSelect({
  label,
  placeholder,
  fields,
  accepts,
  fieldId,
  disabled,
  onChange,
}: QuestionSelectProps) {
  const t = useStrings();
  const options = fields
    .filter((field) => field.id === fieldId || (field.active && accepts(field)))
    .map((field) => ({ value: field.id, label: questionText(field, t) }));
  // A binding can outlive its question. Adding its id as a last option keeps the select from
  // looking unbound while a binding is still stored.
  if (fieldId && !fields.some(({ id }) => id === fieldId)) options.push({ value: fieldId, label: t.tdFieldGone });
  return (
    <FormSelect
      aria-label={label}
      className="min-w-0"
      value={fieldId ?? ""}
      options={options}
      placeholder={placeholder}
      disabled={disabled}
      onValueChange={(chosen) => onChange(chosen || null)}
    />
  );
}

/**
 * Adds what matters for binding to the name: nothing for a number, the count of choices for a
 * select, and otherwise the image library or a note that there is none.
 */
function questionText({ groupLabel, label, inputType, imageLibrary, choices }: TappeField, t: Strings): string {
  const name = `${groupLabel} · ${label}`;
  if (inputType === "NUMBER") return name;
  if (inputType === "SELECT") return `${name} · ${t.tdFieldChoices}: ${choices.length}`;
  return imageLibrary ? `${name} · ${imageLibrary}` : `${name} — ${t.tdFieldNoLibrary}`;
}
