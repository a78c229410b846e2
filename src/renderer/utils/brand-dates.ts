/*
 * Writes days and instants the way a brand shows them, by passing its calendar and its country's
 * date order and clock to `day-text.ts`. Functions for a `BusinessDate` need no zone, since such a
 * day is already settled; those for an instant need the shop's zone to know its day and hour. The
 * variants that take a `MaybeZone` return the raw instant while there is no zone. Of these, only
 * `instantIn` also survives an instant that cannot be parsed.
 */
import { BUILD_COUNTRY } from "#shared/constants/build.ts";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import { clockFor, type CountryCode, dateOrderFor } from "#shared/constants/countries.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import {
  formatCalendarDay,
  formatDayWithWeekday,
  formatInstantAsDayInZone,
  formatInstantInZone,
  formatShortWeekdayDay,
  formatTimeOfDayInZone,
} from "#ui/utils/day-text.ts";

/** The brand chooses the calendar; its country decides the order of a date and the clock. */
export interface BrandDateSettings {
  /**
   * Independent of the country: "jalali" with "AE" writes 21 March 2026 as 01/01/1405.
   */
  readonly calendarSystem: CalendarSystem;
  readonly countryCode: CountryCode;
}

/**
 * Throws for a full timestamp, which has to go through a function that takes a zone.
 */
export const dayText = (day: BusinessDate, brand: BrandDateSettings): string =>
  formatCalendarDay(day, brand.calendarSystem, dateOrderFor(brand.countryCode));

/** For a file and its name: the year comes first in every country. */
export const dayForFiles = (day: BusinessDate, { calendarSystem }: Pick<BrandDateSettings, "calendarSystem">): string =>
  formatCalendarDay(day, calendarSystem).replaceAll("/", "-");

/**
 * The zone decides the day: 20:45 UTC on 20 March is already 21 March at an offset of 210 minutes.
 */
const instantDayText = (instant: string, brand: BrandDateSettings, zone: TradingZone): string =>
  formatInstantAsDayInZone(instant, brand.calendarSystem, zone, dateOrderFor(brand.countryCode));

/**
 * Date and time are worked out in the same zone, so they agree around midnight. Throws when the
 * instant cannot be parsed.
 */
export const instantText = (instant: string, brand: BrandDateSettings, zone: TradingZone): string =>
  formatInstantInZone(instant, brand.calendarSystem, zone, {
    order: dateOrderFor(brand.countryCode),
    clock: clockFor(brand.countryCode),
  });

/** For when the brand's own settings cannot be read. */
export const instantOnThisComputer = (instant: string): string =>
  instantText(
    instant,
    { countryCode: BUILD_COUNTRY, calendarSystem: BUILD_COUNTRY === "IR" ? "jalali" : "gregorian" },
    { kind: "iana", name: new Intl.DateTimeFormat().resolvedOptions().timeZone },
  );

/**
 * Needs only the country, as the calendar has no effect on the time of day.
 */
export const timeText = (instant: string, brand: Pick<BrandDateSettings, "countryCode">, zone: TradingZone): string =>
  formatTimeOfDayInZone(instant, zone, clockFor(brand.countryCode));

/**
 * The country's order matters only outside the Jalali calendar, where the month is a number and
 * not a name.
 */
export const weekdayDayText = (day: BusinessDate, brand: BrandDateSettings, language: LanguageCode): string =>
  formatShortWeekdayDay(day, brand.calendarSystem, language, dateOrderFor(brand.countryCode));

/**
 * The order also decides the punctuation: a country that puts the year first gets no comma after
 * the weekday.
 */
export const dayWithWeekdayText = (day: BusinessDate, brand: BrandDateSettings, language: LanguageCode): string =>
  formatDayWithWeekday(day, brand.calendarSystem, language, dateOrderFor(brand.countryCode));

// While the zone is not known yet, the instant itself is shown.

type MaybeZone = TradingZone | null | undefined;

/**
 * With a zone, an invalid instant still throws, here and in the two functions below.
 */
export const dayIn = (brand: BrandDateSettings, zone: MaybeZone, instant: string): string =>
  zone ? instantDayText(instant, brand, zone) : instant;

export const timeIn = (brand: Pick<BrandDateSettings, "countryCode">, zone: MaybeZone, instant: string): string =>
  zone ? timeText(instant, brand, zone) : instant;

export const dayTimeIn = (brand: BrandDateSettings, zone: MaybeZone, instant: string): string =>
  zone ? instantText(instant, brand, zone) : instant;

/** For instants from outside: never throws, and returns an invalid one unchanged. */
export function instantIn(brand: BrandDateSettings | null | undefined, zone: MaybeZone, instant: string): string {
  // Settings that are still loading are an ordinary case and are handled without an exception.
  if (!brand || !zone) return instant;
  // Catches whatever the formatting throws, so an empty text stays empty and "soon" stays "soon".
  try {
    return instantText(instant, brand, zone);
  } catch {
    return instant;
  }
}
