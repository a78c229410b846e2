import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import type { PunchKind } from "#shared/constants/attendance.ts";
import { MINUTE_MS } from "#shared/constants/durations.ts";
import { type BusinessDate, businessDateInZone, isNightIn, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { compareInstants, isAfter } from "#shared/utils/instants.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

/** Every list of punches in this file belongs to one person at one branch. */
type Punch = Pick<TimePunch, "id" | "kind" | "at" | "businessDate" | "replacesPunchId">;

export type ClockState = { readonly clockedIn: false } | { readonly clockedIn: true; readonly since: string };

export interface MissingClockOut {
  readonly date: BusinessDate;
  /** The clock-in that was left open. */
  readonly punchId: string;
}

/** The clocks of two tills may differ by less. */
const CLOCK_GAP_MINUTES = 5;

/** Whether a clock that was wrong put the punch into the future. */
export const isAhead = ({ at }: Pick<Punch, "at">, now: string): boolean =>
  compareInstants(at, now) >= CLOCK_GAP_MINUTES * MINUTE_MS;

/** Ids break a tie, so that all tills agree. */
export const inTimeOrder = <P extends Punch>(punches: readonly P[]): P[] =>
  [...punches].sort((one, other) => compareInstants(one.at, other.at) || (one.id < other.id ? -1 : 1));

/** The punches that no correction has replaced, in their given order. */
function effectivePunches<P extends Punch>(punches: readonly P[]): P[] {
  const replaced = new Set(punches.map(({ replacesPunchId }) => replacesPunchId));
  return punches.filter(({ id }) => !replaced.has(id));
}

/** The day's punches that count, sorted by time. A correction makes that differ from the order of writing. */
export const standingPunchesOn = <P extends Punch>(punches: readonly P[], day: BusinessDate): P[] =>
  withoutRepeats(inTimeOrder(effectivePunches(punches).filter(({ businessDate }) => businessDate === day)));

/**
 * Two tills can each record the same clock-in or clock-out. Of equal punches in a row the first counts, unless a
 * manager has moved one of them: then the last one moved counts. A clock-out before any clock-in never counts.
 */
function withoutRepeats<P extends Punch>(day: readonly P[]): P[] {
  const runs: P[][] = [];
  for (const punch of day) {
    const run = runs.at(-1);
    if (run?.[0]?.kind === punch.kind) run.push(punch);
    else if (run || punch.kind === "in") runs.push([punch]);
  }
  return runs.flatMap((run) => {
    const moved = run.filter(({ replacesPunchId }) => replacesPunchId !== undefined);
    // Ids are made in the order of writing.
    return moved.length > 0 ? moved.reduce((last, punch) => (punch.id > last.id ? punch : last)) : run.slice(0, 1);
  });
}

/** Today is the branch's, and `now` an instant of it. */
export interface ClockTime {
  readonly today: BusinessDate;
  readonly now: string;
  readonly zone: TradingZone;
}

/**
 * The clock-in of the shift that the person is working: today's, or yesterday's until the next morning. After that its clock-out
 * was forgotten.
 */
export function openShift<P extends Punch>(punches: readonly P[], { today, now, zone }: ClockTime): P | undefined {
  const made = punches.filter((punch) => !isAhead(punch, now));
  const last = standingPunchesOn(made, today).at(-1) ?? standingPunchesOn(made, shiftBusinessDate(today, -1)).at(-1);
  return last?.kind === "in" && (last.businessDate === today || isNightIn(now, zone)) ? last : undefined;
}

export function clockStateAt(punches: readonly Punch[], time: ClockTime): ClockState {
  const shift = openShift(punches, time);
  return shift ? { clockedIn: true, since: shift.at } : { clockedIn: false };
}

export const nextPunchKind = ({ clockedIn }: ClockState): PunchKind => (clockedIn ? "out" : "in");

/** The days before today that end on a forgotten clock-in, newest first. */
export function missingClockOuts(punches: readonly Punch[], time: ClockTime): MissingClockOut[] {
  const days = groupBy(inTimeOrder(punches), ({ businessDate }) => businessDate);
  const shift = openShift(punches, time);
  return [...days].reverse().flatMap(([date, day]) => {
    const last = standingPunchesOn(day, date).at(-1);
    return date < time.today && last?.kind === "in" && last.id !== shift?.id ? [{ date, punchId: last.id }] : [];
  });
}

export function livePunchProblem(punches: readonly Punch[], kind: PunchKind, time: ClockTime): string | undefined {
  if (kind === nextPunchKind(clockStateAt(punches, time))) return undefined;
  return kind === "in" ? "This person is clocked in already." : "This person is not clocked in.";
}

/** The open clock-in that a wrong clock put into the future. Once its time came, it would count as work. */
export function shiftAhead<P extends Punch>(punches: readonly P[], now: string): P | undefined {
  const last = inTimeOrder(effectivePunches(punches)).at(-1);
  return last?.kind === "in" && isAhead(last, now) ? last : undefined;
}

/** No correction may push aside a punch that counts, other than the one that it replaces. */
export function punchCorrectionProblem(punches: readonly Punch[], correction: Punch, now: string): string | undefined {
  const { businessDate, replacesPunchId } = correction;
  const standing = standingPunchesOn(punches, businessDate);
  const kept = standing.filter(({ id }) => id !== replacesPunchId);
  if (replacesPunchId !== undefined && kept.length === standing.length) {
    return "The punch to replace is not one that counts on that day.";
  }
  const wanted = [...kept, correction];
  if (isAfter(correction.at, now)) return "A punch cannot lie in the future.";
  if (new Set(wanted.map(({ at }) => Date.parse(at))).size < wanted.length) return "Two punches cannot share a time.";
  const corrected = standingPunchesOn([...punches, correction], businessDate);
  return wanted.every((punch) => corrected.includes(punch)) ? undefined : "A day's punches run in, out, in, out.";
}

/** Checks what the collection's schema cannot: that the fields agree with each other. */
export function punchRowProblem(
  punch: Punch & Pick<TimePunch, "reason" | "trustedAt">,
  zone: TradingZone,
): string | undefined {
  const { at, businessDate, reason, replacesPunchId, trustedAt } = punch;
  if (businessDate !== businessDateInZone(at, zone)) return "A punch belongs to the day of its time.";
  if (replacesPunchId !== undefined && !reason) return "A correction needs a reason.";
  if (reason && trustedAt !== undefined) return "A correction has no clock reading.";
  return undefined;
}

type ClockReading = Pick<TimePunch, "at" | "trustedAt">;

/** How far the recording device's clock was behind. */
export const clockGapMinutes = ({ at, trustedAt = at }: ClockReading): number =>
  Math.round(compareInstants(trustedAt, at) / 60_000);

export const hasClockGap = (punch: ClockReading): boolean => clockGapMinutes(punch) >= CLOCK_GAP_MINUTES;
