import { mitreQuads, type Quad } from "#pattern/geometry/offsets.ts";
import { type Affine, cyclic, dot, moved, type Point, type Polygon } from "#pattern/geometry/point.ts";
import { keepInside, signedArea } from "#pattern/geometry/polygons.ts";
import { type LaneLayout, type LaneSeg, layoutLane } from "#pattern/render/lanes/layout.ts";
import { bisector, runsOf } from "#pattern/render/lanes/prepare.ts";
import { parityOf, Repeats, repeatsBetween, SEAM_BLEED } from "#pattern/render/lanes/repeats.ts";
import { seamPatch } from "#pattern/render/lanes/seam-patch.ts";
import { isMirrored } from "#pattern/render/rules.ts";
import { PathItem, type Ring } from "#pattern/render/sheet.ts";
import { hasCommands, parsedTile } from "#pattern/render/tile-shapes.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";

/** A strip tile swept along a lane: the repeats of each run inside its clip, then a patch over every corner unless it is a draft. */
export function drawLane(lane: Lane, tile: EngineTile, cap: number, draft = false): PathItem[] {
  const baseSign = (lane.outward === "left" ? 1 : -1) * (isMirrored(lane.id) ? -1 : 1);
  const layout = hasCommands(tile) ? layoutLane(lane, tile, baseSign, cap) : undefined;
  if (!layout) return [];

  const { path, closed, reversal } = layout.prep;
  const width = lane.width + 2 * SEAM_BLEED;
  const quads = mitreQuads(path, closed, width);
  const runs = runsOf(layout.segs).map((segs) => {
    const repeats = new Repeats(segs, tile, width);
    if (segs.length === 1 && repeats.length < 0.01) return undefined;
    const span = spanOf(repeats, quads, capReach(lane, layout, repeats));
    const clip = segs.length === 1 ? straightClip(lane, layout, repeats, span) : bentClip(layout, repeats);
    return clip.length < 3 ? undefined : { repeats, items: drawRun(repeats, span, clip, layout.pMin) };
  });
  const items = runs.flatMap((run) => run?.items ?? []);
  if (draft) return items;
  const patches = runs.flatMap((run, index) => {
    const next = (closed ? cyclic(runs, index + 1) : runs[index + 1])?.repeats.segs[0];
    return run && next && reversal[next.i] ? seamPatch(run.repeats, next, layout.pMin) : [];
  });
  return [...items, ...patches];
}

/** The arc lengths that a run covers, out to the tips of its mitres and of its cut along a cap line. */
interface Span {
  readonly from: number;
  readonly to: number;
}

function spanOf({ segs, length }: Repeats, quads: readonly Quad[], capEnds: readonly number[]): Span {
  const cornersAlong = ({ i, start, u }: LaneSeg) => quads[i]!.map((corner) => dot(moved(corner, start, -1), u));
  const last = segs.at(-1)!;
  return {
    from: Math.min(...cornersAlong(segs[0]!), ...capEnds) - 3 * SEAM_BLEED,
    to: Math.max(...cornersAlong(last), ...capEnds) + length - last.len + 3 * SEAM_BLEED,
  };
}

/** Where the two edges of a straight run meet the lane's cap line. On a slope one of them runs on beyond the path's end. */
function capReach({ capY, closed }: Lane, layout: LaneLayout, { segs, width }: Repeats): number[] {
  const { i, start, u, n } = segs[0]!;
  const isAtEnd = !closed && (i === 0 || i === layout.segs.length - 1);
  if (capY === undefined || !isAtEnd || segs.length > 1 || Math.abs(u.y) < 0.01) return [];
  return [-width / 2, width / 2].map((aside) => (capY - start.y - aside * n.y) / u.y);
}

function drawRun(repeats: Repeats, span: Span, clip: Polygon, shortestPitch: number): PathItem[] {
  const phases = [repeats.phaseAt(span.from), repeats.phaseAt(span.to)];
  const bleed = SEAM_BLEED / (2 * shortestPitch);
  const maps: [number[], number[]] = [[], []];
  const bent: [Ring[], Ring[]] = [[], []];
  for (const repeat of repeatsBetween(Math.min(...phases) - bleed, Math.max(...phases) + bleed)) {
    const map = repeats.flatCopy(repeat);
    if (!map) bent[parityOf(repeat)] = bent[parityOf(repeat)].concat(repeats.bentCopy(repeat));
    else if (repeats.segs.length > 1 || !missesClip(repeats.tile, map, clip)) maps[parityOf(repeat)].push(...map);
  }
  const pp = parsedTile(repeats.tile);
  return [
    ...maps.filter((ms) => ms.length > 0).map((ms) => new PathItem(clip, { aff: [{ pp, ms }] })),
    ...bent.filter((rings) => rings.length > 0).map((rings) => new PathItem(clip, { rings })),
  ];
}

/** A rectangle a little larger than the run, cut at both its ends. */
function straightClip(lane: Lane, layout: LaneLayout, { segs, width }: Repeats, { from, to }: Span): Polygon {
  const seg = segs[0]!;
  const at = (along: number, side: number) => moved(moved(seg.start, seg.u, along), seg.n, side * (width / 2 + 1));
  const rectangle = [at(from - 1, 1), at(to + 1, 1), at(to + 1, -1), at(from - 1, -1)];
  return [cutAt(lane, layout, seg, -1), cutAt(lane, layout, seg, 1)].reduce(
    (rest, { through, normal }) => keepInside(rest, (point) => dot(moved(point, through, -1), normal)),
    rectangle,
  );
}

function bentClip({ prep }: LaneLayout, { segs, width }: Repeats): Polygon {
  const all = mitreQuads(prep.path, prep.closed, width + 2);
  const quads = segs.map(({ i }) => all[i]!);
  return [quads[0]![0], ...quads.map((quad) => quad[1]), quads.at(-1)![2], ...quads.map((quad) => quad[3]).reverse()];
}

/** What lies beyond the line, in the direction of its normal, is cut off. */
interface CutPlane {
  readonly through: Point;
  readonly normal: Point;
}

/** At a segment's start (-1) or end (1): the lane's cap line, else the mitre line, else square to the segment. */
function cutAt({ capY }: Lane, { prep, segs }: LaneLayout, seg: LaneSeg, end: -1 | 1): CutPlane {
  const [start, finish] = [seg.start, cyclic(prep.path, seg.i + 1)];
  const [through, otherEnd] = end < 0 ? [start, finish] : [finish, start];
  const neighbour = prep.closed ? cyclic(segs, seg.i + end) : segs[seg.i + end];
  if (!neighbour && capY !== undefined) {
    return { through: { x: through.x, y: capY }, normal: { x: 0, y: otherEnd.y < capY ? 1 : -1 } };
  }
  const forward = (neighbour && bisector(seg.u, neighbour.u)) ?? seg.u;
  return { through, normal: { x: end * forward.x, y: end * forward.y } };
}

/** Whether the tile's box, placed by the map, lies wholly outside one edge of a convex clip. */
function missesClip({ widthUnits, heightUnits }: EngineTile, [a, b, c, d, e, f]: Affine, clip: Polygon): boolean {
  const sense = signedArea(clip) >= 0 ? 1 : -1;
  return clip.some((from, i) => {
    const to = cyclic(clip, i + 1);
    const inward = (x: number, y: number) => sense * ((to.x - from.x) * y - (to.y - from.y) * x);
    const reach = Math.max(0, inward(a, b) * widthUnits) + Math.max(0, inward(c, d) * heightUnits);
    return inward(e - from.x, f - from.y) + reach < 0;
  });
}
