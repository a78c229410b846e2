/*
 * Joins number parsing and formatting to `useNumberBox`, which runs the text box. The presence of
 * `limits` chooses the parser: a quantity within those limits, or a measurement that may be a
 * fraction. The caller stores the number and any unreadable text, and gives both back as props.
 * What the hook returns is laid over the input, with its message below.
 */
import type { ComponentProps } from "react";
import {
  formatMeasurement,
  type MeasurementStyle,
  parseMeasurementEntry,
} from "#shared/business/customers/measurements.ts";
import { readNumber } from "#shared/utils/typed-number.ts";
import { useCountry } from "#ui/components/country.ts";
import { Input } from "#ui/components/Input.tsx";
import { useNumberBox } from "#ui/components/useNumberBox.tsx";
import { type NumberLimits, numberRefusalText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface NumberEntryInputProps extends Pick<
  ComponentProps<typeof Input>,
  "aria-label" | "autoFocus" | "disabled" | "id"
> {
  readonly value: number | undefined;
  /** What `onChange` reported as unreadable before the box was last closed. */
  readonly unread?: string | undefined;
  /**
   * Keep both arguments: the second one, passed back as `unread`, is what brings refused text back
   * when the box is opened again.
   */
  readonly onChange: (value: number | undefined, unread: string | undefined) => void;
  /** Shown beside the input. */
  readonly unit?: string | undefined;
  readonly measurementStyle?: MeasurementStyle | undefined;
  /** Whether the measurement may be below zero. */
  readonly isSigned?: boolean | undefined;
  /** For a number that is no measurement. */
  readonly limits?: NumberLimits | undefined;
  readonly invalid?: boolean | undefined;
}

/** A measurement: 12.5, or fractions such as 12 3/8 and 12½. With `limits`, another number that may be absent. */
export function NumberEntryInput({
  value,
  unread,
  onChange,
  unit,
  measurementStyle = "decimal",
  isSigned = false,
  limits,
  invalid = false,
  ...props
}: NumberEntryInputProps) {
  const t = useStrings();
  const country = useCountry();
  const box = useNumberBox({
    value,
    unread,
    onChange,
    // `isSigned` counts only for a measurement. With `limits`, the range comes from those alone.
    // The country goes to both parsers.
    read: (text) =>
      limits
        ? readNumber(text, { kind: "quantity", country, ...limits })
        : parseMeasurementEntry(text, country, isSigned),
    // Used for both kinds of number, so `measurementStyle` also shapes one that has `limits`.
    write: (size) => formatMeasurement(size, measurementStyle),
    // The example follows the style, so a box that shows fractions suggests "12 3/8" and not
    // "12.5".
    explain: (reason) =>
      numberRefusalText(reason, { ...limits, example: measurementStyle === "fraction" ? "12 3/8" : "12.5" }, t),
  });
  // The hook's props are spread after the caller's, so a caller cannot replace the handlers that
  // keep text and number together. Fractions get the full keyboard, as they need a space and a
  // slash.
  return (
    <div className="grid gap-tight">
      <div className="flex items-center gap-near">
        <Input
          inputMode={measurementStyle === "fraction" ? "text" : "decimal"}
          aria-invalid={invalid || box.isRefused}
          aria-describedby={box.messageId}
          className="font-title"
          {...props}
          {...box.inputProps}
        />
        {unit && (
          <span aria-hidden className="shrink-0 text-xs text-muted-foreground">
            {unit}
          </span>
        )}
      </div>
      {box.message}
    </div>
  );
}
