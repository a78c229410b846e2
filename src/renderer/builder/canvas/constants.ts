import { fromUnit } from "#pattern/export/units.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";

/** The rulers' thickness in pixels. They lie along the top and the left edge in both directions. */
export const RULER = 22;

export const FONT_EN =
  '11px Bahnschrift, "Segoe UI Variable Text", "Segoe UI", "Vazirmatn Variable", system-ui, sans-serif';
export const FONT_FA = '11px "Vazirmatn Variable", Vazirmatn, "Segoe UI", system-ui, sans-serif';

/* These are drawn on the paper, which is white in both themes. */
/** What is selected, picked or about to be dropped on; knobs and dimensions. */
export const TEAL = "#2c3fb0";
/** What is linked with it, and what is locked. */
export const AMBER = "#d97706";
/** A sheet that is too small. */
export const WARN = "#dc2626";

/** Gives a colour of the form "#rrggbb" an opacity. */
export function hexA(colour: string, opacity: number): string {
  const channels = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));
  return `rgba(${channels.join(",")},${opacity})`;
}

/** The scale's limits, in pixels per millimetre. */
export const MIN_S = 0.05;
export const MAX_S = 80;

/** How near, in pixels, a mouse or pen and a finger must be to take a knob. */
export const HANDLE_HIT = 12;
export const TOUCH_HIT = 22;

/** A press that moves more pixels than this is a drag. */
export const DRAG_THRESHOLD = 4;

interface RulerStep {
  /** In the unit. */
  readonly major: number;
  /** Divisions between two major marks. */
  readonly minor: number;
}

const steps = (majors: readonly number[], minors: readonly number[]): RulerStep[] =>
  majors.map((major, index) => ({ major, minor: minors[index] ?? 5 }));

const METRIC_MINORS = [1, 2, 5, 5, 2, 5, 5, 2, 5, 5, 2];

const STEPS: Readonly<Record<TappeUnit, readonly RulerStep[]>> = {
  mm: steps([1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000], METRIC_MINORS),
  cm: steps([0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 50, 100, 200], METRIC_MINORS),
  in: steps([1 / 16, 1 / 8, 1 / 4, 1 / 2, 1, 2, 5, 10, 20, 50, 100], [1, 2, 2, 2, 8, 4, 5, 5, 2, 5, 5]),
};

const MIN_MAJOR_PX = 64;

/** Returns the smallest step that leaves room for its labels at `scale` pixels per millimetre. */
export const rulerStep = (scale: number, unit: TappeUnit): RulerStep =>
  STEPS[unit].find(({ major }) => fromUnit(major, unit) * scale >= MIN_MAJOR_PX) ?? STEPS[unit].at(-1)!;
