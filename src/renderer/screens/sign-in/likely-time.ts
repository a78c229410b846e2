import { DAY_MS } from "#shared/constants/durations.ts";
import { type BusinessDate, businessDateInZone, shiftBusinessDate } from "#shared/utils/business-date.ts";
import type { ClockReading } from "#shared/utils/current-time.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { formatTimeOfDayInZone } from "#ui/utils/day-text.ts";

interface DayAndTime {
  readonly day: BusinessDate;
  /** "HH:MM" */
  readonly time: string;
}

/** A clock that is out by less was set by somebody, who had a reason. */
const SET_BY_HAND_MS = 30 * DAY_MS;
const OPENING = "09:00";
const EVENING = "17:00";

/** What the time probably is, when this is the last that the till knows and its computer has lost the clock since. */
export function likelyTime({ time: last, clock }: ClockReading, zone: TradingZone): DayAndTime {
  const isSetByHand = Math.abs(clock - last) < SET_BY_HAND_MS;
  const instant = new Date(isSetByHand ? clock : last).toISOString();
  const day = businessDateInZone(instant, zone);
  const time = formatTimeOfDayInZone(instant, zone);
  // During the day the power was off for a moment; later on, the shop has closed since.
  if (isSetByHand || (time >= OPENING && time < EVENING)) return { day, time };
  return { day: time < OPENING ? day : shiftBusinessDate(day, 1), time: OPENING };
}
