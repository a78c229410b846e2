import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export interface ShopDay {
  readonly date: BusinessDate;
  /** Midnight in the shop's zone. */
  readonly startsAt: number;
  readonly isTrading: boolean;
}

export interface OpeningHours {
  /** Hours of the day, as in 9.5 for half past nine. */
  readonly opens: number;
  readonly closes: number;
}

export type ShopCalendar = ReturnType<typeof createCalendar>;

/** The days of a shop between two instants, both included. */
export function createCalendar(options: {
  readonly zone: TradingZone;
  readonly from: number;
  readonly to: number;
  readonly dayOff: number;
  /** Month and day, as in `03-21`. */
  readonly holidays: ReadonlySet<string>;
  readonly hours: OpeningHours;
}) {
  const { zone, from, to, dayOff, holidays, hours } = options;
  const days: ShopDay[] = [];
  for (let noon = Math.floor(from / DAY) * DAY + DAY / 2; noon <= to + DAY; noon += DAY) {
    const date = new Date(noon).toISOString().slice(0, 10);
    const isTrading = (new Date(noon).getUTCDay() || 7) !== dayOff && !holidays.has(date.slice(5));
    days.push({ date, startsAt: Date.parse(businessDateRangeInZone(date, zone).from), isTrading });
  }

  function indexOf(at: number): number {
    let index = Math.min(days.length - 1, Math.max(0, Math.floor((at - dayAt(0).startsAt) / DAY)));
    while (index > 0 && dayAt(index).startsAt > at) index--;
    while (index < days.length - 1 && dayAt(index + 1).startsAt <= at) index++;
    return index;
  }

  function dayAt(index: number): ShopDay {
    const day = days[Math.min(index, days.length - 1)];
    if (!day) throw new RangeError("The shop has no days.");
    return day;
  }

  return {
    days,
    dayOf: (at: number): ShopDay => dayAt(indexOf(at)),

    /** Returns the instant itself if the shop is open then, and otherwise a moment after it next opens. */
    whenOpen(at: number): number {
      let index = indexOf(at);
      const { startsAt, isTrading } = dayAt(index);
      const hour = (at - startsAt) / HOUR;
      if (isTrading && hour >= hours.opens && hour < hours.closes) return at;
      if (hour >= hours.opens || !isTrading) index++;
      while (!dayAt(index).isTrading && index < days.length - 1) index++;
      return dayAt(index).startsAt + hours.opens * HOUR + (at % (40 * MINUTE));
    },
  };
}
