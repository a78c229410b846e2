// The full build, because the pages need it for the Persian calendar and would otherwise bundle both.
import { Temporal } from "temporal-polyfill/full";
import { TIME_OF_DAY_PATTERN } from "#shared/constants/calendars.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { type TradingZone, wallClockIn } from "#shared/utils/trading-zone.ts";

/** A Gregorian day written `YYYY-MM-DD`, whatever calendar the shop displays. These sort correctly as text. */
export type BusinessDate = string;

/** The day on which the instant falls in the zone. */
export const businessDateInZone = (instant: string, zone: TradingZone): BusinessDate =>
  wallClockIn(Date.parse(instant), zone).toISOString().slice(0, 10);

export const todayBusinessDate = (zone: TradingZone): BusinessDate => businessDateInZone(currentInstant(), zone);

/** The instants that bound a day in the zone: at or after `from`, strictly before `to`. */
export function businessDateRangeInZone(
  date: BusinessDate,
  zone: TradingZone,
): { readonly from: string; readonly to: string } {
  const day = Temporal.PlainDate.from(date);
  return { from: startOfDay(day, zone), to: startOfDay(day.add({ days: 1 }), zone) };
}

/** A day on which clocks change is not 24 hours long, and may even begin at one o'clock. */
function startOfDay(day: Temporal.PlainDate, zone: TradingZone): string {
  const epochMs =
    zone.kind === "offset"
      ? Date.parse(day.toString()) - zone.minutes * 60_000
      : day.toZonedDateTime(zone.name).epochMilliseconds;
  return new Date(epochMs).toISOString();
}

/** The day so many days later, or earlier when `days` is negative. */
export const shiftBusinessDate = (date: BusinessDate, days: number): BusinessDate =>
  Temporal.PlainDate.from(date).add({ days }).toString();

/**
 * Returns the number of days in a period, including both ends. 0 or less if it ends before it starts, NaN if a date is
 * invalid.
 */
export const businessDateSpan = (from: BusinessDate, to: BusinessDate): number =>
  Math.round((utcMidnightOf(to) - utcMidnightOf(from)) / DAY_MS) + 1;

function utcMidnightOf(date: BusinessDate): number {
  const epochMs = Date.parse(date);
  // 30 February parses as a day of March.
  const isDate = !Number.isNaN(epochMs) && new Date(epochMs).toISOString().slice(0, 10) === date;
  return isDate ? epochMs : Number.NaN;
}

/** A fitting after the day on which the garment is promised comes too late. */
export const trialDateProblem = (trialDate?: BusinessDate, promisedDate?: BusinessDate): "after_ready" | undefined =>
  trialDate !== undefined && promisedDate !== undefined && trialDate > promisedDate ? "after_ready" : undefined;

const MORNING_HOUR = 6;

/** Whether it is after midnight in the zone, and not morning yet: work that still goes on belongs to the evening. */
export const isNightIn = (instant: string, zone: TradingZone): boolean =>
  wallClockIn(Date.parse(instant), zone).getUTCHours() < MORNING_HOUR;

/** The minute of the day of a valid `HH:MM`. */
export function minutesOfDay(timeOfDay: string): number {
  const [hours, minutes] = timeOfDay.split(":");
  return Number(hours) * 60 + Number(minutes);
}

/**
 * Returns the instant at which the zone's clocks show `HH:MM` on the day, or the first if that happens twice. Returns
 * `undefined` for invalid text, and for a time that is skipped when clocks go forward.
 */
export function instantAtTimeOfDayInZone(date: BusinessDate, timeOfDay: string, zone: TradingZone): string | undefined {
  if (!new RegExp(TIME_OF_DAY_PATTERN).test(timeOfDay) || Number.isNaN(utcMidnightOf(date))) return undefined;
  const wallClockMs = utcMidnightOf(date) + minutesOfDay(timeOfDay) * 60_000;
  const epochMs =
    zone.kind === "offset"
      ? wallClockMs - zone.minutes * 60_000
      : Temporal.PlainDateTime.from(`${date}T${timeOfDay}`).toZonedDateTime(zone.name).epochMilliseconds;
  return wallClockIn(epochMs, zone).getTime() === wallClockMs ? new Date(epochMs).toISOString() : undefined;
}

/** Monday is 1 and Sunday is 7. */
export const isoWeekdayOf = (date: BusinessDate): number => new Date(date).getUTCDay() || 7;
