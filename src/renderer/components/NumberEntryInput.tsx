import { type ChangeEvent, type ComponentProps, useState } from "react";
import {
  formatMeasurement,
  type MeasurementStyle,
  parseMeasurementEntry,
} from "#shared/business/customers/measurements.ts";
import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";
import { caretBefore, useCaret } from "#ui/components/caret.ts";
import { Input } from "#ui/components/Input.tsx";

interface NumberEntryInputProps extends Omit<ComponentProps<typeof Input>, "value" | "onChange" | "suggestions"> {
  readonly value: number | undefined;
  readonly onChange: (value: number | undefined) => void;
  /** Shown beside the input. */
  readonly unit?: string | undefined;
  readonly measurementStyle?: MeasurementStyle | undefined;
  readonly invalid?: boolean | undefined;
}

/** A measurement: 12.5, or fractions such as 12 3/8 and 12½. A key that cannot lead to a valid number is ignored. */
export function NumberEntryInput({
  value,
  onChange,
  unit,
  measurementStyle = "decimal",
  invalid = false,
  onBlur,
  ...props
}: NumberEntryInputProps) {
  const placeCaret = useCaret();
  const [draft, setDraft] = useState<string | null>(null);
  const shown = draft ?? (value === undefined ? "" : formatMeasurement(value, measurementStyle));

  function change(event: ChangeEvent<HTMLInputElement>) {
    const box = event.currentTarget;
    let typed = foldDecimalToAscii(box.value);
    let entry = parseMeasurementEntry(typed);
    if (entry.kind === "refused") {
      // Pasted numbers often have surrounding spaces.
      typed = typed.trim();
      entry = parseMeasurementEntry(typed);
    }
    if (entry.kind === "refused") {
      placeCaret(box, caretBefore(box, shown));
      return;
    }
    placeCaret(box, box.selectionStart ?? typed.length);
    setDraft(typed);
    // The unfinished "12 3/" counts as 12.
    const whole = /^([0-9]+)\s/.exec(typed)?.[1];
    onChange(entry.kind === "value" ? entry.value : whole === undefined ? undefined : Number(whole));
  }

  return (
    <div className="flex items-center gap-near">
      <Input
        dir="ltr"
        inputMode={measurementStyle === "fraction" ? "text" : "decimal"}
        autoComplete="off"
        aria-invalid={invalid}
        className="font-title"
        value={shown}
        onChange={change}
        onBlur={(event) => {
          setDraft(null);
          onBlur?.(event);
        }}
        {...props}
      />
      {unit && (
        <span aria-hidden className="shrink-0 text-xs text-muted-foreground">
          {unit}
        </span>
      )}
    </div>
  );
}
