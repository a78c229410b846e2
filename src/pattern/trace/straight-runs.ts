import { cross, cyclic, type Point, type Polygon } from "#pattern/geometry/point.ts";

/*
 * A stretch of an outline is straight when it does not step in all four directions, and the line through any two of
 * its points passes within one pixel of every point between them. Indexes run on past the end of the closed outline.
 */

/** The directions from the start of a stretch in which it may still end. Zero vectors allow all. */
interface Cone {
  low: Point;
  high: Point;
}

const ALL_DIRECTIONS = 0b1111;
const SQUARE = [-1, 1].flatMap((x) => [-1, 1].map((y) => ({ x, y })));

export const minus = (a: Point, b: Point): Point => ({ x: a.x - b.x, y: a.y - b.y });

/** For each point, the index of the farthest point that one edge of a polygon may reach from it. */
export function edgeReaches(outline: Polygon): number[] {
  const count = outline.length;
  const runs = runLengths(outline);
  const ends = outline.map((_, start) => straightEnd(outline, runs, start));
  // A stretch is only straight as far as those that start inside it are. The second round carries that over the seam.
  let limit = Infinity;
  for (let round = 0; round < 2; round++) {
    for (let i = count - 1; i >= 0; i--) ends[i] = limit = Math.min(limit, ends[i]!);
    limit += count;
  }
  // An edge must stay straight when it is lengthened by one point at each end, or corners would be cut.
  return ends.map((_, i) => {
    const end = i === 0 ? ends[count - 1]! - count : ends[i - 1]!;
    return Math.max(i + 1, Math.min(end - 1, i + count - 3));
  });
}

/** How many steps lead from each point to the next turn. The first point is a turn. */
function runLengths(outline: Polygon): Int32Array {
  const runs = new Int32Array(outline.length).fill(1);
  for (let i = outline.length - 2; i >= 0; i--) {
    const point = outline[i]!;
    const afterNext = cyclic(outline, i + 2);
    if (point.x === afterNext.x || point.y === afterNext.y) runs[i] = runs[i + 1]! + 1;
  }
  return runs;
}

function straightEnd(outline: Polygon, runs: Int32Array, start: number): number {
  const cone: Cone = { low: { x: 0, y: 0 }, high: { x: 0, y: 0 } };
  let directions = 0;
  for (let at = start; ;) {
    const point = outline[at % outline.length]!;
    const step = minus(outline[(at + 1) % outline.length]!, point);
    directions |= 1 << (step.x === 0 ? 2 + step.y : 1 + step.x);
    if (directions === ALL_DIRECTIONS) return at;
    const offset = minus(point, outline[start]!);
    narrow(cone, offset);
    const run = runs[at % outline.length]!;
    const allowed = Math.min(
      stepsWhilePositive(cross(cone.low, offset), cross(cone.low, step)),
      stepsWhilePositive(cross(offset, cone.high), cross(step, cone.high)),
    );
    if (allowed < run) return at + Math.max(0, allowed);
    at += run;
  }
}

const stepsWhilePositive = (value: number, change: number): number =>
  change < 0 ? Math.floor(value / -change) : Infinity;

/** Keeps the directions that pass within one pixel of the offset. */
function narrow(cone: Cone, offset: Point): void {
  if (Math.abs(offset.x) <= 1 && Math.abs(offset.y) <= 1) return;
  let low = offset;
  let high = offset;
  for (const side of SQUARE) {
    const corner = minus(offset, side);
    if (cross(low, corner) < 0) low = corner;
    if (cross(high, corner) > 0) high = corner;
  }
  if (cross(cone.low, low) >= 0) cone.low = low;
  if (cross(cone.high, high) <= 0) cone.high = high;
}
