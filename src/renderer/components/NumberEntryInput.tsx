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
  /** A word beside the box. */
  readonly unit?: string | undefined;
  readonly measurementStyle?: MeasurementStyle | undefined;
  readonly invalid?: boolean | undefined;
}

/** A measurement: 12.5, or as tailors write inches 12 3/8 and 12½. A key that can lead nowhere does nothing. */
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
      // Copied figures bring blanks along.
      typed = typed.trim();
      entry = parseMeasurementEntry(typed);
    }
    if (entry.kind === "refused") {
      placeCaret(box, caretBefore(box, shown));
      return;
    }
    placeCaret(box, box.selectionStart ?? typed.length);
    setDraft(typed);
    // An unfinished 12 3/ is already a 12.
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
