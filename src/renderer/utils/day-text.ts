/*
 * Formats calendar days and instants for a given calendar, order, clock and language. A day is
 * checked and split by `datePartsOf`; an instant is first turned into a day or a wall clock in its
 * zone. Days are handled as midnight UTC from parsing to formatting, which keeps the computer's
 * zone out of the result. `Intl` formatters are built on first use and kept in two maps, one for
 * numbers and one for names.
 */
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { Clock, DateOrder } from "#shared/constants/countries.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { appError } from "#shared/errors.ts";
import { type BusinessDate, businessDateInZone } from "#shared/utils/business-date.ts";
import { FORMATTING_LOCALE, unicodeCalendarFor } from "#shared/utils/locale.ts";
import { type TradingZone, wallClockIn } from "#shared/utils/trading-zone.ts";

/**
 * Stored days and instants as texts, in any calendar, order and clock. Screens know a brand and use `brand-dates.ts`.
 *
 * Digits are Latin in every language. Wrap a text in `Latin`, or inside right-to-left text its parts change
 * places.
 */

export function formatCalendarDay(day: BusinessDate, calendarSystem: CalendarSystem, order: DateOrder = "ymd"): string {
  // The hint appears only when the shape is wrong, as for a timestamp; a day such as 2026-02-30
  // gets the other error.
  const date = datePartsOf(day, calendarSystem, " Use formatInstantAsDayInZone() for a full timestamp.");
  // For "mdy", 2026-03-21 becomes 03, 21, 2026 and so 03/21/2026. The parts are already padded
  // with zeros.
  return DATE_ORDERS[order].map((part) => date[part]).join("/");
}

/**
 * An order added to `DateOrder` does not compile until it is listed here.
 */
const DATE_ORDERS = {
  ymd: ["year", "month", "day"],
  dmy: ["day", "month", "year"],
  mdy: ["month", "day", "year"],
} as const satisfies Record<DateOrder, unknown>;

/** Without the year: Sat 03/21. In Iran a slash between two numbers is the decimal sign, so there the month has its name. */
export function formatShortWeekdayDay(
  day: BusinessDate,
  calendarSystem: CalendarSystem,
  language: LanguageCode,
  order: DateOrder = "mdy",
): string {
  const date = datePartsOf(day, calendarSystem);
  const weekday = calendarName("shortWeekday", date.epochMs, calendarSystem, language);
  if (calendarSystem === "jalali") {
    // `Number` drops the leading zero, so "06" reads as 6 beside a name. `order` is ignored here.
    return `${weekday} ${Number(date.day)} ${calendarName("month", date.epochMs, calendarSystem, language)}`;
  }
  // There is no year to put first, so "ymd" gives month/day just like "mdy".
  return `${weekday} ${order === "dmy" ? `${date.day}/${date.month}` : `${date.month}/${date.day}`}`;
}

/**
 * Names the month that contains `day` in the given calendar. In Jalali, 2026-03-20 and 2026-03-21
 * therefore fall in different months and years, and the first day of a Gregorian month is not the
 * first of a Jalali one.
 */
export function formatCalendarMonth(day: BusinessDate, calendarSystem: CalendarSystem, language: LanguageCode): string {
  const date = datePartsOf(day, calendarSystem);
  return `${calendarName("month", date.epochMs, calendarSystem, language)} ${date.year}`;
}

export function formatDayWithWeekday(
  day: BusinessDate,
  calendarSystem: CalendarSystem,
  language: LanguageCode,
  order: DateOrder = "ymd",
): string {
  const date = datePartsOf(day, calendarSystem);
  const weekday = calendarName("weekday", date.epochMs, calendarSystem, language);
  const month = calendarName("month", date.epochMs, calendarSystem, language);
  const dayOfMonth = Number(date.day);
  // Thursday 5 March comes out as "Thursday 5 March" for "ymd", "Thursday, 5 March" for "dmy" and
  // "Thursday, March 5" for "mdy".
  if (order === "ymd") return `${weekday} ${dayOfMonth} ${month}`;
  return `${weekday}, ${order === "dmy" ? `${dayOfMonth} ${month}` : `${month} ${dayOfMonth}`}`;
}

export function formatTimeOfDayInZone(instant: string, zone: TradingZone, clock: Clock = "24h"): string {
  // The returned date carries the zone's local time in its UTC fields. Reading it with `getHours`
  // would shift it again by the computer's own zone.
  const wallClock = wallClockIn(epochMsOf(instant), zone);
  const hour = wallClock.getUTCHours();
  const minute = String(wallClock.getUTCMinutes()).padStart(2, "0");
  // On the 12-hour clock 0 and 12 leave 0, which `|| 12` turns into 12: 00:05 is 12:05 AM and
  // 13:07 is 1:07 PM. That hour is not padded.
  return clock === "24h"
    ? `${String(hour).padStart(2, "0")}:${minute}`
    : `${hour % 12 || 12}:${minute} ${hour < 12 ? "AM" : "PM"}`;
}

export function formatInstantAsDayInZone(
  instant: string,
  calendarSystem: CalendarSystem,
  zone: TradingZone,
  order?: DateOrder,
): string {
  // Called only for its error, so that an invalid instant is reported as such before a day is
  // derived from it.
  epochMsOf(instant);
  return formatCalendarDay(businessDateInZone(instant, zone), calendarSystem, order);
}

/**
 * An `order` or `clock` left undefined falls through to the defaults further down, "ymd" and
 * "24h".
 */
export const formatInstantInZone = (
  instant: string,
  calendarSystem: CalendarSystem,
  zone: TradingZone,
  { order, clock }: { readonly order?: DateOrder; readonly clock?: Clock } = {},
): string =>
  `${formatInstantAsDayInZone(instant, calendarSystem, zone, order)} ${formatTimeOfDayInZone(instant, zone, clock)}`;

function epochMsOf(instant: string): number {
  // `Date.parse` returns `NaN` for a bad text instead of throwing, and without the check that
  // would travel on into the formatting.
  const epochMs = Date.parse(instant);
  if (Number.isNaN(epochMs)) {
    throw appError(
      "INTERNAL_ERROR",
      `Cannot display a time for ${JSON.stringify(instant)}, which is not a valid instant.`,
    );
  }
  return epochMs;
}

/**
 * Tests the shape alone; 2026-13-01 passes it.
 */
const CALENDAR_DAY_PATTERN = /^\d{4}-\d{2}-\d{2}$/;

function datePartsOf(day: BusinessDate, calendarSystem: CalendarSystem, hint = "") {
  // Has to come before the parsing, because `Date.parse` accepts other shapes too, a full
  // timestamp among them.
  if (!CALENDAR_DAY_PATTERN.test(day)) {
    throw appError(
      "INTERNAL_ERROR",
      `Expected a calendar day as YYYY-MM-DD but received ${JSON.stringify(day)}.${hint}`,
    );
  }
  // A date without a time is parsed as midnight UTC. Writing it back and comparing reveals a day
  // that rolled over: 2026-02-30 returns as 2026-03-02. `NaN` is tested first because
  // `toISOString` throws on an invalid date.
  const epochMs = Date.parse(day);
  // 30 February is read as 2 March.
  if (Number.isNaN(epochMs) || !new Date(epochMs).toISOString().startsWith(day)) {
    throw appError("INTERNAL_ERROR", `${JSON.stringify(day)} has the shape of a calendar day but is not a real one.`);
  }
  const date = { epochMs, year: "", month: "", day: "" };
  // Picks the parts by type, so the locale's own order and separators do not matter, and other
  // parts such as an era are skipped.
  for (const { type, value } of numericFormatterFor(calendarSystem).formatToParts(epochMs)) {
    if (type === "year" || type === "month" || type === "day") date[type] = value;
  }
  return date;
}

// Formatters are cached: creating one costs a hundred times as much as using it, and lists show thousands of dates.

const numericFormatters = new Map<CalendarSystem, Intl.DateTimeFormat>();

/**
 * One formatter per calendar is enough, as the numeric parts do not depend on the interface
 * language.
 */
function numericFormatterFor(calendarSystem: CalendarSystem): Intl.DateTimeFormat {
  let formatter = numericFormatters.get(calendarSystem);
  if (!formatter) {
    // The two-digit month and day are where the leading zeros of `formatCalendarDay` come from.
    formatter = formatterOf(FORMATTING_LOCALE, calendarSystem, { year: "numeric", month: "2-digit", day: "2-digit" });
    numericFormatters.set(calendarSystem, formatter);
  }
  return formatter;
}

const NAMES = {
  month: { month: "long" },
  weekday: { weekday: "long" },
  shortWeekday: { weekday: "short" },
  narrowWeekday: { weekday: "narrow" },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

const nameFormatters = new Map<string, Intl.DateTimeFormat>();

/**
 * The name is read in UTC, so `epochMs` should be midnight UTC of the day, as `datePartsOf`
 * returns it. Another zone's midnight can give the name of the day before.
 */
export function calendarName(
  name: keyof typeof NAMES,
  epochMs: number,
  calendarSystem: CalendarSystem,
  language: LanguageCode,
): string {
  // All three parts belong in the key, since each can change the name. It holds the language asked
  // for, not the locale chosen below, so Urdu and Persian keep separate entries.
  const key = `${name}:${calendarSystem}:${language}`;
  let formatter = nameFormatters.get(key);
  if (!formatter) {
    // The platform misspells the Persian months in Urdu, whose readers know them in Persian.
    const locale = name === "month" && calendarSystem === "jalali" && language === "ur" ? "fa" : language;
    formatter = formatterOf(locale, calendarSystem, NAMES[name]);
    nameFormatters.set(key, formatter);
  }
  return formatter.format(epochMs);
}

/**
 * The caller's options are spread first, so they cannot override the calendar, the digits or the
 * zone.
 */
const formatterOf = (
  locale: string,
  calendarSystem: CalendarSystem,
  options: Intl.DateTimeFormatOptions,
): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat(locale, {
    ...options,
    calendar: unicodeCalendarFor(calendarSystem),
    numberingSystem: "latn",
    // A calendar day has no zone: it must not move with the computer's.
    timeZone: "UTC",
  });
