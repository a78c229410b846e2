/*
 * Provides the basic drawing tools of the canvas painters: the bundle of data they pass around,
 * one function that fills and strokes a path, and small builders of paths, points and boxes.
 * Styles are given in pixels even where paths are in millimetres, and `paintPath` makes up the
 * difference.
 */
import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import type { ViewTransform } from "#ui/builder/canvas/view-transform.ts";

export type Context = CanvasRenderingContext2D;

/** What the painting of one frame works with. */
export interface Painting {
  readonly context: Context;
  readonly state: ViewState;
  readonly scene: Scene;
  readonly view: ViewTransform;
}

/** Widths and dashes are in pixels. */
export interface PaintStyle {
  readonly fill?: string;
  readonly edge?: string;
  readonly width?: number;
  readonly dash?: readonly number[];
  readonly round?: boolean;
}

export const DASHED = [6, 4] as const;

/** Fills and outlines a path. `scale` is how many pixels one unit of the path is long. */
export function paintPath(context: Context, path: Path2D, style: PaintStyle, scale = 1): void {
  // The fill colour is set before the save and so remains on the context; callers must set their
  // own before filling.
  if (style.fill) {
    context.fillStyle = style.fill;
    context.fill(path);
  }
  if (!style.edge) return;
  // Keeps dashes and round caps from leaking into the next stroke.
  context.save();
  context.strokeStyle = style.edge;
  context.lineWidth = (style.width ?? 1) / scale;
  // Undoes the zoom of the context: at 2 px per mm, a dash of 6 and 4 px becomes 3 and 2 mm.
  context.setLineDash((style.dash ?? []).map((length) => length / scale));
  if (style.round) context.lineCap = context.lineJoin = "round";
  context.stroke(path);
  context.restore();
}

export function rectPath({ x, y, w, h }: Rect, radius = 0): Path2D {
  const path = new Path2D();
  path.roundRect(x, y, w, h, radius);
  return path;
}

export function circlesPath(centres: readonly Point[], radius: number): Path2D {
  const path = new Path2D();
  for (const { x, y } of centres) {
    // Starts a new subpath at the arc's first point; otherwise a line would join each circle to
    // the one before.
    path.moveTo(x + radius, y);
    path.arc(x, y, radius, 0, 2 * Math.PI);
  }
  return path;
}

/**
 * Many separate lines can be gathered in one path this way and stroked together.
 */
export function addLine(path: Path2D, from: Point, to: Point): void {
  path.moveTo(from.x, from.y);
  path.lineTo(to.x, to.y);
}

export const offset = ({ x, y }: Point, dx: number, dy: number): Point => ({ x: x + dx, y: y + dy });

export const boxAround = ({ x, y }: Point, side: number): Rect => ({
  x: x - side / 2,
  y: y - side / 2,
  w: side,
  h: side,
});

export const centreOf = ({ x, y, w, h }: Rect): Point => ({ x: x + w / 2, y: y + h / 2 });
