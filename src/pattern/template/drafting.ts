import type { Point, Rect } from "#pattern/geometry/point.ts";
import type {
  Dimension,
  Fill,
  Frame,
  Handle,
  Lane,
  SheetPart,
  Solid,
  Stamp,
} from "#pattern/template/built-geometry.ts";
import { codeFieldOfLane } from "#pattern/template/labels.ts";
import type { CompleteParams, PieceGroup } from "#pattern/template/params.ts";

/** The lists that the pieces append to, in the order in which they are built. */
export interface SheetDraft {
  readonly parts: SheetPart[];
  readonly lanes: Lane[];
  readonly stamps: Stamp[];
  readonly fills: Fill[];
  readonly solids: Solid[];
  readonly frames: Frame[];
}

/** A piece's lanes, side by side from its edge inward and numbered from 1. */
export interface LaneSet {
  readonly count: number;
  readonly width: number;
  readonly gap: number;
}

export function laneSetOf(params: CompleteParams, piece: PieceGroup): LaneSet {
  const width = params[`${piece}LaneWidth`];
  return { count: params[`${piece}Lanes`], width, gap: laneGap(params[`${piece}LaneGap`], width) };
}

/** Lanes overlap by half their width at most. */
const laneGap = (gap: number, width: number): number => Math.max(gap, -width / 2);

/** Returns the thickness of the first `count` lanes. */
export const stack = ({ width, gap, count: all }: LaneSet, count = all): number =>
  count > 0 ? count * width + (count - 1) * gap : 0;

/** Returns how far a lane's centre line lies from the piece's edge. */
export const laneCentre = ({ width, gap }: LaneSet, laneNumber: number): number =>
  width / 2 + (laneNumber - 1) * (width + gap);

/** Returns what every numbered lane has. Equally numbered rings share a tile, and so do equally numbered bands. */
export const numberedLane = (idPrefix: string, label: string, family: "ring" | "band", laneNumber: number) => ({
  id: `${idPrefix}.${laneNumber}`,
  label: `${label}, lane ${laneNumber}`,
  linkGroup: `${family}-${laneNumber}`,
  codeField: codeFieldOfLane(laneNumber),
});

export const isOn = (value: number): boolean => Math.round(value) === 1;

export const point = (x: number, y: number): Point => ({ x, y });

/** Clockwise from the top-left corner. */
export const cornersOf = ({ x, y, w, h }: Rect): Point[] => [
  point(x, y),
  point(x + w, y),
  point(x + w, y + h),
  point(x, y + h),
];

/** Returns the rectangle between these edges, or `null` unless both sides are longer than `minSide`. */
export const spaceBetween = (left: number, top: number, right: number, bottom: number, minSide: number): Rect | null =>
  right - left > minSide && bottom - top > minSide ? { x: left, y: top, w: right - left, h: bottom - top } : null;

export const handle = (
  id: string,
  label: string,
  axis: Handle["axis"],
  at: Point,
  paramKey: keyof CompleteParams,
  factor: number,
): Handle => ({ id, label, at, axis, paramKey, factor });

export const dimension = (from: Point, to: Point, offset: number, label: string): Dimension => ({
  from,
  to,
  offset,
  label,
});

/** Measures one side of a rectangle, from left to right or from top to bottom. */
export function sideDimension(
  { x, y, w, h }: Rect,
  side: "top" | "bottom" | "left" | "right",
  offset: number,
  label: string,
): Dimension {
  const from = point(side === "right" ? x + w : x, side === "bottom" ? y + h : y);
  const to = point(side === "left" ? x : x + w, side === "top" ? y : y + h);
  return dimension(from, to, offset, label);
}
