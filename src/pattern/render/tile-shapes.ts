import { numbersOf, type ParsedPath, parsePath, pathBBox } from "#pattern/geometry/path-data.ts";
import type { Rect } from "#pattern/geometry/point.ts";
import { perObject } from "#pattern/render/memo.ts";
import { ringArea } from "#pattern/render/rings.ts";
import type { Ring } from "#pattern/render/sheet.ts";
import type { EngineTile } from "#pattern/render/tile.ts";

export const parsedTile = perObject((tile: EngineTile): readonly ParsedPath[] => tile.paths.map(parsePath));

export const hasCommands = (tile: EngineTile): boolean => parsedTile(tile).some(({ ops }) => ops.length > 0);

/** The box of all coordinates of a tile, or the tile's own box where it has none. */
export const inkBox = perObject((tile: EngineTile): Rect => {
  const corners = parsedTile(tile)
    .filter(({ nums }) => nums.length >= 2)
    .map(pathBBox)
    .flatMap(({ x0, y0, x1, y1 }) => [x0, y0, x1, y1]);
  if (corners.length === 0) return { x: 0, y: 0, w: tile.widthUnits || 1, h: tile.heightUnits || 1 };
  const { x0, y0, x1, y1 } = pathBBox({ nums: corners });
  return { x: x0, y: y0, w: Math.max(x1 - x0, 1e-6), h: Math.max(y1 - y0, 1e-6) };
});

/** How far a ring may lie from its curve, as a share of the tile's height: under 0.04 mm on the widest lane. */
const FLATNESS = 1 / 800;

/** The tile as polygons, for the repeats that cannot be placed by a matrix. Each with its box and its signed area. */
export const flatTile = perObject((tile: EngineTile) =>
  flatten(tile, (bend) => Math.min(Math.ceil(Math.sqrt((0.75 * bend) / (tile.heightUnits * FLATNESS))), 64) || 1)
    .map((ring) => (ring[0] === ring.at(-2) && ring[1] === ring.at(-1) ? ring.slice(0, -2) : ring))
    .filter((ring) => ring.length >= 6)
    .map((ring) => ({ ring, box: pathBBox({ nums: ring }), area: ringArea(ring) })),
);

/** Replaces each curve by `stepsFor(bend)` lines, where `bend` is the larger second difference of its four points. */
export function flatten(tile: EngineTile, stepsFor: (bend: number) => number): Ring[] {
  return parsedTile(tile).flatMap(({ ops, nums }) => {
    const rings: number[][] = [];
    let ring: number[] = [];
    let next = 0;
    for (const op of ops) {
      // What follows a Z without an M goes on from the start of the subpath that it closed.
      if (op === "M" || op === "Z") rings.push((ring = op === "M" ? [] : ring.slice(0, 2)));
      if (op === "Z") continue;
      const numbers = nums.slice(next, (next += numbersOf(op)));
      if (next > nums.length) break;
      if (op === "C" && ring.length > 0) appendCurve(ring, numbers as unknown as Curve, stepsFor);
      else ring.push(...numbers.slice(-2));
    }
    return rings.filter(({ length }) => length > 2);
  });
}

type Curve = readonly [x1: number, y1: number, x2: number, y2: number, x3: number, y3: number];

function appendCurve(ring: number[], [x1, y1, x2, y2, x3, y3]: Curve, stepsFor: (bend: number) => number): void {
  const x0 = ring.at(-2)!;
  const y0 = ring.at(-1)!;
  const steps = stepsFor(
    Math.max(Math.hypot(x0 - 2 * x1 + x2, y0 - 2 * y1 + y2), Math.hypot(x1 - 2 * x2 + x3, y1 - 2 * y2 + y3)),
  );
  for (let step = 1; step <= steps; step++) {
    const t = step / steps;
    const u = 1 - t;
    ring.push(
      u * u * u * x0 + 3 * u * t * (u * x1 + t * x2) + t * t * t * x3,
      u * u * u * y0 + 3 * u * t * (u * y1 + t * y2) + t * t * t * y3,
    );
  }
}
