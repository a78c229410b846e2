import { PARAM_BY_KEY, type ParamMap } from "#pattern/template/params.ts";
import { maxPocketInset, POCKET_INSET } from "#pattern/template/pocket-inset.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { clamp } from "#ui/builder/canvas/view-transform.ts";
import { snapStepMm } from "#ui/builder/units.ts";

const SHEET_STEP_MM = { mm: 10, cm: 10, in: 6.35 } as const;

export const sheetStepMm = (unit: TappeUnit, fine: boolean): number =>
  fine ? snapStepMm(unit, true) : SHEET_STEP_MM[unit];

export const isCount = (key: string): boolean => PARAM_BY_KEY.get(key)?.kind === "count";

/** Rounds to the step, or a count to a whole number, within the parameter's range. */
export function snapParam(key: string, raw: number, step: number): number {
  const { min = -Infinity, max = Infinity } = PARAM_BY_KEY.get(key) ?? {};
  const size = isCount(key) ? 1 : step;
  return Math.round(clamp(Math.round(raw / size) * size, min, max) * 1000) / 1000;
}

/**
 * Like `snapParam`, but the pocket is also drawn to touching the yoke and to lying fully inside it, from `magnetMm`
 * away. Fully inside is stored as the parameter's greatest value, which keeps that meaning when the cap changes.
 */
export function snapKnob(key: string, raw: number, step: number, params: ParamMap, magnetMm: number): number {
  const value = snapParam(key, raw, step);
  if (key !== POCKET_INSET) return value;
  const deepest = maxPocketInset(params);
  const inset = Math.min(value, deepest);
  if (inset === 0 || Math.abs(inset) < magnetMm) return 0;
  return inset === deepest || deepest - inset < magnetMm ? snapParam(key, Infinity, step) : inset;
}
