import { fmt } from "#pattern/geometry/path-data.ts";
import { cyclic, type Point } from "#pattern/geometry/point.ts";
import { controlPoints, type Segment } from "#pattern/trace/segments.ts";

/** A line or, with control points, a curve. It starts where the stroke before it ends. */
interface Stroke {
  readonly controls: readonly Point[];
  readonly end: { x: number; y: number };
}

/** In tile units. */
const LEVEL_WITHIN = 0.5;
const WHOLE_WITHIN = 0.2;
const PASSES = 2;

/** The path data of an outline in tile units, with lines that are nearly level or upright made exactly so. */
export function snapPath(segments: readonly Segment[], scale: number): string {
  const strokes = segments.flatMap(strokesOf);
  for (let pass = 0; pass < PASSES; pass++) {
    for (const [index, { controls, end }] of strokes.entries()) {
      if (controls.length === 0) straighten(cyclic(strokes, index - 1).end, end, scale);
    }
  }
  const text = ({ x, y }: Point) => `${fmt(x / scale)} ${fmt(y / scale)}`;
  const commands = strokes.map(
    ({ controls, end }) => (controls.length > 0 ? "C" : "L") + [...controls, end].map(text).join(" "),
  );
  return `M${text(strokes.at(-1)!.end)} ${commands.join(" ")} Z`;
}

const strokesOf = (segment: Segment): Stroke[] =>
  segment.alpha === undefined
    ? [segment.vertex, segment.end].map((end) => ({ controls: [], end: { ...end } }))
    : [{ controls: controlPoints(segment), end: { ...segment.end } }];

function straighten(from: Stroke["end"], to: Stroke["end"], scale: number): void {
  const limit = LEVEL_WITHIN * scale;
  const across = Math.abs(to.x - from.x);
  const down = Math.abs(to.y - from.y);
  if (down < limit && across > limit) from.y = to.y = snappedMean(from.y, to.y, scale);
  else if (across < limit && down > limit) from.x = to.x = snappedMean(from.x, to.x, scale);
}

function snappedMean(a: number, b: number, scale: number): number {
  const mean = (a + b) / 2;
  return Math.abs(mean - Math.round(mean)) <= WHOLE_WITHIN * scale ? Math.round(mean) : mean;
}
