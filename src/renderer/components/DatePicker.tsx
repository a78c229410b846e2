import CalendarDays from "lucide-react/icons/calendar-days";
import Check from "lucide-react/icons/check";
import { useId, useState } from "react";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { type BusinessDate, shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Button } from "#ui/components/Button.tsx";
import { useControlNotes } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MonthTable } from "#ui/components/MonthTable.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/components/Popover.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";
import { dayText } from "#ui/utils/brand-dates.ts";

interface DatePickerProps {
  readonly value: BusinessDate | undefined;
  /** Called with `undefined` when the day is cleared. */
  readonly onChange: (day: BusinessDate | undefined) => void;
  readonly calendarSystem: CalendarSystem;
  readonly countryCode: CountryCode;
  /** `undefined` while the brand loads; the field is disabled until then. */
  readonly zone: TradingZone | undefined;
  /** Shown while there is no day. */
  readonly label: string;
  /**
   * `future` disables the days before today, and `past` those after it. `any` is for a day that must be given, on a till
   * that may not know today.
   */
  readonly bound: keyof typeof DATE_QUICK_CHOICES;
  readonly disabled?: boolean | undefined;
  readonly id?: string | undefined;
}

/** The quick choices: an offset from today, and its label. */
const DATE_QUICK_CHOICES = {
  future: [
    [0, "orderToday"],
    [3, "orderIn3Days"],
    [7, "orderIn1Week"],
    [14, "orderIn2Weeks"],
  ],
  past: [
    [0, "orderToday"],
    [-1, "filterYesterday"],
    [-3, "dateAgo3Days"],
    [-7, "dateAgo1Week"],
  ],
  any: [],
} as const satisfies Record<string, readonly (readonly [number, StringKey])[]>;

const IS_OUT_OF_BOUNDS = {
  future: (day, today) => day < today,
  past: (day, today) => day > today,
  any: () => false,
} as const satisfies Record<keyof typeof DATE_QUICK_CHOICES, (day: BusinessDate, today: BusinessDate) => boolean>;

export function DatePicker({
  value,
  onChange,
  calendarSystem,
  countryCode,
  zone,
  label,
  bound,
  disabled = false,
  id,
}: DatePickerProps) {
  const t = useStrings();
  const today = zone && todayBusinessDate(zone);
  const [isOpen, setOpen] = useState(false);
  const [anchor, setAnchor] = useState(value);
  const [lastValue, setLastValue] = useState(value);
  if (value !== lastValue) {
    setLastValue(value);
    // When the value changes from outside, the calendar moves to its month.
    if (value !== undefined) setAnchor(value);
  }
  const valueId = useId();
  // An external label replaces the button's accessible name, so the day is announced as its description.
  const { "aria-describedby": describedBy } = useControlNotes(value === undefined ? undefined : valueId);

  function choose(day: BusinessDate | undefined) {
    if (day !== undefined) setAnchor(day);
    onChange(day);
    setOpen(false);
  }

  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger
        disabled={disabled || !zone}
        render={<Button id={id} variant="outline" size="sm" className="w-full justify-start font-text" />}
        aria-describedby={describedBy}
      >
        <CalendarDays className="text-muted-foreground" />
        {value === undefined ? (
          <span className="truncate text-muted-foreground">{label}</span>
        ) : (
          <Latin id={valueId}>{dayText(value, { calendarSystem, countryCode })}</Latin>
        )}
      </PopoverTrigger>
      {zone && today && (
        <PopoverContent aria-label={label} align="start" className="w-auto flex-row gap-field">
          <div className="flex min-w-32 flex-col gap-near empty:hidden">
            {DATE_QUICK_CHOICES[bound].map(([offset, word]) => {
              const day = shiftBusinessDate(today, offset);
              return (
                <Button
                  key={word}
                  variant="outline"
                  className="justify-between"
                  aria-pressed={value === day}
                  onClick={() => choose(day)}
                >
                  {t[word]}
                  {value === day && <Check />}
                </Button>
              );
            })}
          </div>
          {bound !== "any" && <Separator orientation="vertical" />}
          <div className="flex flex-col">
            <MonthTable
              anchor={anchor ?? today}
              onAnchorChange={setAnchor}
              calendarSystem={calendarSystem}
              countryCode={countryCode}
              zone={zone}
              isSelected={(day) => day === value}
              isDisabled={(day) => IS_OUT_OF_BOUNDS[bound](day, today)}
              onChoose={choose}
            />
            {value !== undefined && bound !== "any" && (
              <Button variant="ghost" size="sm" className="self-end" onClick={() => choose(undefined)}>
                {t.orderClearDate}
              </Button>
            )}
          </div>
        </PopoverContent>
      )}
    </Popover>
  );
}
