import { cross, cyclic, moved, type Point, type Polygon } from "#pattern/geometry/point.ts";
import { minus } from "#pattern/trace/straight-runs.ts";

/** Leads from one edge of a polygon to the next: through the vertex, or round it. */
export interface Segment {
  readonly start: Point;
  readonly vertex: Point;
  readonly end: Point;
  /** How far a curve's control points lie from its ends towards the vertex, up to 1. A corner has none. */
  readonly alpha?: number;
}

/** Flatter curves than a circle's arc look like a polygon. */
const MIN_ALPHA = 0.55;

export const between = (from: Point, to: Point, share: number): Point => moved(from, minus(to, from), share);

export const controlPoints = ({ start, vertex, end, alpha = 1 }: Segment): [Point, Point] => [
  between(start, vertex, alpha),
  between(end, vertex, alpha),
];

/** One segment a vertex, from the middle of one edge to the middle of the next. With `alphaMax` 0 all are corners. */
export const segmentsOf = (polygon: Polygon, alphaMax: number): Segment[] =>
  polygon.map((vertex, i) => {
    const start = between(cyclic(polygon, i - 1), vertex, 0.5);
    const end = between(vertex, cyclic(polygon, i + 1), 0.5);
    const alpha = alphaToReach(start, vertex, end);
    return alpha >= alphaMax ? { start, vertex, end } : { start, vertex, end, alpha: Math.max(MIN_ALPHA, alpha) };
  });

/** The least alpha at which the curve touches the pixel around the vertex. A curve rises 3/4 alpha of the way. */
function alphaToReach(start: Point, vertex: Point, end: Point): number {
  const chord = minus(end, start);
  const rise = Math.abs(cross(chord, minus(vertex, start)));
  const halfPixel = (Math.abs(chord.x) + Math.abs(chord.y)) / 2;
  return rise > halfPixel ? (4 / 3) * (1 - halfPixel / rise) : 0;
}
