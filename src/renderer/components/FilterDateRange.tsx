/*
 * A button that opens a popover for picking a date range, either by a preset or by two clicks in a
 * month table. The range itself belongs to the caller and comes back through `value`; the state
 * here covers whether the popover is open, where the table stands and a pending first day. The
 * first click already reports a one-day range, which the second replaces. Presets, clearing and
 * the second click end in `finish`, which forgets the pending day and closes the popover.
 */
import CalendarDays from "lucide-react/icons/calendar-days";
import { useState } from "react";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { type BusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { DATE_PRESETS, type DatePreset, type DateRange, isWithin, presetRange } from "#ui/components/dates.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MonthTable } from "#ui/components/MonthTable.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/components/Popover.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";
import { dayText } from "#ui/utils/brand-dates.ts";

interface FilterDateRangeProps {
  readonly value: DateRange | undefined;
  readonly onChange: (range: DateRange | undefined) => void;
  readonly calendarSystem: CalendarSystem;
  readonly countryCode: CountryCode;
  /** `undefined` while the brand loads; the filter is disabled until then. */
  readonly zone: TradingZone | undefined;
  /** Shown while no range is set. */
  readonly label: string;
}

/**
 * `satisfies` turns a preset without a label into a type error, while `as const` keeps the exact
 * keys for the lookup in the strings.
 */
const PRESET_LABEL_KEY = {
  today: "filterToday",
  yesterday: "filterYesterday",
  this_week: "filterThisWeek",
  last_7_days: "filterLast7Days",
  this_month: "filterThisMonth",
  last_30_days: "filterLast30Days",
  last_month: "filterLastMonth",
} as const satisfies Record<DatePreset, StringKey>;

export function FilterDateRange({ value, onChange, calendarSystem, countryCode, zone, label }: FilterDateRangeProps) {
  const t = useStrings();
  // Stays undefined without a zone, and then the popover's content is not rendered either.
  const today = zone && todayBusinessDate(zone);
  const [isOpen, setOpen] = useState(false);
  // The day that positions the month table; today stands in while it is undefined. Paging through
  // the table changes it but not the range.
  const [anchor, setAnchor] = useState(value?.from);
  /** The first day picked, until the second completes the range. Kept while the popover is closed. */
  const [firstDay, setFirstDay] = useState<BusinessDate>();
  const from = value?.from;
  // The `from` of the previous render, so that a change made by the caller is noticed while
  // rendering, without an effect. It has to be updated inside the condition: otherwise the
  // condition would stay true and React would render in a loop.
  const [lastFrom, setLastFrom] = useState(from);
  if (from !== lastFrom) {
    setLastFrom(from);
    if (from !== undefined) setAnchor(from);
    // The filters were cleared from outside, so the next click starts a new range.
    else setFirstDay(undefined);
  }
  const brand = { calendarSystem, countryCode };

  // Clearing passes `undefined`, which leaves `anchor` alone, so the table keeps its place when
  // the popover is opened again.
  function finish(range: DateRange | undefined) {
    setFirstDay(undefined);
    onChange(range);
    setOpen(false);
  }

  function choosePreset(preset: DatePreset) {
    if (!zone) return;
    const range = presetRange(preset, calendarSystem, countryCode, zone);
    // The check during rendering does not cover this case: when the same preset is chosen again
    // after paging away, `from` is unchanged and the table would stay on the other month.
    setAnchor(range.from);
    finish(range);
  }

  function chooseDay(day: BusinessDate) {
    if (firstDay === undefined) {
      setFirstDay(day);
      onChange({ from: day, to: day });
    } else {
      // The days may be picked in either order: the 12th and then the 9th gives 9 to 12. Picking
      // the same day twice gives a range of that one day.
      finish(day < firstDay ? { from: day, to: firstDay } : { from: firstDay, to: day });
    }
  }

  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger
        disabled={!zone}
        render={
          <Button
            variant="outline"
            size="sm"
            className={cn(
              "w-64 max-w-64 grow basis-56 justify-start font-text",
              value && "border-primary bg-secondary",
            )}
          />
        }
        title={value && label}
      >
        <CalendarDays className="text-muted-foreground" />
        {value ? (
          <span className="truncate">
            {/* Several ranges stand side by side, and their days alone do not say which is which. */}
            <span className="sr-only">{label}: </span>
            <Latin>{dayText(value.from, brand)}</Latin>
            {value.to !== value.from && (
              <>
                {" – "}
                <Latin>{dayText(value.to, brand)}</Latin>
              </>
            )}
          </span>
        ) : (
          <span className="truncate text-muted-foreground">{label}</span>
        )}
      </PopoverTrigger>
      {zone && today && (
        <PopoverContent aria-label={label} align="start" className="w-auto flex-row gap-field">
          <div className="flex min-w-32 flex-col gap-tight">
            {DATE_PRESETS.map((preset) => (
              <Button key={preset} variant="ghost" className="justify-start" onClick={() => choosePreset(preset)}>
                {t[PRESET_LABEL_KEY[preset]]}
              </Button>
            ))}
          </div>
          <Separator orientation="vertical" />
          <div className="flex flex-col">
            <MonthTable
              anchor={anchor ?? today}
              onAnchorChange={setAnchor}
              calendarSystem={calendarSystem}
              countryCode={countryCode}
              zone={zone}
              isSelected={(day) => isWithin(day, value)}
              onChoose={chooseDay}
            />
            {value && (
              <Button variant="ghost" size="sm" className="self-end" onClick={() => finish(undefined)}>
                {t.filterClearDates}
              </Button>
            )}
          </div>
        </PopoverContent>
      )}
    </Popover>
  );
}
