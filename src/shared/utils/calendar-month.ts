/*
 * Finds the first and last Gregorian day of a month in a given calendar. `calendarMonthOf` and
 * `monthAfter` work out a year and month and hand them to `calendarMonth`, which computes a month
 * once and keeps it in a shared map.
 */
import { Temporal } from "temporal-polyfill/full";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { unicodeCalendarFor } from "#shared/utils/locale.ts";

/** A month as its own calendar counts it; `month` is 1 to 12. */
export interface YearMonth {
  readonly year: number;
  readonly month: number;
}

export interface CalendarMonth extends YearMonth {
  readonly first: BusinessDate;
  readonly last: BusinessDate;
  readonly daysInMonth: number;
}

/** Cached, because Persian dates are slow to compute and every salaried person's wage uses the same months. */
const months = new Map<string, CalendarMonth>();

export function calendarMonth({ year, month }: YearMonth, calendarSystem: CalendarSystem): CalendarMonth {
  // The calendar is part of the key, since the same year and month mean different days in another
  // one.
  const key = `${calendarSystem} ${year} ${month}`;
  let found = months.get(key);
  if (!found) {
    const start = Temporal.PlainDate.from({ calendar: unicodeCalendarFor(calendarSystem), year, month, day: 1 });
    const { daysInMonth } = start;
    const first = start.withCalendar("iso8601");
    // `last` is inclusive: 31 days from 2026-03-21 end on 2026-04-20.
    found = {
      year,
      month,
      daysInMonth,
      first: first.toString(),
      last: first.add({ days: daysInMonth - 1 }).toString(),
    };
    months.set(key, found);
  }
  return found;
}

/**
 * The converted date already carries `year` and `month` in that calendar, so it serves as the
 * `YearMonth`.
 */
export const calendarMonthOf = (day: BusinessDate, calendarSystem: CalendarSystem): CalendarMonth =>
  calendarMonth(Temporal.PlainDate.from(day).withCalendar(unicodeCalendarFor(calendarSystem)), calendarSystem);

export const monthAfter = ({ year, month }: YearMonth, calendarSystem: CalendarSystem): CalendarMonth =>
  calendarMonth(month === 12 ? { year: year + 1, month: 1 } : { year, month: month + 1 }, calendarSystem);

export const isSameMonth = (a: YearMonth, b: YearMonth): boolean => a.year === b.year && a.month === b.month;
