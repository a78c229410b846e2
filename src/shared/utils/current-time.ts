import { DAY_MS, MINUTE_MS } from "#shared/constants/durations.ts";

/** What time it was when this computer's clock showed `clock`, both in milliseconds. They differ while that is wrong. */
export interface ClockReading {
  readonly time: number;
  readonly clock: number;
}

const TOLERANCE_MS = 5 * MINUTE_MS;
/** A clock that has moved on by more was given a wrong year: hardly any till is off for as long. */
const LONGEST_PAUSE_MS = 180 * DAY_MS;

interface CountedReading extends ClockReading {
  /** How long this program had run then. */
  readonly runningMs: number;
  /** Present while only the clock has told the time: somebody may still set it back as far as this. */
  readonly earliest?: number | undefined;
}

let latest: CountedReading | undefined;

/** From now on the time is counted from this reading. */
export function countFrom(reading: ClockReading, earliest?: number): void {
  latest = { ...reading, runningMs: performance.now(), earliest };
}

export const readClock = (): ClockReading => ({ time: currentTime(), clock: Date.now() });

/**
 * The present in milliseconds, for whatever is stored, shown or compared with documents. `src/main/terminal/README.md`
 * tells where it comes from.
 */
export const currentTime = (): number => timeByClock() ?? timeByRunning() ?? Date.now();

/** The present as documents store it. */
export const currentInstant = (): string => new Date(currentTime()).toISOString();

/** The present by this computer's clock. `undefined` if that was lost, or set to a time that cannot be. */
export function timeByClock(): number | undefined {
  const clock = Date.now();
  const least = timeByRunning();
  // In the second case somebody has put a wrong clock right.
  if (!latest || least === undefined || isSameTime(clock, least)) return clock;
  return timeSince(latest, latest.earliest ?? least);
}

/** Whether nobody has borne out this computer's clock since the start. It may have been set, or have stood still, before. */
export const isToldByClockAlone = (): boolean => latest?.earliest !== undefined;

/** Whether that clock may have been set ahead while the till was off. */
export const mayBeAheadOf = (time: number): boolean =>
  latest?.earliest !== undefined && time > latest.earliest - TOLERANCE_MS && time < currentTime();

/** Continues from a reading of before the program started. Returns false if this computer has lost its clock since. */
export function resumeFrom(reading: ClockReading): boolean {
  const time = timeSince(reading, reading.time);
  if (time === undefined) countFrom(reading);
  else countFrom({ time, clock: Date.now() }, reading.time);
  return time !== undefined;
}

/** Counts by how far the clock has moved since the reading, or else believes what it shows. */
function timeSince(reading: ClockReading, least: number): number | undefined {
  const clock = Date.now();
  const moved = reading.time + clock - reading.clock;
  return [moved, clock].find((time) => time > least - TOLERANCE_MS && time < least + LONGEST_PAUSE_MS);
}

/** The time of the latest reading, plus the time that this program has run since. */
export const timeByRunning = (): number | undefined =>
  latest && Math.floor(latest.time + performance.now() - latest.runningMs);

export const isSameTime = (one: number, other: number): boolean => Math.abs(one - other) <= TOLERANCE_MS;
