/*
 * Checks motif finding, cropping and path reading on small tiles made of rectangles. The table
 * pairs each strip with the motifs expected from it, in order. The last two tests compare crops
 * and parsed sub-paths directly, including empty results and malformed input.
 */
import { expect, test } from "vitest";
import { extractMotifs } from "#pattern/trace/find-motifs.ts";
import { cropTile, parseSubs, type Tile } from "#pattern/trace/sub-paths.ts";

const box = (x: number, y: number, w: number, h: number) =>
  `M${x} ${y} L${x + w} ${y} ${x + w} ${y + h} ${x} ${y + h} Z`;
const strip = (paths: string[], widthUnits = 100, heightUnits = 20): Tile => ({
  id: "s",
  name: "Rose",
  widthUnits,
  heightUnits,
  paths,
});
/**
 * Five copies, 20 apart, fill the default width of 100.
 */
const repeated = (draw: (x: number) => string[]) => [0, 20, 40, 60, 80].flatMap(draw);
const BLOCKS = repeated((x) => [box(x + 4, 4, 12, 12)]);
const GROUND = box(0, 0, 100, 20);
/**
 * The bar starts 5 below the eye, more than the gap of 1.5, so the two stay separate figures. The
 * bar is a single sub-path and is not proposed alone, which leaves the whole repeat and the eye.
 */
const EYE_AND_BAR = repeated((x) => [box(x + 4, 1, 12, 10), box(x + 8, 4, 4, 4), box(x + 4, 16, 12, 2)]);

// In the narrow tile the upper squares are 1 apart and join into 13x6, while the lower one is 3
// away and stays alone.
test.each([
  ["blocks between bands", strip([...BLOCKS, box(0, 0, 100, 1), box(0, 19, 100, 1)]), ["12x12:1"]],
  ["blocks in a ground", strip([GROUND, ...BLOCKS]), ["20x20:2"]],
  ["a repeat of several figures", strip(EYE_AND_BAR), ["12x17:3", "12x10:2"]],
  ["a narrow tile", strip([box(1, 1, 6, 6), box(8, 1, 6, 6), box(1, 10, 6, 6)], 15), ["13x6:2", "6x6:1"]],
  [
    "two figures with a neck",
    strip([box(0, 5, 30, 10), box(29, 9, 12, 2), box(40, 3, 30, 14)]),
    ["30x10:1", "41x14:2"],
  ],
  ["twins and a speck", strip([box(1, 1, 6, 6), box(1, 10, 6.2, 6), box(12, 1, 1, 1)], 15), ["6x6:1"]],
  ["one figure at the edge of a ground", strip([GROUND, box(0.5, 4, 12, 12)]), ["13.5x14:2"]],
  ["a bare ground", strip([GROUND]), []],
  ["a tile without height", strip([box(1, 1, 6, 6)], 100, 0), ["6x6:1"]],
])("the right motifs are found in %s", (_, tile, expected) => {
  // Written as width x height:number of paths, so 12x17:3 is 12 wide, 17 high and has three paths.
  const found = extractMotifs(tile).map((motif) => `${motif.widthUnits}x${motif.heightUnits}:${motif.paths.length}`);
  expect(found).toEqual(expected);
});

test("a crop takes the figures whose centre it holds, and moves them to the origin", () => {
  // The centres lie at x 10, 30, 50 and so on, all at y 10. The crop reaches from 30 to 49.9 and
  // down to 10, so the second block counts with its centre on the border, and the third just
  // misses.
  expect(cropTile(strip(BLOCKS), { x: 30, y: 0, w: 19.9, h: 10 })).toEqual({
    id: "s-crop",
    name: "Rose crop",
    widthUnits: 12,
    heightUnits: 12,
    paths: ["M0 0 L12 0 L12 12 L0 12 Z"],
  });
  expect(cropTile(strip(BLOCKS), { x: 0, y: 0, w: 1, h: 1 })).toMatchObject({ widthUnits: 0, paths: [] });
});

test("untidy paths are read as far as they make sense", () => {
  const [open, curved, ...rest] = parseSubs("7 l1 1 +4 5 9 M3 m0 0 L1e1 0 C10 5 5 10 0 10 Z 50 50");
  // The length 5 is the distance from 1 1 to 4 5; the stray 7 and the unpaired 9 leave no trace.
  expect([open, rest]).toMatchObject([{ x0: 1, x1: 4, y1: 5, len: 5 }, []]);
  // 24.14 is 10 for the line plus 14.14, the straight distance between the curve's ends. The
  // closing edge adds nothing.
  expect(curved).toMatchObject({ x1: 10, y1: 10, len: expect.closeTo(24.14) });
  expect(parseSubs("Z")).toEqual([]);
});
