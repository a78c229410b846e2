/*
 * Draws a control for each adjustable size of a garment, under headings for their frames.
 * `buildRows` combines the resolved design with the garment's answers, and the kind of a parameter
 * decides between a stepper, a choice list and a slider with a number box. A change travels up as
 * a size in the stored scale, is turned into an entry by `entryWithSize` and goes to
 * `adjust.onEntry`. Nothing is held in state here, so a control follows the resolution and answers
 * that are passed in.
 */
import RotateCcw from "lucide-react/icons/rotate-ccw";
import type { ParamInfo } from "#pattern/design/descriptions.ts";
import type { ReadyResolution } from "#pattern/design/resolve.ts";
import { fromUnit, toUnit, unitDigits, unitLabel, unitStep } from "#pattern/export/units.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { IconAction } from "#ui/components/IconAction.tsx";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { type AdjustRow, buildRows, entryWithSize } from "#ui/features/tappe/preview/adjust-rows.ts";
import type { TappeAdjust } from "#ui/features/tappe/preview/order-design.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Up to this many options appear side by side; a fourth turns the control into a select.
 */
const MAX_SEGMENTS = 3;

interface AdjustPanelProps {
  readonly resolution: ReadyResolution;
  readonly adjust: TappeAdjust;
  readonly params: readonly ParamInfo[];
}

/** The sizes that this garment's answers set. It writes those answers, never the design. */
export function AdjustPanel({ resolution, adjust, params }: AdjustPanelProps) {
  const t = useStrings();
  const rows = buildRows(resolution, adjust, params);
  // The title and hint go as well, so a design with nothing to adjust takes up no room.
  if (rows.length === 0) return null;
  return (
    <section aria-label={t.tappeAdjustTitle} className="shrink-0 lg:w-72">
      <h3 className="font-title">{t.tappeAdjustTitle}</h3>
      <p className="text-xs text-muted-foreground">{t.tappeAdjustHint}</p>
      <div className="-mx-1.5 grid max-h-[46vh] gap-group overflow-y-auto p-1.5">
        {[...groupBy(rows, ({ info }) => info.frame)].map(([frame, frameRows]) => (
          <div key={frame} className="grid gap-near">
            {frame && <h4 className="text-xs font-label text-muted-foreground">{frame}</h4>}
            {frameRows.map((row) => (
              <Row
                key={row.info.key}
                row={row}
                unit={resolution.set.unit}
                onChange={(size, unread) => adjust.onEntry(entryWithSize(row, size, unread))}
              />
            ))}
          </div>
        ))}
      </div>
    </section>
  );
}

interface RowProps {
  readonly row: AdjustRow;
  readonly unit: TappeUnit;
  /**
   * `size` is in the stored scale, not in the unit on display, and `undefined` takes the custom
   * size away. `unread` is text that a number input passes along; the sliders and choice lists
   * leave it out.
   */
  readonly onChange: (size: number | undefined, unread?: string) => void;
}

function Row(props: RowProps) {
  const t = useStrings();
  const { info, entry } = props.row;
  // Compared with `undefined` because 0 is a custom size too. An entry that has only a text counts
  // as not custom, so it gets no reset button.
  const isCustom = entry.numberValue !== undefined;
  return (
    <div className="grid gap-tight">
      <div className="flex min-h-control items-center gap-near">
        <span className="flex-1 font-label">{info.name}</span>
        <span className="text-xs text-muted-foreground">{isCustom ? t.tappeAdjustCustom : t.tappeAdjustSetValue}</span>
        {isCustom && (
          <IconAction
            icon={RotateCcw}
            label={`${t.tappeAdjustReset} ${info.name}`}
            className="size-control"
            onClick={() => props.onChange(undefined)}
          />
        )}
      </div>
      <Control {...props} />
    </div>
  );
}

function Control(props: RowProps) {
  const {
    row: { info, entry, effective },
    onChange,
  } = props;
  // The stepper works in whole numbers, so an effective 7.6 is shown as 8. The rounding is for
  // display and writes nothing back until the user changes the value.
  if (info.kind === "count") {
    return (
      <NumberStepper
        label={info.name}
        value={Math.round(effective)}
        unread={entry.textValue}
        min={info.min}
        max={info.max}
        onChange={onChange}
      />
    );
  }
  // Any kind other than `count` and `choice` ends up here, so a newly added kind would be treated
  // as a length.
  if (info.kind !== "choice") return <LengthControl {...props} />;
  // The choice controls work with strings, so 1.5 goes out as "1.5" and `choose` turns it back
  // into a number. The current value is converted the same way, or no option would match it.
  const options = (info.options ?? []).map(({ value, label }) => ({ value: String(value), label }));
  const choose = (value: string) => onChange(Number(value));
  return options.length <= MAX_SEGMENTS ? (
    <Segmented label={info.name} value={String(effective)} options={options} onChange={choose} />
  ) : (
    <FormSelect aria-label={info.name} value={String(effective)} options={options} onValueChange={choose} />
  );
}

/**
 * The slider and the number box edit the same size. The box can also report `undefined`, which
 * must skip `stored` and be passed on as it is, because it clears the size.
 */
function LengthControl({ row: { info, entry, effective }, unit, onChange }: RowProps) {
  const { shown, stored, step, label } = info.key === "wajab" ? WHOLE_SET_SCALE : scaleOf(unit);
  return (
    <div className="grid grid-cols-[1fr_6.5rem] items-center gap-field">
      <input
        type="range"
        aria-label={info.name}
        className="min-w-0 accent-primary"
        min={shown(info.min)}
        max={shown(info.max)}
        step={step}
        value={shown(effective)}
        onChange={(event) => onChange(stored(event.currentTarget.valueAsNumber))}
      />
      <NumberEntryInput
        aria-label={info.name}
        value={shown(effective)}
        unread={entry.textValue}
        isSigned={info.min < 0}
        unit={label}
        onChange={(size, unread) => onChange(size === undefined ? undefined : stored(size), unread)}
      />
    </div>
  );
}

/**
 * Has the same shape as the result of `scaleOf`, so `LengthControl` can use either. Values pass
 * through unchanged and carry no unit label.
 */
const WHOLE_SET_SCALE = { shown: (size: number) => size, stored: (size: number) => size, step: 0.25, label: undefined };

const scaleOf = (unit: TappeUnit) => ({
  // Rounds away the long fractions a conversion leaves: with two digits, 1.2345 becomes 1.23.
  // `toFixed` returns a string, hence the `Number` around it.
  shown: (mm: number) => Number(toUnit(mm, unit).toFixed(unitDigits(unit))),
  // Converts what was shown or typed, which may already be rounded, so a size that is sent back
  // can differ slightly from the one that was stored.
  stored: (size: number) => fromUnit(size, unit),
  step: unitStep(unit),
  label: unitLabel(unit),
});
