import { DAY_MS, MINUTE_MS } from "#shared/constants/durations.ts";

/** What time it was when this computer's clock showed `clock`, both in milliseconds. They differ while that is wrong. */
export interface ClockReading {
  readonly time: number;
  readonly clock: number;
}

const TOLERANCE_MS = 5 * MINUTE_MS;
/** A clock that has moved on by more was given a wrong year: hardly any till is off for as long. */
const LONGEST_PAUSE_MS = 180 * DAY_MS;

/** The latest reading, and how long this program had run then. */
let latest: (ClockReading & { readonly runningMs: number }) | undefined;

/** From now on the time is counted from this reading. */
export function countFrom(reading: ClockReading): void {
  latest = { ...reading, runningMs: performance.now() };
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
  // The second case is a wrong clock that somebody has put right.
  if (!latest || least === undefined || isSameTime(clock, least)) return clock;
  const moved = latest.time + clock - latest.clock;
  return [moved, clock].find((time) => time > least - TOLERANCE_MS && time < least + LONGEST_PAUSE_MS);
}

/** The time of the latest reading, plus the time that this program has run since. */
export const timeByRunning = (): number | undefined =>
  latest && Math.floor(latest.time + performance.now() - latest.runningMs);

export const isSameTime = (one: number, other: number): boolean => Math.abs(one - other) <= TOLERANCE_MS;
