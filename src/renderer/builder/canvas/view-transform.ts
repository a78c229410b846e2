import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import { MAX_S, MIN_S, RULER } from "#ui/builder/canvas/constants.ts";

/** A sheet point (x, y) in millimetres is shown at (ox + x s, oy + y s) in pixels from the canvas's corner. */
export interface ViewTransform {
  readonly s: number;
  readonly ox: number;
  readonly oy: number;
}

export const toScreen = ({ s, ox, oy }: ViewTransform, { x, y }: Point): Point => ({ x: ox + x * s, y: oy + y * s });

export const toSheet = ({ s, ox, oy }: ViewTransform, { x, y }: Point): Point => ({ x: (x - ox) / s, y: (y - oy) / s });

export const onRuler = ({ x, y }: Point): boolean => x < RULER || y < RULER;

export const isInView = (point: Point, { width, height }: Size): boolean =>
  !onRuler(point) && point.x <= width && point.y <= height;

export const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(max, value));

/** Centres a rectangle of the sheet in what the rulers and a margin leave of the canvas. */
export function viewFor(rect: Rect, canvas: Size, margin: number): ViewTransform {
  const width = canvas.width - RULER - 2 * margin;
  const height = canvas.height - RULER - 2 * margin;
  const s = clamp(Math.min(width / rect.w, height / rect.h), MIN_S, MAX_S);
  return {
    s,
    ox: RULER + margin + (width - rect.w * s) / 2 - rect.x * s,
    oy: RULER + margin + (height - rect.h * s) / 2 - rect.y * s,
  };
}

/** The sheet point under `about` stays there. */
export function zoomed(view: ViewTransform, about: Point, factor: number): ViewTransform {
  const s = clamp(view.s * factor, MIN_S, MAX_S);
  const ratio = s / view.s;
  return { s, ox: about.x - (about.x - view.ox) * ratio, oy: about.y - (about.y - view.oy) * ratio };
}
