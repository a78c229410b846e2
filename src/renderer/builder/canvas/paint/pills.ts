import type { Point, Rect } from "#pattern/geometry/point.ts";
import { isRtl } from "#pattern/strings/lookup.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";
import { font, white } from "#ui/builder/canvas/paint/palette.ts";
import { type Context, paintPath, rectPath } from "#ui/builder/canvas/paint/pen.ts";
import { fmt, unitLabel } from "#ui/builder/units.ts";

const HEIGHT = 18;
const PADDING = 6;
const CLEARANCE = 2;
const OFFSETS_TO_TRY = [0, -20, 20, -40, 40, -60, 60];

export interface PillStyle {
  /** Which part of the pill lies at the given point. Vertically it is always the middle. */
  readonly align?: "left" | "center" | "right";
  readonly bold?: boolean;
  readonly colour?: string;
  readonly background?: string;
  readonly border?: string;
}

export const solidPill = (background: string): PillStyle => ({ bold: true, colour: "#fff", background });

/** Draws a text in a rounded box, and returns the box. */
export function pill(context: Context, text: string, at: Point, style: PillStyle = {}): Rect {
  const box = measure(context, text, at, style);
  const [x, y] = [Math.round(box.x), Math.round(box.y)];
  paintPath(context, rectPath({ x: x + 0.5, y: y + 0.5, w: Math.round(box.w), h: HEIGHT }, 5), {
    fill: style.background ?? white(0.96),
    edge: style.border ?? "rgba(0,0,0,.12)",
  });
  context.fillStyle = style.colour ?? "#1f2933";
  context.textAlign = "left";
  context.fillText(text, x + PADDING, y + HEIGHT / 2 + 1);
  return box;
}

/** Moves the pill up or down to avoid those in `placed`, or skips it if there is no room. Adds it to `placed`. */
export function pillAvoid(context: Context, text: string, at: Point, style: PillStyle, placed: Rect[]): Rect | null {
  const box = measure(context, text, at, style);
  const freeOffset = OFFSETS_TO_TRY.find((dy) => !placed.some((other) => hit({ ...box, y: box.y + dy }, other)));
  if (freeOffset === undefined) return null;
  const drawn = pill(context, text, { x: at.x, y: at.y + freeOffset }, style);
  placed.push(drawn);
  return drawn;
}

/** The placeholders of a size. Canvas text ignores direction isolates: in Persian, height first reads as width first. */
export function sizeVars({ width, height }: Size, unit: TappeUnit): { wh: string; u: string } {
  const sides = isRtl() ? [height, width] : [width, height];
  return { wh: sides.map((side) => fmt(side, unit)).join(" × "), u: unitLabel(unit) };
}

export const joinParts = (...parts: readonly (string | false | undefined)[]): string =>
  parts.filter(Boolean).join("  ·  ");

function measure(context: Context, text: string, { x, y }: Point, { align = "left", bold }: PillStyle): Rect {
  context.font = font(bold ? 600 : 400);
  const w = context.measureText(text).width + 2 * PADDING;
  return { x: x - { left: 0, center: w / 2, right: w }[align], y: y - HEIGHT / 2, w, h: HEIGHT };
}

const hit = (a: Rect, b: Rect): boolean =>
  a.x < b.x + b.w + CLEARANCE &&
  b.x < a.x + a.w + CLEARANCE &&
  a.y < b.y + b.h + CLEARANCE &&
  b.y < a.y + a.h + CLEARANCE;
