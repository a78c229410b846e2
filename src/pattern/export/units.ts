import type { TappeUnit } from "#shared/constants/patterns.ts";

/** Lengths are held in millimetres. A unit changes only how one is shown or typed. */
const UNITS = {
  mm: { perMm: 1, digits: 0, step: 1 },
  cm: { perMm: 0.1, digits: 1, step: 0.1 },
  in: { perMm: 1 / 25.4, digits: 2, step: 0.125 },
} as const;

export const toUnit = (mm: number, unit: TappeUnit): number => mm * UNITS[unit].perMm;

export const fromUnit = (value: number, unit: TappeUnit): number => value / UNITS[unit].perMm;

/** A slider's step, in the unit. */
export const unitStep = (unit: TappeUnit): number => UNITS[unit].step;

export const unitDigits = (unit: TappeUnit): number => UNITS[unit].digits;

export const unitLabel = (unit: TappeUnit): string => unit;

/** "112.5 cm", "44.10 in", but "40 in". */
export function formatLen(mm: number, unit: TappeUnit, withUnit = true): string {
  const text = toUnit(mm, unit).toFixed(unitDigits(unit)).replace(/\.0+$/, "").replace(/^-0$/, "0");
  return withUnit ? `${text} ${unitLabel(unit)}` : text;
}
