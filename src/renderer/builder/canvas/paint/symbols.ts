/*
 * Paints knobs, badges, padlock buttons and dimension lines at a fixed size in screen pixels. The
 * first three take a screen position, and draw their details around a shifted origin between save
 * and restore. Dimensions start from sheet millimetres instead, and are converted by the view
 * before any pixel distance is added.
 */
import { direction, distance, moved, type Point, type Rect } from "#pattern/geometry/point.ts";
import type { Dimension } from "#pattern/template/built-geometry.ts";
import { AMBER, FONT_EN, TEAL } from "#ui/builder/canvas/constants.ts";
import { accent, LABEL, LOCKED, white } from "#ui/builder/canvas/paint/palette.ts";
import {
  addLine,
  centreOf,
  circlesPath,
  type Context,
  offset,
  type Painting,
  paintPath,
  rectPath,
} from "#ui/builder/canvas/paint/pen.ts";
import { pillAvoid } from "#ui/builder/canvas/paint/pills.ts";
import { toScreen } from "#ui/builder/canvas/view-transform.ts";
import { formatLen } from "#ui/builder/units.ts";

/* Small drawings whose size does not change with the zoom. */

type KnobState = "ghost" | "idle" | "hover" | "active";

const ORIGIN = { x: 0, y: 0 };
const KNOBS = {
  ghost: { radius: 5, fill: white(0.85) },
  idle: { radius: 6.5, fill: "#fff" },
  hover: { radius: 8.5, fill: TEAL },
  active: { radius: 8.5, fill: TEAL },
} as const;
const DOUBLE_ARROW = "M-4.5 0H4.5M-2.4 -2.4L-4.5 0L-2.4 2.4M2.4 -2.4L4.5 0L2.4 2.4";
const SHACKLE = "M-3 -1V-3a3 3 0 0 1 6 0V-1";
/**
 * The right end stops at (2.8, -5), clear of the lock's body, whose top is at y -1. In the closed
 * shape both legs reach it.
 */
const OPEN_SHACKLE = "M-3 -1V-4a3 3 0 0 1 5.8 -1";

export function drawKnob(context: Context, at: Point, state: KnobState, axis?: "x" | "y"): void {
  const { radius, fill } = KNOBS[state];
  const lit = state === "hover" || state === "active";
  const disc = circlesPath([ORIGIN], radius);
  context.save();
  context.translate(at.x, at.y);
  if (lit) paintPath(context, circlesPath([ORIGIN], radius + 5), { fill: accent(0.16) });
  if (state !== "ghost") Object.assign(context, { shadowColor: "rgba(0,0,0,.25)", shadowBlur: 4, shadowOffsetY: 1 });
  paintPath(context, disc, { fill });
  // The shadow belongs to the fill alone; left on, the outline would cast a second one.
  context.shadowColor = "transparent";
  paintPath(context, disc, state === "ghost" ? { edge: accent(0.55), width: 1.5 } : { edge: TEAL, width: 2 });
  if (axis === "y") context.rotate(Math.PI / 2);
  if (lit && axis) paintPath(context, new Path2D(DOUBLE_ARROW), { edge: "#fff", width: 1.6, round: true });
  context.restore();
}

/** Without a text it shows a chain link. */
export function drawBadge(context: Context, at: Point, colour: string, text?: string): void {
  context.save();
  context.translate(at.x, at.y);
  paintPath(context, circlesPath([ORIGIN], 9), { fill: colour, edge: "#fff", width: 1.5 });
  if (text) {
    Object.assign(context, { font: `700 ${FONT_EN}`, fillStyle: "#fff", textAlign: "center", direction: "ltr" });
    context.fillText(text, 0, 0.5);
  } else {
    context.rotate(-Math.PI / 4);
    // Two capsules, from -5.4 to 1.2 and from -1.2 to 5.4, overlap by 2.4 px around the centre and
    // so read as linked.
    for (const x of [-5.4, -1.2]) {
      paintPath(context, rectPath({ x, y: -2.3, w: 6.6, h: 4.6 }, 2.3), { edge: "#fff", width: 1.5 });
    }
  }
  context.restore();
}

/** Draws a padlock button beside a pill, and returns its box. */
export function lockButton(context: Context, beside: Rect, locked: boolean): Rect {
  // Whole pixels plus a half keep the thin border sharp: beside a pill at x 100 that is 60 wide,
  // the button starts at 164.5.
  const box = { x: Math.round(beside.x + beside.w + 4) + 0.5, y: Math.round(beside.y) + 0.5, w: 22, h: 18 };
  const face = locked ? { fill: "#fff3dc", edge: AMBER } : { fill: white(0.9), edge: "rgba(0,0,0,.18)" };
  const glyph = locked ? LOCKED : "#6b7280";
  const { x, y } = centreOf(box);
  paintPath(context, rectPath(box, 5), face);
  context.save();
  context.translate(x, y + 0.5);
  paintPath(context, new Path2D(locked ? SHACKLE : OPEN_SHACKLE), { edge: glyph, width: 1.6, round: true });
  paintPath(context, rectPath({ x: -5, y: -1, w: 10, h: 7 }, 1.5), { fill: glyph });
  context.restore();
  return box;
}

export function drawDimension(painting: Painting, dimension: Dimension, placed: Rect[], colour = TEAL): void {
  const { context, view, scene } = painting;
  const along = direction(dimension.from, dimension.to);
  // A quarter turn of the measured direction: for a line running right, (1, 0), it is (0, 1), so a
  // positive offset lies towards larger y. Swapping from and to puts the dimension on the other
  // side.
  const normal = { x: -along.y, y: along.x };
  const lines = new Path2D();
  const markEnd = (measured: Point): Point => {
    const start = toScreen(view, measured);
    const end = toScreen(view, moved(measured, normal, dimension.offset));
    const outward = direction(start, end);
    // The extension line leaves 2 px free at the measured point and runs 4 px past the dimension
    // line: for an offset of 20 px it goes from 2 to 24. Below 2 px there is no room for it, and
    // only the slash is drawn.
    if (distance(start, end) >= 2) addLine(lines, moved(start, outward, 2), moved(end, outward, 4));
    addLine(lines, offset(end, -3.5, 3.5), offset(end, 3.5, -3.5));
    return end;
  };
  // Each call also adds its strokes to lines, so both must run before the path is painted.
  const [from, to] = [markEnd(dimension.from), markEnd(dimension.to)];
  addLine(lines, from, to);
  paintPath(context, lines, { edge: colour });

  // Measured on the sheet, not on the screen, so zooming cannot change the number.
  const length = formatLen(distance(dimension.from, dimension.to), scene.data.unit);
  const text = dimension.label ? `${dimension.label}  ${length}` : length;
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
  pillAvoid(context, text, middle, { align: "center", colour: LABEL, border: accent(0.45) }, placed);
}
