import { cross, direction, distance, dot, moved, type Point } from "#pattern/geometry/point.ts";
import { between, controlPoints, type Segment } from "#pattern/trace/segments.ts";
import { minus } from "#pattern/trace/straight-runs.ts";

/** Under a third of a turn, so that a circle keeps the four curves by which an outline counts as round. */
const MAX_TURN = (115 * Math.PI) / 180;
const HALVINGS = 16;

/** The best way found to draw the segments up to some point. */
interface Route {
  readonly count: number;
  readonly penalty: number;
  readonly last?: { readonly segment: Segment; readonly before: Route };
}

/** Replaces runs of curves that bend the same way by single ones: as few as the tolerance allows, then the closest. */
export function joinCurves(segments: readonly Segment[], tolerance: number): Segment[] {
  const routes: Route[] = [{ count: 0, penalty: 0 }];
  for (const [index, segment] of segments.entries()) {
    let best = extend(routes[index]!, segment, 0);
    for (let first = index - 1; first >= 0; first--) {
      const run = segments.slice(first, index + 1);
      const joined = bendsOneWay(run) ? curveOver(run) : undefined;
      const penalty = joined ? misfit(joined, run, tolerance) : Infinity;
      if (!joined || !Number.isFinite(penalty)) break;
      const route = extend(routes[first]!, joined, penalty);
      if ((route.count - best.count || route.penalty - best.penalty) < 0) best = route;
    }
    routes.push(best);
  }
  const chosen: Segment[] = [];
  for (let step = routes.at(-1)!.last; step; step = step.before.last) chosen.push(step.segment);
  return chosen.toReversed();
}

const extend = (before: Route, segment: Segment, penalty: number): Route => ({
  count: before.count + 1,
  penalty: before.penalty + penalty,
  last: { segment, before },
});

function bendsOneWay(run: readonly Segment[]): boolean {
  if (run.some(({ alpha }) => alpha === undefined)) return false;
  const turns = run.map(({ start, vertex, end }) => {
    const into = minus(vertex, start);
    const out = minus(end, vertex);
    return Math.atan2(cross(into, out), dot(into, out));
  });
  const total = turns.reduce((sum, turn) => sum + turn);
  return Math.abs(total) < MAX_TURN && turns.every((turn) => turn * total > 0);
}

const triangleArea = (a: Point, b: Point, c: Point): number => cross(minus(b, a), minus(c, a)) / 2;

/** The area between a curve and its chord. */
const bulge = ({ start, vertex, end, alpha = 1 }: Segment): number =>
  0.3 * alpha * (4 - alpha) * triangleArea(start, vertex, end);

/** The curve that has the run's ends, its directions there, and its area. */
function curveOver(run: readonly Segment[]): Segment | undefined {
  const { start, vertex: firstVertex } = run[0]!;
  const { end, vertex: lastVertex } = run.at(-1)!;
  const into = minus(firstVertex, start);
  const out = minus(end, lastVertex);
  const vertex = moved(start, into, cross(minus(end, start), out) / cross(into, out));
  const area = run.reduce((sum, part) => sum + bulge(part) + triangleArea(start, part.start, part.end), 0);
  const alpha = 2 - Math.sqrt(4 - area / (0.3 * triangleArea(start, vertex, end)));
  return alpha > 0 && alpha <= 1 ? { start, vertex, end, alpha } : undefined;
}

/** The sum of the squared deviations from the polygon's edges and the run's crests; infinite when one is too large. */
function misfit(curve: Segment, run: readonly Segment[], tolerance: number): number {
  let sum = 0;
  for (const [index, { start, vertex, end, alpha = 1 }] of run.entries()) {
    const chord = direction(start, end);
    const rise = cross(chord, minus(vertex, start));
    const reached = Math.sign(rise) * cross(chord, minus(pointHeading(curve, chord), start));
    const shortfall = Math.max(0, 0.75 * alpha * Math.abs(rise) - reached);
    const next = run[index + 1];
    const gap = next ? gapToEdge(curve, vertex, next.vertex) : 0;
    if (shortfall > tolerance || gap > tolerance) return Infinity;
    sum += shortfall ** 2 + gap ** 2;
  }
  return sum;
}

function gapToEdge(curve: Segment, from: Point, to: Point): number {
  const heading = direction(from, to);
  const offset = minus(pointHeading(curve, heading), from);
  const along = dot(heading, offset);
  return along < 0 || along > distance(from, to) ? Infinity : Math.abs(cross(heading, offset));
}

/** Where the curve runs in a direction. It bends one way only, so halving finds the place. */
function pointHeading(curve: Segment, heading: Point): Point {
  const { start, end } = curve;
  const [first, second] = controlPoints(curve);
  const early = cross(heading, minus(first, start));
  const middle = cross(heading, minus(second, first));
  const late = cross(heading, minus(end, second));
  let t = 0.5;
  for (let i = 0, step = 0.25; i < HALVINGS; i++, step /= 2) {
    const aside = (1 - t) ** 2 * early + 2 * t * (1 - t) * middle + t * t * late;
    t += aside * early > 0 ? step : -step;
  }
  const inner = between(first, second, t);
  return between(between(between(start, first, t), inner, t), between(inner, between(second, end, t), t), t);
}
