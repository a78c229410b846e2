import { formatLen as formatPlainLen } from "#pattern/export/units.ts";
import { ltr, t } from "#pattern/strings/lookup.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";

/* Lengths in the interface language. The conversions are in `#pattern/export/units.ts`. */

const SNAP_STEP_MM = { mm: 1, cm: 5, in: 3.175 } as const;

/** How far an arrow key moves a size, and the grid that a drag snaps to. */
export const snapStepMm = (unit: TappeUnit, fine = false): number =>
  fine ? Math.max(0.1, SNAP_STEP_MM[unit] / 10) : SNAP_STEP_MM[unit];

export const unitLabel = (unit: TappeUnit): string => t(`unit.${unit}`);

/** A length without its unit. */
export const fmt = (mm: number, unit: TappeUnit): string => formatPlainLen(mm, unit, false);

export const formatLen = (mm: number, unit: TappeUnit, withUnit = true): string =>
  withUnit ? `${ltr(fmt(mm, unit))} ${unitLabel(unit)}` : fmt(mm, unit);

export const sizeText = (width: number, height: number, unit: TappeUnit): string =>
  ltr(`${fmt(width, unit)} × ${fmt(height, unit)}`);

/** At most `decimals` decimals, and no trailing zeros. */
export const trim = (value: number, decimals = 2): string => String(Number(value.toFixed(decimals)));
