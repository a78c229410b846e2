import { cross, cyclic, direction, distance, dot, type Point } from "#pattern/geometry/point.ts";
import { polyBox } from "#pattern/geometry/polygons.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";

/** A lane's path, with what the strip does at each vertex. At the lane's ends and at a seam it does neither. */
export interface LanePrep {
  readonly path: readonly Point[];
  readonly closed: boolean;
  /** The strip bends through the vertex. */
  readonly smooth: readonly boolean[];
  /** The strip turns back: beyond the vertex it is the mirror image of what came before. */
  readonly reversal: readonly boolean[];
  /** The signed turning angle at the vertex, in radians. */
  readonly turns: readonly number[];
  /** A symmetric ring starts on its axis at the bottom and meets the axis again at this vertex. */
  readonly q?: number;
  /** A ring without such an axis starts in the middle of its longest side. */
  readonly seam?: true;
}

/** The straight stretch from vertex `i` to the next. */
export interface Segment {
  readonly i: number;
  readonly start: Point;
  readonly len: number;
  /** The unit direction. */
  readonly u: Point;
  /** The unit normal towards the piece's edge, where the tile's top lies. */
  readonly n: Point;
  /** 1 where the phase grows along the segment, -1 where it falls. */
  readonly g: number;
  readonly startSmooth: boolean;
  readonly endSmooth: boolean;
}

const STRAIGHT_DEG = 0.3;

export function prepareLane(lane: Lane): LanePrep | undefined {
  if (lane.path.length < 2) return undefined;
  const vertices = lane.path.map((point, i) => ({ point, flagged: lane.smooth?.[i] ?? false }));
  if (!lane.closed) return classify(vertices, false, [0, vertices.length - 1], "neither");
  return splitAtAxis(vertices) ?? openAtSeam(vertices);
}

/** The segments to lay out: all of them, or the first half of a symmetric ring. */
export function buildSegs(lane: Lane, prep: LanePrep, baseSign: number): Segment[] {
  let sign = baseSign;
  return Array.from({ length: prep.q ?? prep.path.length - (prep.closed ? 0 : 1) }, (_, i) => {
    if (i > 0 && prep.reversal[i]) sign = -sign;
    return segmentOf(lane, prep, i, sign);
  });
}

export function segmentOf(lane: Lane, { path, smooth }: LanePrep, i: number, g: number): Segment {
  const [start, end] = [path[i]!, cyclic(path, i + 1)];
  const len = distance(start, end);
  const u = len > 1e-9 ? direction(start, end) : { x: 1, y: 0 };
  return { i, start, len, u, n: outwardNormal(lane, u), g, startSmooth: smooth[i]!, endSmooth: cyclic(smooth, i + 1) };
}

export const outwardNormal = ({ outward }: Lane, u: Point): Point =>
  outward === "left" ? { x: u.y, y: -u.x } : { x: -u.y, y: u.x };

/** The mean of two directions, which is the normal of their mitre line. Undefined where the lane turns right back. */
export function bisector(before: Point, after: Point): Point | undefined {
  const sum = { x: before.x + after.x, y: before.y + after.y };
  const length = Math.hypot(sum.x, sum.y);
  return length < 1e-6 ? undefined : { x: sum.x / length, y: sum.y / length };
}

/** Groups segments into the stretches that the strip bends through without a break. */
export function runsOf<S extends Segment>(segments: readonly S[]): S[][] {
  const runs: S[][] = [];
  for (const segment of segments) {
    if (segment.startSmooth && runs.length > 0) runs.at(-1)!.push(segment);
    else runs.push([segment]);
  }
  return runs;
}

export const lengthOf = (segments: readonly Segment[]): number => segments.reduce((sum, { len }) => sum + len, 0);

interface Vertex {
  readonly point: Point;
  readonly flagged: boolean;
}

function classify(vertices: readonly Vertex[], closed: boolean, breaks: number[], atBreaks: "reversal" | "neither") {
  const path = vertices.map(({ point }) => point);
  const turns = path.map((point, i) => {
    if (!closed && breaks.includes(i)) return 0;
    const [before, after] = [direction(cyclic(path, i - 1), point), direction(point, cyclic(path, i + 1))];
    return Math.atan2(cross(before, after), dot(before, after));
  });
  const smooth = vertices.map(
    ({ flagged }, i) => !breaks.includes(i) && (flagged || Math.abs(turns[i]!) < (STRAIGHT_DEG * Math.PI) / 180),
  );
  const reversal = smooth.map((bends, i) => (breaks.includes(i) ? atBreaks === "reversal" : !bends));
  return { path, closed, smooth, reversal, turns };
}

function splitAtAxis(vertices: readonly Vertex[]): LanePrep | undefined {
  const axis = verticalAxis(vertices.map(({ point }) => point));
  if (axis === undefined) return undefined;

  const onAxis: Vertex[] = [];
  const ring = vertices.flatMap((vertex, i) => {
    const [from, to] = [vertex.point, cyclic(vertices, i + 1).point];
    const [fromAxis, toAxis] = [from.x - axis, to.x - axis];
    if (Math.abs(fromAxis) < 1e-6) onAxis.push(vertex);
    else if (fromAxis * toAxis < 0 && Math.abs(toAxis) > 1e-6) {
      const crossing = vertexBetween(from, to, fromAxis / (fromAxis - toAxis));
      onAxis.push(crossing);
      return [vertex, crossing];
    }
    return [vertex];
  });
  const [lower, upper] = onAxis.toSorted((a, b) => b.point.y - a.point.y);
  if (!lower || !upper || onAxis.length !== 2) return undefined;

  const rotated = startingAt(ring, ring.indexOf(lower));
  const q = rotated.indexOf(upper);
  return 2 * q === rotated.length ? { ...classify(rotated, true, [0, q], "reversal"), q } : undefined;
}

function openAtSeam(vertices: readonly Vertex[]): LanePrep {
  const lengths = vertices.map(({ point }, i) => distance(point, cyclic(vertices, i + 1).point));
  const longest = lengths.indexOf(Math.max(...lengths));
  const middle = vertexBetween(cyclic(vertices, longest).point, cyclic(vertices, longest + 1).point, 0.5);
  return { ...classify([middle, ...startingAt(vertices, longest + 1)], true, [0], "neither"), seam: true };
}

function verticalAxis(path: readonly Point[]): number | undefined {
  const { ax } = polyBox(path);
  const hasTwin = (p: Point) =>
    path.some(({ x, y }) => Math.abs(x - (2 * ax - p.x)) < 0.02 && Math.abs(y - p.y) < 0.02);
  return path.every(hasTwin) ? ax : undefined;
}

const vertexBetween = (from: Point, to: Point, t: number): Vertex => ({
  point: { x: from.x + (to.x - from.x) * t, y: from.y + (to.y - from.y) * t },
  flagged: false,
});

const startingAt = <T>(ring: readonly T[], first: number): T[] => [...ring.slice(first), ...ring.slice(0, first)];
