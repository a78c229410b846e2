/*
 * Checks strips along lanes from the tile's mirror axis, through the layout of phases, to the
 * drawn ink. The lanes come from built geometry or from short handmade paths. Layout tests read
 * the knots and pitches directly. Drawing tests turn the items of drawLane into a yes-or-no ink
 * lookup with inkOf and probe it at many points, so they depend on what is covered and not on how
 * the items are divided.
 */
import { describe, expect, test } from "vitest";
import { mitreQuads } from "#pattern/geometry/offsets.ts";
import { moved, type Point } from "#pattern/geometry/point.ts";
import { drawLane } from "#pattern/render/lanes/draw-lane.ts";
import { layoutLane } from "#pattern/render/lanes/layout.ts";
import { prepareLane } from "#pattern/render/lanes/prepare.ts";
import { tileAxis } from "#pattern/render/tile-analysis.ts";
import { build } from "#pattern/template/build.ts";
import type { Lane } from "#pattern/template/built-geometry.ts";
import { newSetParams, type ParamMap } from "#pattern/template/params.ts";
import { inkOf, points, ringTile, sawTile, solidTile, tileOf } from "#pattern/testing/sheets.ts";

const laneOf = (id: string, changes: ParamMap = {}): Lane =>
  build({ ...newSetParams(), ...changes }).lanes.find((lane) => lane.id === id)!;
/**
 * Everything but the width, the closing and the path comes from a built lane, including its id and
 * outward side, which drawLane uses for the direction of the strip.
 */
const along = (closed: boolean, ...numbers: number[]): Lane => ({
  ...laneOf("daaman.1"),
  width: 10,
  closed,
  path: points(...numbers),
});
/**
 * The offset of 0.37 keeps the samples off both ends and off the middle, where a tile's edges and
 * axes tend to lie. Two shares are 0.185 and 0.685.
 */
const shares = (count: number) => Array.from({ length: count }, (_, i) => (i + 0.37) / count);
const between = (a: Point, b: Point, share: number) => moved(a, moved(b, a, -1), share);
/** How far a phase lies from the nearest multiple of a period. */
const offBy = (phase: number, period: number) => Math.abs(phase - period * Math.round(phase / period));

// The last column is the axis as a fraction of the tile's width: the triangle from 0 to 50 has its
// tip at 25 of 100, hence 0.25.
test.each([
  ["its middle", ringTile(), true, 0],
  ["a quarter", tileOf("", 100, "M0 0 L50 0 L25 100 Z"), true, 0.25],
  ["nothing", tileOf("", 100, "M0 0 L100 100 L0 100 Z"), false, expect.any(Number)],
  ["nothing, for want of ink", tileOf("", 100), false, 0],
])("a tile that is symmetric about %s", (_, tile, symmetric, a) => {
  expect(tileAxis(tile)).toMatchObject({ symmetric, a });
});

describe("layout", () => {
  test("a symmetric ring starts at the bottom of its axis, any other in the middle of its longest side", () => {
    const house = prepareLane(along(true, 50, 0, 100, 40, 100, 200, 0, 200, 0, 40))!;
    expect([house.path[0], house.path[house.q!]]).toEqual(points(50, 200, 50, 0));
    // The longest side is the slope of about 316, so the path begins at its middle. That point is
    // a seam and no corner, which is why only the first reversal is false.
    const wedge = prepareLane(along(true, 0, 0, 100, 0, 100, 300))!;
    expect([wedge.path[0], wedge.seam, wedge.reversal]).toEqual([{ x: 50, y: 150 }, true, [false, true, true, true]]);
  });

  test("a vertex that hardly turns is no corner", () => {
    // The turns are about 0.23 and 0.69 degrees, so this pins the limit for a smooth vertex
    // between them. The ends of an open path are not smooth.
    expect(prepareLane(along(false, 0, 0, 100, 0, 200, 0.4, 300, 2))?.smooth).toEqual([false, true, false, false]);
  });

  test.each(["jeeg.L.1", "jeeg.R.3", "pendul.2", "back.neck.1"])("%s has a mirror axis on every corner", (id) => {
    const { mode, segs, pMin, pMax, pNatural } = layoutLane(laneOf(id), ringTile(), 1, 0.15)!;
    expect(mode).toBe("zoned");
    // The ring tile's axes lie half a repeat apart, so a corner's phase must be a multiple of 0.5.
    // The first segment is left out because its start need not be a corner.
    for (const { knots } of segs.slice(1)) expect(offBy(knots[0]!.psi, 0.5)).toBeLessThan(1e-9);
    expect(pMin / pNatural).toBeGreaterThanOrEqual(0.85);
    expect(pMax / pNatural).toBeLessThanOrEqual(1.15);
  });

  test("the axis that cuts no ink lands on the corner", () => {
    // A repeat is 40 long here, so the first side holds 10.25 repeats and its corner falls on an
    // axis only if the layout stretches them.
    const corner = along(false, 0, 0, 410, 0, 410, 410);
    const phaseOnCorner = (...paths: string[]) =>
      offBy(layoutLane(corner, tileOf("", 400, ...paths), 1, 0.15)!.segs[1]!.knots[0]!.psi, 1);
    expect(phaseOnCorner("M150 0 L250 0 L250 100 L150 100 Z")).toBeCloseTo(0);
    expect(phaseOnCorner("M0 0 L50 0 L50 100 L0 100 Z", "M350 0 L400 0 L400 100 L350 100 Z")).toBeCloseTo(0.5);
  });

  test("corners that would need more stretch than is allowed get one pitch, near the natural one", () => {
    // The middle side holds 1.25 repeats of 100 mm, and the axes are half a repeat apart.
    const lane = along(false, 0, 0, 0, 300, 125, 300, 125, 0);
    // Between two axes the middle side would take 1 repeat of 125 or 1.5 of about 83. Either is
    // within a cap of 0.5, and neither within 0.08.
    const long = tileOf("", 1000, "M500 0 L1000 50 L500 100 L0 50 Z");
    expect(layoutLane(lane, long, 1, 0.5)?.mode).toBe("zoned");
    const { mode, pMin, pMax } = layoutLane(lane, long, 1, 0.08)!;
    expect(mode).toBe("uniform");
    expect(pMax).toBeCloseTo(pMin);
    expect(Math.abs(pMin - 100)).toBeLessThanOrEqual(8.001);
  });

  test("a ring with a seam closes on a whole repeat", () => {
    const { segs } = layoutLane(along(true, 0, 0, 133, 0, 133, 301), sawTile(), 1, 0.15)!;
    expect(offBy(segs.at(-1)!.knots.at(-1)!.psi - segs[0]!.knots[0]!.psi, 1)).toBeLessThan(1e-9);
  });
});

/**
 * The mirror test below takes the first four by position, so the place of a new entry decides
 * whether it runs there.
 */
const SHAPES: [string, Lane][] = [
  ["square corners", laneOf("jeeg.L.2")],
  ["steps", laneOf("jeeg.R.1", { yokeCorner: 1 })],
  ["a pointed ring", laneOf("pendul.1")],
  ["an arch", laneOf("pendul.3", { pocketShape: 2 })],
  ["a round neck", laneOf("back.neck.1", { backNeckShape: 1 })],
];

describe("drawing", () => {
  test.each(SHAPES)("a solid strip fills %s without a gap and stays in its lane", (_, lane) => {
    const isInked = inkOf(drawLane(lane, solidTile(), 0.15));
    // The shares 0.001 and 0.999 probe right beside the corners, where a gap between two runs
    // would show.
    const pointsOn = (width: number, across: number[]) =>
      mitreQuads(lane.path, lane.closed, width).flatMap(([leftStart, leftEnd, rightEnd, rightStart]) =>
        [0.001, ...shares(150), 0.999].flatMap((t) =>
          across.map((share) => between(between(leftStart, leftEnd, t), between(rightStart, rightEnd, t), share)),
        ),
      );
    expect(pointsOn(lane.width, [0, 0.3, 0.7, 1]).filter((point) => !isInked(point))).toEqual([]);
    // The extra 0.5 puts the probed edges 0.25 outside the lane on both sides.
    expect(pointsOn(lane.width + 0.5, [0, 1]).filter(isInked)).toEqual([]);
  });

  test.each(SHAPES.slice(0, 4))(
    "with %s, the strip beyond each corner is the mirror image of that before",
    (_, lane) => {
      for (const tile of [sawTile(), ringTile()]) {
        const isInked = inkOf(drawLane(lane, tile, 0.15));
        // Only the corners, directions and normals of this layout are used, so its sign need not
        // match the one that drawLane works out.
        const { segs, prep } = layoutLane(lane, tile, 1, 0.15)!;
        const pairs = segs.slice(1).flatMap((after) => {
          const before = segs[after.i - 1]!;
          // Both sides are measured from the shared corner, the one before it with a negative
          // distance, so equal numbers name mirrored places.
          const at = ({ u, n }: typeof after, ahead: number, aside: number) =>
            isInked(moved(moved(after.start, u, ahead), n, (aside - 0.5) * lane.width));
          if (!prep.reversal[after.i]) return [];
          return shares(12).flatMap((t) =>
            shares(12).map((aside) => [at(before, -10 * t, aside), at(after, 10 * t, aside)]),
          );
        });
        // Without a minimum of ink, an empty drawing would pass the comparison below.
        expect(pairs.filter(([inked]) => inked).length).toBeGreaterThan(pairs.length / 10);
        // A few points may differ where they fall on the edge of the ink: of 576 pairs, at most 2.
        expect(pairs.filter(([before, after]) => before !== after).length).toBeLessThan(pairs.length / 200);
      }
    },
  );

  test("the patch over a corner has the ink of both sides, holes included", () => {
    const items = drawLane(along(false, 0, 0, 105, 0, 105, 100), ringTile(), 0.15);
    const [inPatch, inRuns] = [inkOf(items.filter(({ rings }) => rings)), inkOf(items.filter(({ aff }) => aff))];
    // The mitre line runs from (100, 5) through the corner (105, 0) to (110, -5), and the points
    // lie 0.3 to either side of it.
    const band = shares(80).flatMap((t) => [-0.3, 0.3].map((aside) => ({ x: 100 + 10 * t + aside, y: 5 - 10 * t })));
    expect(band.map(inPatch)).toEqual(band.map(inRuns));
    // Both answers must occur, or the band would have missed the ink or the holes.
    expect(new Set(band.map(inPatch)).size).toBe(2);
  });

  test("a sloping strip runs down to its cap line with both edges, and no further", () => {
    const lane = laneOf("tikon.2", { separateTriangle: 1 });
    const isInked = inkOf(drawLane(lane, solidTile(), 0.15));
    // The sides rise by 90 over 135, so a lane of 14 is cut over a width of 25.2.
    for (const { x, y } of [lane.path[0]!, lane.path[2]!]) {
      // Half of 25.2 is 12.6, so 12 to either side is just within the cut.
      for (const dx of [-12, 0, 12]) {
        expect([isInked({ x: x + dx, y: y - 0.05 }), isInked({ x: x + dx, y: y + 0.05 })]).toEqual([true, false]);
      }
    }
  });

  test("the tile's top lies on the outward edge", () => {
    const topBar = tileOf("", 100, "M0 0 L100 0 L100 30 L0 30 Z");
    // The lane spans y from -5 to 5. The probe at -4 is a tenth of the way in from the upper edge,
    // inside the bar only when the tile's top is there.
    const inkAbove = (outward: Lane["outward"]) =>
      inkOf(drawLane({ ...along(false, 0, 0, 100, 0), outward }, topBar, 0.15))({ x: 50, y: -4 });
    expect([inkAbove("left"), inkAbove("right")]).toEqual([true, false]);
  });

  test.each([
    ["a single point", along(false, 0, 0), ringTile()],
    ["a lane without length", along(false, 5, 5, 5, 5), ringTile()],
    ["a tile without paths", laneOf("pendul.1"), tileOf("", 100)],
    ["a tile too thin to see", laneOf("pendul.1"), tileOf("", 0.001, "M0 0 L0.001 0 L0 100 Z")],
  ])("%s draws nothing", (_, lane, tile) => {
    expect(drawLane(lane, tile, 0.15)).toEqual([]);
  });
});
