import type { Knot } from "#pattern/render/lanes/knots.ts";
import { buildSegs, type LanePrep, prepareLane, type Segment, segmentOf } from "#pattern/render/lanes/prepare.ts";
import { uniformLayout } from "#pattern/render/lanes/uniform.ts";
import { zonedLayout } from "#pattern/render/lanes/zoned.ts";
import { THINNEST_REPEAT } from "#pattern/render/rules.ts";
import { tileAxis } from "#pattern/render/tile-analysis.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";

export interface LaneSeg extends Segment {
  /** From 0 to the segment's length. */
  readonly knots: readonly Knot[];
}

/** Where each repeat of a tile falls along a lane. */
export interface LaneLayout {
  readonly prep: LanePrep;
  readonly segs: readonly LaneSeg[];
  readonly mode: "zoned" | "uniform";
  /** The length of a repeat whose height is scaled to the lane's width. */
  readonly pNatural: number;
  /** The shortest and the longest repeat. */
  readonly pMin: number;
  readonly pMax: number;
}

/** `baseSign` is the direction of the phase along the first segment, `cap` the most that a repeat may be stretched. */
export function layoutLane(lane: Lane, tile: EngineTile, baseSign: number, cap: number): LaneLayout | undefined {
  const prep = prepareLane(lane);
  const natural = (tile.widthUnits * lane.width) / tile.heightUnits;
  if (!prep || !(natural >= THINNEST_REPEAT && natural < Infinity)) return undefined;

  const segments = buildSegs(lane, prep, baseSign);
  const axis = tileAxis(tile);
  const zoned = axis.symmetric ? zonedLayout({ lane, tile, prep, segments, axis: axis.a, natural, cap }) : undefined;
  const { knots, pitch } = zoned ? { knots: zoned, pitch: natural } : uniformLayout(prep, segments, axis, natural);

  const laidOut = segments.map((segment, i) => ({ ...segment, knots: knots[i]! }));
  const segs = prep.q === undefined ? laidOut : [...laidOut, ...mirrorChain(lane, prep, laidOut)];
  const pitches = segs.flatMap(localPitches);
  if (pitches.length === 0) pitches.push(pitch);
  const mode = zoned ? "zoned" : "uniform";
  return { prep, segs, mode, pNatural: natural, pMin: Math.min(...pitches), pMax: Math.max(...pitches) };
}

/** The second half of a symmetric ring runs the first half's phases backward. */
const mirrorChain = (lane: Lane, prep: LanePrep, firstHalf: readonly LaneSeg[]): LaneSeg[] =>
  firstHalf.toReversed().map(({ g, len, knots }, j) => ({
    ...segmentOf(lane, prep, firstHalf.length + j, -g),
    knots: knots.toReversed().map(({ s, psi }) => ({ s: len - s, psi })),
  }));

const localPitches = ({ knots }: LaneSeg): number[] =>
  knots.slice(1).flatMap((to, i) => {
    const [length, phases] = [to.s - knots[i]!.s, Math.abs(to.psi - knots[i]!.psi)];
    return length > 1e-9 && phases > 1e-9 ? [length / phases] : [];
  });
