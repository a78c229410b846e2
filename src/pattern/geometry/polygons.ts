import { type Box, cross, cyclic, distance, type Point, type Polygon } from "#pattern/geometry/point.ts";

export interface PolyBox extends Box {
  readonly w: number;
  readonly h: number;
  /** The vertical axis through the middle. */
  readonly ax: number;
}

export function polyBox(points: readonly Point[]): PolyBox {
  let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    x0 = Math.min(x0, x);
    x1 = Math.max(x1, x);
    y0 = Math.min(y0, y);
    y1 = Math.max(y1, y);
  }
  return { x0, y0, x1, y1, w: x1 - x0, h: y1 - y0, ax: (x0 + x1) / 2 };
}

/** Whether two boxes share more than a rim as wide as `slack`. */
export const boxesOverlap = (a: Box, b: Box, slack: number): boolean =>
  Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0) > slack && Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0) > slack;

/** Positive for a polygon that runs clockwise on the sheet. */
export const signedArea = (polygon: Polygon): number =>
  polygon.reduce((sum, point, i) => sum + cross(point, cyclic(polygon, i + 1)), 0) / 2;

/** By the even-odd rule. */
export function inPoly(polygon: Polygon, x: number, y: number): boolean {
  let inside = false;
  for (let i = 0, previous = polygon.length - 1; i < polygon.length; previous = i++) {
    const a = polygon[i]!;
    const b = polygon[previous]!;
    if (a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside;
  }
  return inside;
}

/** Whether the box around a centre, given by its half sizes, lies inside the polygon. It may touch the edge. */
export function rectFits(polygon: Polygon, cx: number, cy: number, halfWidth: number, halfHeight: number): boolean {
  const hw = halfWidth - 1e-6;
  const hh = halfHeight - 1e-6;
  return RIM.every(({ x, y }) => inPoly(polygon, cx + x * hw, cy + y * hh)) && !hasVertexIn(polygon, cx, cy, hw, hh);
}

/** Whether some of that box lies inside the polygon. */
export function touches(polygon: Polygon, cx: number, cy: number, hw: number, hh: number): boolean {
  return (
    inPoly(polygon, cx, cy) ||
    RIM.some(({ x, y }) => inPoly(polygon, cx + x * hw, cy + y * hh)) ||
    hasVertexIn(polygon, cx, cy, hw, hh)
  );
}

/** Whether a box and a polygon have any point in common, edges included. */
export function boxHitsPoly(polygon: Polygon, box: Box): boolean {
  if (polygon.length < 3) return false;
  return (
    inPoly(polygon, (box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2) ||
    inPoly(polygon, box.x0, box.y0) ||
    polygon.some((point, i) => edgeEnters(point, cyclic(polygon, i + 1), box))
  );
}

/** The part of a polygon where `outside`, a linear function of the point, is not positive. */
export function keepInside(polygon: Polygon, outside: (point: Point) => number): Point[] {
  const kept: Point[] = [];
  polygon.forEach((from, i) => {
    const to = cyclic(polygon, i + 1);
    const atFrom = outside(from);
    const atTo = outside(to);
    if (atFrom <= 0) kept.push(from);
    if (atFrom <= 0 === atTo <= 0) return;
    const t = atFrom / (atFrom - atTo);
    kept.push({ x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t });
  });
  return kept;
}

/** Sutherland-Hodgman clipping. */
function clipToConvex(subject: Polygon, clip: Polygon): Polygon {
  const sense = signedArea(clip) >= 0 ? 1 : -1;
  return clip.reduce((rest, a, i) => {
    const b = cyclic(clip, i + 1);
    return keepInside(rest, (p) => -sense * ((b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x)));
  }, subject);
}

const NO_AREA = 0.001;

/**
 * Cuts a hole out of a convex clip. Returns the clip itself if the hole misses it, and `undefined` if the hole covers
 * it. The hole is wound the other way and joined by a bridge of zero width, so both fill rules leave it out.
 */
export function cutOut(clip: Polygon, hole: Polygon): Polygon | undefined {
  const inside = clipToConvex(hole, clip);
  const holeArea = signedArea(inside);
  const clipArea = signedArea(clip);
  if (inside.length < 3 || Math.abs(holeArea) < NO_AREA) return clip;
  if (Math.abs(holeArea) >= Math.abs(clipArea) - NO_AREA) return undefined;

  const wound = holeArea > 0 === clipArea > 0 ? inside.toReversed() : inside;
  let bridge = { from: 0, to: 0, length: Infinity };
  clip.forEach((outer, from) => {
    wound.forEach((inner, to) => {
      const length = distance(outer, inner);
      if (length < bridge.length) bridge = { from, to, length };
    });
  });
  const { from, to } = bridge;
  return withoutSpikes([
    ...clip.slice(0, from + 1),
    ...wound.slice(to),
    ...wound.slice(0, to + 1),
    ...clip.slice(from),
  ]);
}

/**
 * Where a hole reaches the clip's edge, the polygon runs out along that edge and back. That encloses nothing, but a
 * PDF reader paints every pixel that it touches: a hairline across the piece that the hole was cut for.
 */
function withoutSpikes(polygon: Polygon): Polygon {
  const needless = polygon.findIndex(
    (point, i) => Math.abs(signedArea([cyclic(polygon, i - 1), point, cyclic(polygon, i + 1)])) < 1e-7,
  );
  return needless < 0 ? polygon : withoutSpikes(polygon.toSpliced(needless, 1));
}

/** The corners and the middles of the edges of a box with half sizes 1. */
const RIM: readonly Point[] = [-1, 0, 1]
  .flatMap((y) => [-1, 0, 1].map((x) => ({ x, y })))
  .filter(({ x, y }) => x !== 0 || y !== 0);

const hasVertexIn = (polygon: Polygon, cx: number, cy: number, hw: number, hh: number): boolean =>
  polygon.some(({ x, y }) => Math.abs(x - cx) < hw && Math.abs(y - cy) < hh);

/** Liang-Barsky: narrows the stretch of the edge that lies inside each of the box's four sides. */
function edgeEnters(a: Point, b: Point, box: Box): boolean {
  const sides = [
    [a.x - b.x, a.x - box.x0],
    [b.x - a.x, box.x1 - a.x],
    [a.y - b.y, a.y - box.y0],
    [b.y - a.y, box.y1 - a.y],
  ] as const;
  let [enters, leaves] = [0, 1];
  for (const [outward, room] of sides) {
    if (Math.abs(outward) < 1e-12) {
      if (room < 0) return false;
    } else if (outward < 0) enters = Math.max(enters, room / outward);
    else leaves = Math.min(leaves, room / outward);
  }
  return enters <= leaves;
}
