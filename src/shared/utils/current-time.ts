import { DAY_MS, MINUTE_MS } from "#shared/constants/durations.ts";

/** A date with a wrong year is out by more than this, and hardly any till is without a network for as long. */
export const HALF_YEAR_MS = 180 * DAY_MS;

/** What head office told, and how long this program had run then. A change of the computer's clock affects neither. */
let told: { readonly time: number; readonly runningMs: number } | undefined;

/**
 * The present in milliseconds, for whatever is stored, shown or compared with documents. A computer whose battery is
 * empty starts years in the past, so this is never before the time that head office told last.
 */
export const currentTime = (): number => Math.max(Date.now(), headOfficeTime() ?? 0);

/** The present as documents store it. */
export const currentInstant = (): string => new Date(currentTime()).toISOString();

/** The time that head office told last, plus the time that this program has run since. */
export const headOfficeTime = (): number | undefined =>
  told && Math.floor(told.time + performance.now() - told.runningMs);

export function setHeadOfficeTime(time: number): void {
  const expected = headOfficeTime();
  if (expected !== undefined) {
    // Head office has a wrong date if its earlier answers and the computer's clock agree on another one.
    const isConfirmed = Math.abs(expected - Date.now()) < HALF_YEAR_MS;
    if (isConfirmed && Math.abs(time - expected) > HALF_YEAR_MS) return;
    // An answer that took a few seconds must not set the time back.
    if (time <= expected && time > expected - MINUTE_MS) return;
  }
  told = { time, runningMs: performance.now() };
}
