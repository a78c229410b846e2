/*
 * Tests the tracer mostly from end to end, on pictures computed from formulas, so that the right
 * answer is known at each point. A shape is a function that tells ink from ground. The scan helper
 * renders it with blur and repeatable noise, tracePicture traces it, and the paths are flattened
 * and filled into a shape again, which overlap compares with the first. Later tests cover blank
 * pages, sizes and raw grids.
 */
import { describe, expect, test } from "vitest";
import { parsePath, pathBBox } from "#pattern/geometry/path-data.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { inPoly } from "#pattern/geometry/polygons.ts";
import { outlinesOf } from "#pattern/trace/outlines.ts";
import { newPlane, type Picture } from "#pattern/trace/pixels.ts";
import { potraceTrace } from "#pattern/trace/trace-grid.ts";
import { guessKind, tracedSize, tracePicture } from "#pattern/trace/trace-picture.ts";
import { tappePathProblem } from "#shared/business/tappe/path-data.ts";

type Shape = (x: number, y: number) => boolean;

/**
 * A multiplicative generator: the seed must not be 0, or the state would stay there. The products
 * stay far below 2 ** 53, so they are exact, and equal seeds give equal noise on any machine.
 */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647;
}

/** Grey ink on grey paper, blurred over `blur` pixels either way, with noise of up to `noise` levels. */
function scan(shape: Shape, width: number, height: number, { blur = 1.5, noise = 30, ink = 35, paper = 220 } = {}) {
  const random = randomFrom(7);
  // 25 sample points round the pixel's centre. With a blur of 0 they all coincide there, so a
  // pixel is either wholly ink or wholly paper.
  const taps = [-1, -0.5, 0, 0.5, 1].flatMap((x, _, all) => all.map((y) => [0.5 + x * blur, 0.5 + y * blur] as const));
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let i = 0; i < width * height; i++) {
    const cover = taps.filter(([x, y]) => shape((i % width) + x, Math.floor(i / width) + y)).length / taps.length;
    // By default a cover of 0.4 gives 220 - 185 * 0.4 = 146, plus or minus up to 30. Red, green
    // and blue get the same level, so no pixel looks red, and alpha stays 255.
    data.fill(paper + (ink - paper) * cover + (2 * random() - 1) * noise, 4 * i, 4 * i + 3);
  }
  return { width, height, data } satisfies Picture;
}

const CLEAN = { blur: 0, noise: 0, ink: 0, paper: 255 };

/**
 * Replaces each curve by eight points on it, so that a path can be tested as a polygon. Z adds no
 * point.
 */
function flatten(path: string): Point[] {
  const { ops, nums } = parsePath(path);
  const points: Point[] = [];
  let next = 0;
  const take = () => ({ x: nums[next++]!, y: nums[next++]! });
  for (const op of ops) {
    if (op === "M" || op === "L") points.push(take());
    if (op !== "C") continue;
    // The order matters: the current point is read first, then each take advances through the two
    // control points and the end.
    const [a, b, c, d] = [points.at(-1)!, take(), take(), take()];
    // Eighths are exact in binary, so t reaches 1 and the curve's end is included.
    for (let t = 1 / 8; t <= 1; t += 1 / 8) {
      const along = (axis: "x" | "y") =>
        (1 - t) ** 3 * a[axis] + 3 * t * (1 - t) * ((1 - t) * b[axis] + t * c[axis]) + t ** 3 * d[axis];
      points.push({ x: along("x"), y: along("y") });
    }
  }
  return points;
}

function filled(paths: readonly string[]): Shape {
  const rings = paths.map(flatten);
  // Even-odd filling: a point in a hole lies inside two rings and is ground, and one on an island
  // in that hole lies inside three and is ink.
  return (x, y) => rings.filter((ring) => inPoly(ring, x, y)).length % 2 === 1;
}

/** Intersection over union, at the best of the shifts: a tile does not say where in the picture it was. */
function overlap(tile: ReturnType<typeof tracePicture>["tile"], shape: Shape, shifts: readonly Point[]): number {
  const traced = filled(tile.paths);
  const samples = Array.from({ length: tile.widthUnits * tile.heightUnits }, (_, i) => {
    // One sample a unit square, off its centre, so that samples keep clear of edges on whole or
    // half coordinates.
    const [x, y] = [(i % tile.widthUnits) + 0.37, Math.floor(i / tile.widthUnits) + 0.61];
    return { x, y, isInk: traced(x, y) };
  });
  const scores = shifts.map((shift) => {
    // 2 means ink in both, 1 in just one of them. With 90 twos and 10 ones the score is 90 / 100 =
    // 0.9.
    const inked = samples.map(({ x, y, isInk }) => Number(isInk) + Number(shape(x + shift.x, y + shift.y)));
    return inked.filter((count) => count === 2).length / inked.filter(Boolean).length;
  });
  return Math.max(...scores);
}

const radius = (x: number, y: number) => Math.hypot(x - 100, y - 100);
const disc: Shape = (x, y) => radius(x, y) < 30;
/**
 * Bands 16 wide, of which numbers 0, 2 and 4 are ink: a disc and two rings, which makes 1 + 2 + 2
 * = 5 outlines.
 */
const target: Shape = (x, y) => radius(x, y) < 80 && Math.floor(radius(x, y) / 16) % 2 === 0;
/**
 * Eight petals, whose edge swings between 40 and 80 from the centre, round an empty eye of radius
 * 14.
 */
const flower: Shape = (x, y) =>
  radius(x, y) > 14 && radius(x, y) < 60 + 20 * Math.cos(8 * Math.atan2(y - 100, x - 100));
/**
 * Ink lies where the sum of the two fractions is between 0.5 and 1, which leaves the middle empty.
 */
const lozenge: Shape = (x, y) => Math.abs(Math.abs(x - 100) / 80 + Math.abs(y - 100) / 55 - 0.75) < 0.25;
const block: Shape = (x, y) => x > 20 && x < 70 && y > 30 && y < 60;

describe("motifs", () => {
  test.each([
    ["a disc", disc, 1],
    ["rings inside rings", target, 5],
    ["a flower with an eye", flower, 2],
    ["a hollow lozenge", lozenge, 2],
  ])("%s survives noise and blur, with its holes", (_, shape, outlines) => {
    const { tile, inverted } = tracePicture(scan(shape, 200, 200), "motif");
    // The figures are centred on 100, so a tile of size 60 should start near 70. One pixel either
    // way allows for rounding.
    const around = (size: number) => [-1, 0, 1].map((by) => Math.round(100 - size / 2) + by);
    const shifts = around(tile.widthUnits).flatMap((x) => around(tile.heightUnits).map((y) => ({ x, y })));
    expect(overlap(tile, shape, shifts)).toBeGreaterThanOrEqual(0.97);
    expect([tile.paths.length, inverted, tile.meta.periodPx]).toEqual([outlines, false, 0]);
    expect(tile.paths.flatMap((path) => tappePathProblem(path) ?? [])).toEqual([]);
  });

  test("a disc becomes a few curves, and a block keeps its corners whatever specks lie around", () => {
    const [round] = tracePicture(scan(disc, 200, 200, { noise: 0 }), "motif").tile.paths;
    // Curves only, with no L, and no minus sign either: the coordinates must not be negative.
    expect(round).toMatch(/^M[\d. ]+(C[\d. ]+){4,10}Z$/);
    // Without blur a pixel is sampled at its centre alone, so this equality marks exactly one
    // pixel.
    const speckled: Shape = (x, y) => block(x, y) || (x === 90.5 && y === 5.5);
    const { tile } = tracePicture(scan(speckled, 100, 100, CLEAN), "motif");
    // The block covers 50 by 30 pixels, and the tile adds 2 on each side. A speck that survived
    // would widen it.
    expect([tile.widthUnits, tile.heightUnits]).toEqual([54, 34]);
    // Four corners and the middles of four edges, all exactly level or upright.
    const points = tile.paths.flatMap((path) => flatten(path).slice(1));
    // The set merges exactly equal values only, so an edge that is slightly off level would add
    // another entry.
    const levels = (axis: "x" | "y") => [...new Set(points.map((point) => point[axis]))].sort((a, b) => a - b);
    expect([points.length, levels("x").map(Math.round), levels("y").map(Math.round)]).toEqual([
      8,
      [2, 27, 52],
      [2, 17, 32],
    ]);
  });

  test("a light figure on a dark ground is traced like a dark one on white", () => {
    const light = tracePicture(scan(flower, 200, 200, { ...CLEAN, ink: 255, paper: 0 }), "motif");
    // Inverting pure black and white gives the very same pixels, so everything but the flag must
    // be equal.
    expect(light).toEqual({ ...tracePicture(scan(flower, 200, 200, CLEAN), "motif"), inverted: true });
  });
});

describe("strips", () => {
  // Each bead is a ring from radius 11 to 25, above a band that runs the whole length.
  const beads =
    (period: number): Shape =>
    (x, y) =>
      Math.abs(Math.hypot((x % period) - period / 2, y - 32) - 18) < 7 || (y > 66 && y < 76);

  // None of these but 100 divides 700, so incomplete repeats are covered too: 131 fits five times
  // and leaves 45.
  test.each([57, 83, 100, 131])("a repeat of %i pixels is found and drawn", (period) => {
    const { tile } = tracePicture(scan(beads(period), 700, 80), "border");
    expect(tile).toMatchObject({ widthUnits: period, heightUnits: 80, meta: { periodPx: period, sourceWidthPx: 700 } });
    // The tile starts at a seam that the test does not know, so each column of the period is tried
    // as its start.
    const shifts = Array.from({ length: period }, (_, x) => ({ x, y: 0 }));
    expect(overlap(tile, beads(period), shifts)).toBeGreaterThanOrEqual(0.97);
    // The seam runs between two beads: the bead, its hole and the band are one outline each.
    expect([tile.paths.length, tile.meta.watermarkMasked]).toEqual([3, false]);
  });

  // A tile is a whole number of pixels wide, so a fractional period can only be approximated.
  test.each([83.1, 83.5, 99.8])("a repeat of %f pixels is found within a pixel", (period) => {
    const { widthUnits } = tracePicture(scan(beads(period), 700, 80), "border").tile;
    expect(Math.abs(widthUnits - period)).toBeLessThanOrEqual(1);
  });

  test.each([0.4, 1, -2])("a strip that is tilted by %f degrees is drawn level", (degrees) => {
    const [cos, sin] = [Math.cos, Math.sin].map((of) => of((degrees * Math.PI) / 180)) as [number, number];
    // The added 100 keeps x positive after the rotation, since % of a negative number is negative.
    // Moving the drawing down by 15 leaves room above and below: at 2 degrees the ends shift by
    // about 12 pixels.
    const level: Shape = (x, y) => beads(100)(x + 100, y - 15);
    // Maps each point of the picture back into the level drawing, turning about the picture's
    // centre, 350 55.
    const tilted: Shape = (x, y) =>
      level(350 + (x - 350) * cos + (y - 55) * sin, 55 - (x - 350) * sin + (y - 55) * cos);
    const { tile } = tracePicture(scan(tilted, 700, 110), "border");
    expect([tile.widthUnits, tile.paths.length]).toEqual([100, 3]);
    const shifts = Array.from({ length: 100 }, (_, x) => ({ x, y: 0 }));
    expect(overlap(tile, level, shifts)).toBeGreaterThanOrEqual(0.97);
  });

  test("a level strip of slanted strokes is not turned", () => {
    // Over 300 pixels the strokes fall by 0.04 * 300 = 12, exactly their spacing, so the repeat
    // joins up. The slope is below the limit of 0.05 in the tilt search, which can therefore take
    // it for a tilt.
    const strokes: Shape = (x, y) => y > 10 && y < 70 && (y - 0.04 * (x % 300) + 120) % 12 < 5;
    const { tile } = tracePicture(scan(strokes, 900, 80, CLEAN), "border");
    expect(tile.widthUnits).toBe(300);
  });

  test("a red stamp over one repeat leaves no mark", () => {
    const clean = tracePicture(scan(beads(100), 600, 80, CLEAN), "border").tile;
    const stamped = scan(beads(100), 600, 80, CLEAN);
    // The stamp lies wholly within the third of six repeats, even after the mask has spread by 2
    // pixels, so five remain to fill it in.
    for (let y = 10; y < 50; y++) for (let x = 220; x < 270; x++) stamped.data.set([200, 0, 0], 4 * (y * 600 + x));
    expect(tracePicture(stamped, "border").tile).toEqual({ ...clean, meta: { ...clean.meta, watermarkMasked: true } });
  });

  test("a picture too narrow to repeat is padded with white", () => {
    const narrow = scan((_, y) => y > 2 && y < 5, 20, 8, CLEAN);
    const { tile } = tracePicture(narrow, "border");
    const { x0, x1 } = pathBBox(parsePath(tile.paths.join(" ")));
    // Columns 20 to 31 have no pixels to average and become white, so the ink keeps its 20 pixels.
    expect([tile.widthUnits, Math.round(x1 - x0)]).toEqual([32, 20]);
  });
});

test.each([
  ["motif", { paper: 255, noise: 0 }],
  ["motif", { paper: 0, noise: 0 }],
  ["motif", { paper: 235, noise: 15 }],
  ["border", { paper: 235, noise: 15 }],
] as const)("a blank %s has no ink: %o", (kind, look) => {
  const blank = scan(() => false, 160, 40, look);
  expect(() => tracePicture(blank, kind)).toThrow("no ink found");
});

test.each(["motif", "border"] as const)("an unevenly lit page has no ink as a %s, and a faint figure has", (kind) => {
  const page = scan(() => false, 400, 100, { paper: 210, noise: 10 });
  // i >> 2 is the pixel's index, so the paper fades from about 210 at the left to 110 at the
  // right, with no edge in between.
  const data = page.data.map((level, i) => level - ((i >> 2) % 400) / 4);
  expect(() => tracePicture({ ...page, data }, kind)).toThrow("no ink found");
  // The block recurs every 100 pixels, so that one picture serves both as a strip and as a motif.
  const faint = scan((x, y) => block(x % 100, y), 400, 100, { paper: 160, ink: 105, noise: 5 });
  expect(tracePicture(faint, kind).tile.paths.length).toBeGreaterThan(0);
});

// The first two rows sit on either side of the aspect of 4. In the third, 40 million pixels shrink
// by the root of 24 / 40, about 0.775. In the last, a width of 0.22 is raised to 1.
test.each([
  [4000, 1000, "border", 4000, 1000],
  [3999, 1000, "motif", 2000, 500],
  [20_000, 2000, "border", 15_492, 1549],
  [1, 9000, "motif", 1, 2000],
])("a picture of %i by %i is taken for a %s, and traced at %i by %i", (w, h, kind, width, height) => {
  expect([guessKind(w, h), tracedSize(w, h, guessKind(w, h))]).toEqual([kind, { width, height }]);
});

test("any grid is enclosed exactly by its outlines, and gives well-formed paths", () => {
  const random = randomFrom(11);
  for (let round = 0; round < 60; round++) {
    const grid = newPlane(24, 18);
    // The share of ink rises from 1/61 to 60/61 over the rounds, from lone specks to lone holes.
    grid.data.set(grid.data.map(() => Number(random() < (round + 1) / 61)));
    const outlines = [...outlinesOf(grid, 0)];
    const inside = (i: number) => outlines.filter((ring) => inPoly(ring, (i % 24) + 0.5, Math.floor(i / 24) + 0.5));
    // Mapping a byte array gives a byte array, so the parities compare directly with the grid.
    expect(grid.data.map((_, i) => inside(i).length % 2)).toEqual(grid.data);
    // With a turdSize of 0 even single pixels must yield valid paths.
    const paths = potraceTrace(grid, { scale: 1, turdSize: 0, tolerance: 0.3 });
    expect(paths.flatMap((path) => tappePathProblem(path) ?? [])).toEqual([]);
  }
});

test("a diagonal hairline stays one shape", () => {
  const grid = newPlane(12, 12);
  // Index 13 * i is column i of row i, so neighbours touch at their corners only and must still be
  // joined.
  for (let i = 0; i < 12; i++) grid.data[13 * i] = 1;
  expect([...outlinesOf(grid, 0)]).toHaveLength(1);
});
