import { type CountryCode, type CountryDefinition, SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { FORMATTING_LOCALE } from "#shared/utils/locale.ts";

/** Where a shop's days begin and end: at a fixed offset from UTC, or by the clocks of a named zone. */
export type TradingZone =
  | { readonly kind: "offset"; readonly minutes: number }
  | { readonly kind: "iana"; readonly name: string };

/** Used when a brand's country has several zones and the brand has not set one yet, so that its till still works. */
const FALLBACK_TIME_ZONE = "America/New_York";

export const tradingZoneForCountryDefinition = (
  country: CountryDefinition,
  storeTimeZone?: string,
  brandTimeZone?: string,
): TradingZone =>
  country.utcOffsetMinutes === undefined
    ? { kind: "iana", name: storeTimeZone ?? brandTimeZone ?? FALLBACK_TIME_ZONE }
    : { kind: "offset", minutes: country.utcOffsetMinutes };

export const tradingZoneFor = (country: CountryCode, storeTimeZone?: string, brandTimeZone?: string): TradingZone =>
  tradingZoneForCountryDefinition(SUPPORTED_COUNTRIES[country], storeTimeZone, brandTimeZone);

interface TradingBrand {
  readonly countryCode: CountryCode;
  readonly timeZone?: string;
}

export const storeTradingZone = (brand: TradingBrand, store: { readonly timeZone?: string }): TradingZone =>
  tradingZoneFor(brand.countryCode, store.timeZone, brand.timeZone);

export const brandTradingZone = (brand: TradingBrand): TradingZone =>
  tradingZoneFor(brand.countryCode, undefined, brand.timeZone);

/** Returns a date whose UTC fields hold the zone's local time at the instant. */
export const wallClockIn = (epochMs: number, zone: TradingZone): Date =>
  new Date(epochMs + (zone.kind === "offset" ? zone.minutes * 60_000 : ianaOffsetMs(epochMs, zone.name)));

export function ianaWallClock(epochMs: number, zoneName: string): { readonly hour: number; readonly minute: number } {
  const clock = wallClockIn(epochMs, { kind: "iana", name: zoneName });
  return { hour: clock.getUTCHours(), minute: clock.getUTCMinutes() };
}

function ianaOffsetMs(epochMs: number, zoneName: string): number {
  const wholeSeconds = Math.floor(epochMs / 1000) * 1000;
  const fields: Partial<Record<Intl.DateTimeFormatPartTypes, number>> = {};
  for (const { type, value } of formatterFor(zoneName).formatToParts(wholeSeconds)) fields[type] = Number(value);
  const { year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0 } = fields;
  return Date.UTC(year, month - 1, day, hour, minute, second) - wholeSeconds;
}

const formatters = new Map<string, Intl.DateTimeFormat>();

/** Cached, because lists need the day of every row. */
function formatterFor(timeZone: string): Intl.DateTimeFormat {
  let formatter = formatters.get(timeZone);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat(FORMATTING_LOCALE, {
      timeZone,
      hourCycle: "h23",
      year: "numeric",
      month: "numeric",
      day: "numeric",
      hour: "numeric",
      minute: "numeric",
      second: "numeric",
    });
    formatters.set(timeZone, formatter);
  }
  return formatter;
}
