import { Temporal } from "temporal-polyfill/full";
import type { CalendarSystem, IsoWeekday } from "#shared/constants/calendars.ts";
import { type CountryCode, weekStartsOnFor } from "#shared/constants/countries.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { type BusinessDate, shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { calendarName, formatCalendarDay, formatCalendarMonth } from "#ui/utils/day-text.ts";

/**
 * Days are stored as Gregorian `YYYY-MM-DD` and shown and picked in the brand's calendar. The country gives the week's
 * first day and the order of year, month and day; the interface language gives the names.
 */
const CALENDAR_IDS = { jalali: "persian", gregorian: "iso8601" } as const satisfies Record<CalendarSystem, string>;

/** The calendar for date arithmetic, which is not always the one used for formatting. */
const calendarIdFor = (calendarSystem: CalendarSystem) => CALENDAR_IDS[calendarSystem];

const toPlain = (day: BusinessDate, calendarSystem: CalendarSystem): Temporal.PlainDate =>
  Temporal.PlainDate.from(day).withCalendar(calendarIdFor(calendarSystem));

const toBusinessDate = (date: Temporal.PlainDate): BusinessDate => date.toString({ calendarName: "never" });

/** Both ends are inclusive. Business dates compare as strings. */
export interface DateRange {
  readonly from: BusinessDate;
  readonly to: BusinessDate;
}

export const isWithin = (day: BusinessDate, range: DateRange | undefined): boolean =>
  range !== undefined && range.from <= day && day <= range.to;

export const daysBetween = (from: BusinessDate, to: BusinessDate): number =>
  Temporal.PlainDate.from(from).until(to).days;

export const startOfWeek = (day: BusinessDate, country: CountryCode): BusinessDate =>
  shiftBusinessDate(day, -daysIntoWeek(Temporal.PlainDate.from(day), country));

/** Returns the first day of the month, so that paging from a 31st and back never drifts. */
export const shiftMonth = (anchor: BusinessDate, calendarSystem: CalendarSystem, months: number): BusinessDate =>
  toBusinessDate(toPlain(anchor, calendarSystem).with({ day: 1 }).add({ months }));

export const DATE_PRESETS = [
  "today",
  "yesterday",
  "this_week",
  "last_7_days",
  "this_month",
  "last_30_days",
  "last_month",
] as const;
export type DatePreset = (typeof DATE_PRESETS)[number];

export function presetRange(
  preset: DatePreset,
  calendarSystem: CalendarSystem,
  country: CountryCode,
  zone: TradingZone,
): DateRange {
  const today = todayBusinessDate(zone);
  const yesterday = shiftBusinessDate(today, -1);
  const firstOfMonth = shiftMonth(today, calendarSystem, 0);
  const ranges: Readonly<Record<DatePreset, DateRange>> = {
    today: { from: today, to: today },
    yesterday: { from: yesterday, to: yesterday },
    this_week: { from: startOfWeek(today, country), to: today },
    last_7_days: { from: shiftBusinessDate(today, -6), to: today },
    this_month: { from: firstOfMonth, to: today },
    last_30_days: { from: shiftBusinessDate(today, -29), to: today },
    last_month: { from: shiftMonth(today, calendarSystem, -1), to: shiftBusinessDate(firstOfMonth, -1) },
  };
  return ranges[preset];
}

interface MonthGrid {
  readonly label: string;
  readonly weekdays: readonly WeekdayName[];
  /** Six rows of seven, so that the table keeps its height from month to month. Cells outside the month are empty. */
  readonly weeks: readonly (readonly (BusinessDate | undefined)[])[];
}

interface WeekdayName {
  readonly narrow: string;
  readonly full: string;
}

export function monthGrid(
  anchor: BusinessDate,
  calendarSystem: CalendarSystem,
  country: CountryCode,
  language: LanguageCode,
): MonthGrid {
  const first = toPlain(anchor, calendarSystem).with({ day: 1 });
  const blanks = daysIntoWeek(first, country);
  const cells = Array.from({ length: 42 }, (_, index) => {
    const day = index - blanks;
    return day < 0 || day >= first.daysInMonth ? undefined : toBusinessDate(first.add({ days: day }));
  });
  return {
    label: formatCalendarMonth(anchor, calendarSystem, language),
    weekdays: weekdayNames(country, language),
    weeks: [0, 7, 14, 21, 28, 35].map((start) => cells.slice(start, start + 7)),
  };
}

export const weekdayNames = (country: CountryCode, language: LanguageCode): WeekdayName[] =>
  Array.from({ length: 7 }, (_, position) => {
    // 1 January 2024 is a Monday.
    const day = Date.UTC(2024, 0, ((weekStartsOnFor(country) - 1 + position) % 7) + 1);
    return {
      // The narrow Urdu names are Latin letters; the short ones are words.
      narrow: calendarName(language === "ur" ? "shortWeekday" : "narrowWeekday", day, "gregorian", language),
      full: calendarName("weekday", day, "gregorian", language),
    };
  });

/** The day of the month, with two digits. */
export const dayNumber = (day: BusinessDate, calendarSystem: CalendarSystem): string =>
  formatCalendarDay(day, calendarSystem, "ymd").slice(-2);

const daysIntoWeek = (date: Temporal.PlainDate, country: CountryCode): number =>
  ((date.dayOfWeek as IsoWeekday) - weekStartsOnFor(country) + 7) % 7;
