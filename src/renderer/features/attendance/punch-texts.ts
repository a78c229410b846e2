import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import { businessDateInZone, todayBusinessDate } from "#shared/utils/business-date.ts";
import type { ClockBoard } from "#ui/db/attendance/board.ts";
import { fill } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { timeText } from "#ui/utils/brand-dates.ts";

/** The settings needed to show the time at a branch. */
export type BranchClock = Pick<ClockBoard, "zone" | "countryCode">;

export const clockTime = (instant: string, clock: BranchClock): string => timeText(instant, clock, clock.zone);

export function inSinceText(since: string, clock: BranchClock, t: Strings): string {
  const isToday = businessDateInZone(since, clock.zone) === todayBusinessDate(clock.zone);
  return fill(isToday ? t.clockInSince : t.clockInSinceYesterday, { time: clockTime(since, clock) });
}

export const punchText = ({ kind, at }: TimePunch, clock: BranchClock, t: Strings): string =>
  fill(kind === "in" ? t.clockChipIn : t.clockChipOut, { time: clockTime(at, clock) });

export const punchDoneText = ({ kind, at, userName }: TimePunch, clock: BranchClock, t: Strings): string =>
  fill(kind === "in" ? t.clockDoneIn : t.clockDoneOut, { name: userName, time: clockTime(at, clock) });
