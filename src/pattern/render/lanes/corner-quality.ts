import { cyclic, direction, dot } from "#pattern/geometry/point.ts";
import { bisector, type LanePrep, outwardNormal } from "#pattern/render/lanes/prepare.ts";
import { Memo2, MEMO_CAP, uidOf } from "#pattern/render/memo.ts";
import { type InkLookup, tileInk } from "#pattern/render/tile-analysis.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";

/** How the strip arrives at a vertex: the sign of its direction, its phase there and its pitch. */
interface Arrival {
  readonly sign: number;
  readonly phase: number;
  readonly pitch: number;
}

const qualityMemo = new Memo2<number>(MEMO_CAP);

/** How badly the mitre line at a vertex cuts the tile's ink: 0 for a clean cut, most for thin slivers. */
export function cornerQuality(
  tile: EngineTile,
  lane: Lane,
  { path }: LanePrep,
  vertex: number,
  arrival: Arrival,
): number {
  const ink = tileInk(tile);
  const incoming = direction(cyclic(path, vertex - 1), cyclic(path, vertex));
  const across = bisector(incoming, direction(cyclic(path, vertex), cyclic(path, vertex + 1)));
  if (!ink || !across) return 0;

  // The cost uses the key's rounded values, or it would depend on which corner was computed first.
  const cut: Cut = {
    width: rounded(lane.width, 2),
    cos: rounded(dot(across, incoming), 3),
    sin: rounded(dot(across, outwardNormal(lane, incoming)), 3),
    sign: arrival.sign,
    phase: rounded(arrival.phase, 3),
    pitch: rounded(arrival.pitch, 2),
  };
  return qualityMemo.get([uidOf(tile), ...Object.values(cut)].join("|"), () => costOf(cut, ink));
}

/** `cos` and `sin` give the mitre line's normal along the incoming side and outward, so mirror twins share a cut. */
interface Cut extends Arrival {
  readonly width: number;
  readonly cos: number;
  readonly sin: number;
}

const rounded = (value: number, digits: number): number => Number(value.toFixed(digits));

const ALONG_STEP = 0.15;
const DEPTH_STEP = 0.1;
const DEEPEST = 3;

function costOf(cut: Cut, ink: InkLookup): number {
  let cost = 0;
  for (let along = -1.2 * cut.width; along <= 1.2 * cut.width; along += ALONG_STEP) {
    // With its mirror image, a piece of ink on the line is twice as wide as it is deep.
    const piece = 2 * inkDepth(cut, ink, along);
    if (piece > 0) cost += ALONG_STEP * (0.3 + (piece < 0.6 ? 10 : piece < 1.5 ? 2 : 0));
  }
  return cost / cut.width;
}

/** How far the ink at a place on the mitre line reaches back into the incoming side. */
function inkDepth({ width, cos, sin, sign, phase, pitch }: Cut, ink: InkLookup, along: number): number {
  let depth = 0;
  for (; depth <= DEEPEST; depth += DEPTH_STEP) {
    const forward = sin * along - cos * depth;
    const outward = -cos * along - sin * depth;
    if (Math.abs(outward) > width / 2 || !ink(phase + (sign * forward) / pitch, (width / 2 - outward) / width)) break;
  }
  return depth;
}
