import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { leftNormal } from "#pattern/geometry/offsets.ts";
import {
  cyclic,
  direction,
  distance,
  dot,
  moved,
  type Point,
  type Polygon,
  type Rect,
} from "#pattern/geometry/point.ts";
import { inPoly } from "#pattern/geometry/polygons.ts";
import type { Frame, Lane } from "#pattern/template/built-geometry.ts";

type LaneShape = Pick<Lane, "path" | "closed" | "width">;

/** Just above 0, so that a lane or a stamp under the pointer wins over the fill behind it. */
const FILL_SCORE = 0.0001;
/** A sharp corner of a band sticks out by at most half its width divided by this. */
const MIN_MITRE_COSINE = 0.3;

/** Returns the item under a point, or the nearest one within the tolerance. On a tie the first wins. */
export function hitItem(items: readonly SheetItem[], point: Point, tolerance: number): SheetItem | undefined {
  let best: SheetItem | undefined;
  let bestScore = Infinity;
  for (const item of items) {
    const score = scoreOf(item, point);
    if (score <= tolerance && score < bestScore) [best, bestScore] = [item, score];
  }
  return best;
}

export const frameOfPart = (frames: readonly Frame[], partId: string): Frame | undefined =>
  frames.find(({ partIds }) => partIds.includes(partId));

/** Returns the smallest frame under a point. */
export const frameAt = (
  frames: readonly Frame[],
  point: Point,
  accept: (frame: Frame) => boolean = () => true,
): Frame | undefined =>
  frames
    .filter((frame) => inRect(point, frame.outer) && accept(frame))
    .sort((a, b) => a.outer.w * a.outer.h - b.outer.w * b.outer.h)[0];

export const pointInPoly = (point: Point, polygon: Polygon): boolean => inPoly(polygon, point.x, point.y);

export const inRect = ({ x, y }: Point, rect: Rect, margin = 0): boolean =>
  x >= rect.x - margin && x <= rect.x + rect.w + margin && y >= rect.y - margin && y <= rect.y + rect.h + margin;

export const laneMid = (lane: LaneShape): Point => laneAt(lane, 0.5);

/** Returns the point at a fraction of a lane's length. */
export function laneAt(lane: LaneShape, fraction: number): Point {
  const segments = segmentsOf(lane);
  let remaining = segments.reduce((length, [from, to]) => length + distance(from, to), 0) * fraction;
  for (const [from, to] of segments) {
    if (remaining <= distance(from, to)) return moved(from, direction(from, to), remaining);
    remaining -= distance(from, to);
  }
  return cyclic(lane.path, 0);
}

/** Returns one edge of a lane's band in path order, then the other in reverse. For a closed lane each edge is a ring. */
export function bandPolygon({ path, closed, width }: LaneShape): Point[] {
  const rightNormal = (segment: number) => {
    const start = closed ? segment : Math.max(0, Math.min(path.length - 2, segment));
    return leftNormal(cyclic(path, start + 1), cyclic(path, start));
  };
  const edge = (side: 1 | -1) =>
    path.map((point, index) => {
      const arriving = rightNormal(index - 1);
      const mitre = direction({ x: 0, y: 0 }, moved(arriving, rightNormal(index), 1));
      return moved(point, mitre, (side * width) / 2 / Math.max(MIN_MITRE_COSINE, dot(mitre, arriving)));
    });
  return [...edge(1), ...edge(-1).reverse()];
}

function scoreOf(item: SheetItem, point: Point): number {
  if (item.kind === "lane") return distToLane(point, item.lane) - item.lane.width / 2;
  if (item.kind === "stamp")
    return Math.min(...item.stamp.at.map((centre) => distance(point, centre))) - item.stamp.size / 2;
  return pointInPoly(point, item.fill.area) ? FILL_SCORE : Infinity;
}

const distToLane = (point: Point, lane: LaneShape) =>
  Math.min(...segmentsOf(lane).map(([from, to]) => distSeg(point, from, to)));

function distSeg(point: Point, from: Point, to: Point): number {
  const along = direction(from, to);
  const travel = dot({ x: point.x - from.x, y: point.y - from.y }, along);
  return distance(point, moved(from, along, Math.max(0, Math.min(distance(from, to), travel))));
}

const segmentsOf = ({ path, closed }: LaneShape) =>
  (closed ? path : path.slice(0, -1)).map((from, index) => [from, cyclic(path, index + 1)] as const);
