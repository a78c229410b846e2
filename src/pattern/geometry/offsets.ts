import { cross, cyclic, direction, distance, dot, moved, type Point, type Polygon } from "#pattern/geometry/point.ts";

/** The band around one segment: left of its start, left of its end, right of its end, right of its start. */
export type Quad = readonly [Point, Point, Point, Point];

/** Points to the left of the direction of travel: up for a segment that runs to the right. */
export function leftNormal(a: Point, b: Point): Point {
  const along = direction(a, b);
  return { x: along.y, y: -along.x };
}

/** Moving a vertex by this vector moves both its segments sideways by 1. At a hairpin its length is kept below 10. */
export function mitreOf(before: Point, after: Point): Point {
  const divisor = Math.max(1 + dot(before, after), 0.02);
  return { x: (before.x + after.x) / divisor, y: (before.y + after.y) / divisor };
}

export function mitreVectors(points: readonly Point[], closed: boolean): Point[] {
  if (points.length < 2) return points.map(() => ({ x: 0, y: 0 }));
  const normals = segmentStarts(points, closed).map((start, i) => leftNormal(start, cyclic(points, i + 1)));
  const normalAt = (i: number) => cyclic(normals, closed ? i : Math.min(Math.max(i, 0), normals.length - 1));
  return points.map((_, i) => mitreOf(normalAt(i - 1), normalAt(i)));
}

export function mitreQuads(points: readonly Point[], closed: boolean, width: number): Quad[] {
  const left = offsetPolyline(points, width / 2, "left", closed);
  const right = offsetPolyline(points, width / 2, "right", closed);
  return segmentStarts(points, closed).map((_, i) => [left[i]!, cyclic(left, i + 1), cyclic(right, i + 1), right[i]!]);
}

export function offsetPolyline(points: readonly Point[], by: number, side: "left" | "right", closed: boolean): Point[] {
  return mitreVectors(points, closed).map((mitre, i) => moved(points[i]!, mitre, side === "left" ? by : -by));
}

/** An open polyline moved to its left. Null when a side has no length, is parallel to the next, or folds over. */
export function offsetExact(points: readonly Point[], by: number): Point[] | null {
  const sides = offsetSides(points, false, by);
  const last = sides?.at(-1);
  if (!sides || !last) return null;
  const result = [sides[0]!.start];
  for (let i = 1; i < sides.length; i++) {
    const corner = intersection(sides[i - 1]!, sides[i]!, 1e-9);
    if (!corner) return null;
    result.push(corner);
  }
  result.push(moved(last.start, last.along, last.length));
  return keepsItsSides(result, sides) ? result : null;
}

/** A polygon moved to its right, which is inward when it runs clockwise. Null when a side has no length or folds over. */
export function offsetClosed(polygon: Polygon, by: number): Point[] | null {
  const sides = offsetSides(polygon, true, -by);
  if (!sides) return null;
  const result = sides.map((side, i) => intersection(cyclic(sides, i - 1), side, 1e-7) ?? side.start);
  return keepsItsSides(result, sides) ? result : null;
}

interface Side {
  readonly start: Point;
  readonly along: Point;
  readonly length: number;
}

const segmentStarts = (points: readonly Point[], closed: boolean) => (closed ? points : points.slice(0, -1));

function offsetSides(points: readonly Point[], closed: boolean, toTheLeft: number): Side[] | null {
  const sides = segmentStarts(points, closed).map((from, i) => {
    const to = cyclic(points, i + 1);
    return {
      start: moved(from, leftNormal(from, to), toTheLeft),
      along: direction(from, to),
      length: distance(from, to),
    };
  });
  return sides.some(({ length }) => length < 1e-9) ? null : sides;
}

function intersection(a: Side, b: Side, parallelBelow: number): Point | undefined {
  const sine = cross(a.along, b.along);
  if (Math.abs(sine) < parallelBelow) return undefined;
  return moved(a.start, a.along, cross(moved(b.start, a.start, -1), b.along) / sine);
}

/** Every side must still run forward, by more than a millimetre. */
const keepsItsSides = (result: readonly Point[], sides: readonly Side[]): boolean =>
  sides.every(({ along }, i) => dot(moved(cyclic(result, i + 1), result[i]!, -1), along) > 1);
