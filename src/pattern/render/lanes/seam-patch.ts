// Two clipped shapes that meet on a line leave a pale hairline when they are painted. A patch covers it: a narrow
// band along the mitre line, in which the ink before the corner and its mirror image are filled as one shape.
import { mitreOf } from "#pattern/geometry/offsets.ts";
import { pathBBox } from "#pattern/geometry/path-data.ts";
import { type Affine, type Box, IDENTITY, moved, type Point } from "#pattern/geometry/point.ts";
import { bisector, type Segment } from "#pattern/render/lanes/prepare.ts";
import { parityOf, type Repeats, repeatsBetween, SEAM_BLEED } from "#pattern/render/lanes/repeats.ts";
import { clipHalf, mapRing, mirrorJoined, reverseRing, ringArea } from "#pattern/render/rings.ts";
import { PathItem, type Ring } from "#pattern/render/sheet.ts";
import { flatTile } from "#pattern/render/tile-shapes.ts";

const PATCH_HALF = 0.4;

/** The band before the corner: from the line through `corner` to `PATCH_HALF` behind it, seen along `normal`. */
interface Side {
  readonly corner: Point;
  readonly normal: Point;
}

export function seamPatch(before: Repeats, outgoing: Segment, shortestPitch: number): PathItem[] {
  const incoming = before.segs.at(-1)!;
  const across = bisector(incoming.u, outgoing.u);
  if (!across) return [];

  const corner = outgoing.start;
  const mitre = mitreOf(incoming.n, outgoing.n);
  const halfLength = (Math.hypot(mitre.x, mitre.y) * before.width) / 2 + 0.5;
  const reach = (halfLength + PATCH_HALF + SEAM_BLEED / 2) / shortestPitch;

  const byParity: [Ring[], Ring[]] = [[], []];
  const phase = before.phaseAt(before.length);
  for (const repeat of repeatsBetween(phase - reach, phase + reach)) {
    byParity[parityOf(repeat)].push(...ringsInBand(before, repeat, { corner, normal: across }));
  }

  const at = (along: number, aside: number) =>
    moved(moved(corner, { x: -across.y, y: across.x }, along * halfLength), across, aside * PATCH_HALF);
  const clip = [at(1, -1), at(1, 1), at(-1, 1), at(-1, -1)];
  return byParity.filter((rings) => rings.length > 0).map((rings) => new PathItem(clip, { rings }));
}

/** A repeat and its mirror image in the band, each ring wound as in the tile. The rest would only be clipped away again. */
function ringsInBand(run: Repeats, repeat: number, side: Side): Ring[] {
  const map = run.flatCopy(repeat);
  const bent = map ? [] : run.bentCopy(repeat);
  const farEdge = moved(side.corner, side.normal, -1.5 * PATCH_HALF);
  const backward = { x: -side.normal.x, y: -side.normal.y };
  const missesBand = bandTest(map ?? IDENTITY, side);
  const joined: Ring[] = [];
  flatTile(run.tile).forEach(({ ring, box, area }, index) => {
    if (missesBand(map ? box : pathBBox({ nums: bent[index]! }))) return;
    const placed = map ? mapRing(ring, map) : bent[index]!;
    const near = clipHalf(placed, farEdge, backward);
    joined.push(...mirrorJoined(ringArea(placed) * area < 0 ? reverseRing(near) : near, side.corner, side.normal));
  });
  return joined;
}

/** Returns a test of whether a box, placed by the map, lies wholly outside the band. */
function bandTest([a, b, c, d, e, f]: Affine, { corner, normal }: Side): (box: Box) => boolean {
  const perX = a * normal.x + b * normal.y;
  const perY = c * normal.x + d * normal.y;
  const origin = (e - corner.x) * normal.x + (f - corner.y) * normal.y;
  return ({ x0, y0, x1, y1 }) => {
    const middle = (perX * (x0 + x1) + perY * (y0 + y1)) / 2 + origin;
    const half = (Math.abs(perX) * (x1 - x0) + Math.abs(perY) * (y1 - y0)) / 2;
    return middle - half > 0 || middle + half < -PATCH_HALF;
  };
}
