/*
 * A row of toggle buttons of which one is pressed, built on `ToggleGroup`. The caller holds the
 * choice: `value` goes in as a list of one, and a press comes back through `onChange`, which the
 * caller answers with a new `value`.
 */
import { useId } from "react";
import { cn } from "#ui/components/cn.ts";
import { SHOWS_SCAN_BOX } from "#ui/components/scans.ts";
import { ToggleGroup, ToggleGroupItem } from "#ui/components/ToggleGroup.tsx";

interface SegmentedOption<Value extends string> {
  readonly value: Value;
  readonly label: string;
  /** The option's colour while it is chosen. */
  readonly tone?: keyof typeof TONES | undefined;
  /** Whether choosing it brings the page's scan box back. */
  readonly showsScanBox?: boolean;
}

interface SegmentedProps<Value extends string> {
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  /**
   * The values have to differ, as they are also the React keys.
   */
  readonly options: readonly SegmentedOption<Value>[];
  readonly disabled?: boolean | undefined;
  /** The accessible name; not shown. */
  readonly label: string;
}

/**
 * The keys are the tones that an option may name; one without a tone gets `primary`.
 */
const TONES = {
  primary: "aria-pressed:bg-card aria-pressed:text-foreground",
  warning: "aria-pressed:bg-warning-fill aria-pressed:text-warning-fill-foreground",
};

/** Chooses exactly one of a few options. */
export function Segmented<Value extends string>({
  value,
  onChange,
  options,
  disabled = false,
  label,
}: SegmentedProps<Value>) {
  // Keeps the name's reference unique when several of these are on one page.
  const labelId = useId();
  return (
    <>
      <span id={labelId} className="sr-only">
        {label}
      </span>
      <ToggleGroup
        aria-labelledby={labelId}
        data-segmented=""
        spacing={1}
        multiple={false}
        disabled={disabled}
        value={[value]}
        // Clicking the chosen option reports an empty choice, which is ignored.
        onValueChange={([chosen]) => {
          // With "a" chosen, pressing "b" reports `["b"]` and calls `onChange("b")`; pressing "a"
          // reports `[]`, so `chosen` is undefined. The cast holds because the items take their
          // values from `options`.
          if (chosen !== undefined) onChange(chosen as Value);
        }}
        className="h-segmented shrink-0 gap-0 rounded-card bg-muted p-[3px] inset-ring inset-ring-border"
      >
        {options.map((option) => (
          <ToggleGroupItem
            key={option.value}
            value={option.value}
            {...(option.showsScanBox && SHOWS_SCAN_BOX)}
            className={cn(
              "h-full px-3.5 font-label text-muted-foreground hover:bg-transparent hover:text-foreground after:-inset-y-1",
              "aria-pressed:shadow-raised aria-pressed:ring aria-pressed:ring-input",
              TONES[option.tone ?? "primary"],
            )}
          >
            {option.label}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
    </>
  );
}
