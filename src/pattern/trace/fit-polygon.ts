import { cyclic, dot, moved, type Point, type Polygon } from "#pattern/geometry/point.ts";
import { edgeReaches, minus } from "#pattern/trace/straight-runs.ts";

/** The mean of a stretch of points, and their variances and covariance. */
interface Spread {
  readonly centre: Point;
  readonly xx: number;
  readonly xy: number;
  readonly yy: number;
}

type SpreadOf = (from: number, to: number) => Spread;

interface Line {
  readonly through: Point;
  readonly normal: Point;
}

/** How far a vertex may leave its pixel corner, across and down. */
const MAX_SHIFT = 0.5;
/** A faint pull towards the pixel corner, which decides where two edges are parallel. */
const PULL = 1e-6;

/** The polygon with the fewest edges that follows the outline, and of those the one that follows it most closely. */
export function fitPolygon(found: Polygon): Polygon {
  const { outline, reaches } = startedAtVertex(found);
  const spreadOf = spreadsAlong(outline);
  const stops = bestStops(outline, reaches, spreadOf);
  const lines = stops.map((from, i) => bestLine(spreadOf(from, stops[i + 1] ?? outline.length)));
  return stops.map((stop, i) => nearestToBoth(outline[stop]!, [cyclic(lines, i - 1), lines[i]!]));
}

/** The first point always becomes a vertex. A trial finds one that is needed anyway, halfway round. */
function startedAtVertex(outline: Polygon): { outline: Polygon; reaches: number[] } {
  const reaches = edgeReaches(outline);
  const trial = bestStops(outline, reaches, spreadsAlong(outline));
  const start = trial[trial.length >> 1]!;
  const wrapped = reaches.slice(0, start).map((reach) => reach + outline.length);
  return {
    outline: [...outline.slice(start), ...outline.slice(0, start)],
    reaches: [...reaches.slice(start), ...wrapped].map((reach) => reach - start),
  };
}

/** Running sums give the spread of any stretch at once. */
function spreadsAlong(outline: Polygon): SpreadOf {
  const origin = outline[0]!;
  const offsets = [...outline, origin].map((point) => minus(point, origin));
  const meanOf = (term: (offset: Point) => number) => {
    const sums = new Float64Array(offsets.length + 1);
    for (let i = 0; i < offsets.length; i++) sums[i + 1] = sums[i]! + term(offsets[i]!);
    return (from: number, to: number) => (sums[to + 1]! - sums[from]!) / (to + 1 - from);
  };
  const meanX = meanOf(({ x }) => x);
  const meanY = meanOf(({ y }) => y);
  const meanXX = meanOf(({ x }) => x * x);
  const meanXY = meanOf(({ x, y }) => x * y);
  const meanYY = meanOf(({ y }) => y * y);
  return (from, to) => {
    const x = meanX(from, to);
    const y = meanY(from, to);
    return {
      centre: { x: origin.x + x, y: origin.y + y },
      xx: meanXX(from, to) - x * x,
      xy: meanXY(from, to) - x * y,
      yy: meanYY(from, to) - y * y,
    };
  };
}

/** The indexes of the outline's points that become vertices. */
function bestStops(outline: Polygon, reaches: readonly number[], spreadOf: SpreadOf): number[] {
  const count = outline.length;
  const windows = stopWindows(reaches);
  const costs = new Float64Array(count + 1).fill(Infinity, 1);
  const cameFrom = new Int32Array(count + 1);
  for (let edge = 1; edge < windows.length; edge++) {
    const starts = windows[edge - 1]!;
    const ends = windows[edge]!;
    for (let from = starts.first; from <= starts.last; from++) {
      for (let to = ends.first; to <= Math.min(ends.last, reaches[from]!); to++) {
        const cost = costs[from]! + penalty(outline[from]!, outline[to % count]!, spreadOf(from, to));
        if (cost >= costs[to]!) continue;
        costs[to] = cost;
        cameFrom[to] = from;
      }
    }
  }
  const stops: number[] = [];
  for (let at = count; at > 0; at = cameFrom[at]!) stops.push(cameFrom[at]!);
  return stops.toReversed();
}

/** For each vertex of a polygon with the fewest edges, the range of points at which it can lie. */
function stopWindows(reaches: readonly number[]): { first: number; last: number }[] {
  const count = reaches.length;
  const windows = [{ first: 0, last: 0 }];
  for (let last = 0; last < count;) {
    last = Math.min(count, reaches[last]!);
    windows.push({ first: last, last });
  }
  for (let i = windows.length - 2; i > 0; i--) {
    const range = windows[i]!;
    while (range.first > 0 && reaches[range.first - 1]! >= windows[i + 1]!.first) range.first--;
  }
  return windows;
}

/** The edge's length times the root mean square of the points' distances from it. */
function penalty(from: Point, to: Point, { centre, xx, xy, yy }: Spread): number {
  const { x, y } = minus(to, from);
  const aside = x * (centre.y - from.y) - y * (centre.x - from.x);
  return Math.sqrt(Math.max(0, y * y * xx - 2 * x * y * xy + x * x * yy + aside * aside));
}

function bestLine({ centre, xx, xy, yy }: Spread): Line {
  const angle = Math.atan2(2 * xy, xx - yy) / 2;
  return { through: centre, normal: { x: -Math.sin(angle), y: Math.cos(angle) } };
}

/** The point within `MAX_SHIFT` of the corner whose squared distances from the lines add up to the least. */
function nearestToBoth(corner: Point, lines: readonly Line[]): Point {
  // For a shift (x, y) that sum is xx x² + 2 xy x y + yy y² - 2 (towardX x + towardY y), plus a constant.
  let [xx, xy, yy, towardX, towardY] = [PULL, 0, PULL, 0, 0];
  for (const { through, normal } of lines) {
    const away = dot(normal, minus(through, corner));
    xx += normal.x * normal.x;
    xy += normal.x * normal.y;
    yy += normal.y * normal.y;
    towardX += normal.x * away;
    towardY += normal.y * away;
  }
  const determinant = xx * yy - xy * xy;
  const free = { x: (towardX * yy - towardY * xy) / determinant, y: (towardY * xx - towardX * xy) / determinant };
  if (Math.abs(free.x) <= MAX_SHIFT && Math.abs(free.y) <= MAX_SHIFT) return moved(corner, free, 1);

  const cost = ({ x, y }: Point) => xx * x * x + 2 * xy * x * y + yy * y * y - 2 * (towardX * x + towardY * y);
  const onSides = [-MAX_SHIFT, MAX_SHIFT].flatMap((side) => [
    { x: side, y: clampShift((towardY - xy * side) / yy) },
    { x: clampShift((towardX - xy * side) / xx), y: side },
  ]);
  const nearest = onSides.reduce((best, shift) => (cost(shift) < cost(best) ? shift : best));
  return moved(corner, nearest, 1);
}

const clampShift = (shift: number): number => Math.min(MAX_SHIFT, Math.max(-MAX_SHIFT, shift));
