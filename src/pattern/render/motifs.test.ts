/*
 * Checks where motifs are placed and which points end up inked. The layout cases pass a fill to
 * layoutFill and compare centres and sizes as text, while the ink cases draw with fillArea or
 * stampItems and probe single points of the result. Both start from a base fill or stamp whose
 * fields a case may override, so the expected numbers also depend on those defaults.
 */
import { describe, expect, test } from "vitest";
import { layoutFill } from "#pattern/render/fill-layout.ts";
import { fillArea, fillCapacity, stampItems } from "#pattern/render/motifs.ts";
import type { Fill, Stamp } from "#pattern/template/built-geometry.ts";
import { inkOf, points, ringTile, sawTile, solidTile, tileOf } from "#pattern/testing/sheets.ts";

const ITEM = { id: "item", partId: "part", label: "", linkGroup: "group" };
const rectangle = (x0: number, y0: number, x1: number, y1: number) => points(x0, y0, x1, y0, x1, y1, x0, y1);
/** Motifs of 20 with gaps of 10, in an area of 100 by 200. */
const fillOf = (changes: Partial<Fill>): Fill => ({
  ...ITEM,
  area: rectangle(0, 0, 100, 200),
  mode: "column",
  motifSize: 20,
  gap: 10,
  ...changes,
});
const stampOf = (id: string, ...at: number[]): Stamp => ({ ...ITEM, id, at: points(...at), size: 34 });

/** Each motif as x, y and size. */
const placed = (changes: Partial<Fill>, mirrored = false): string[] =>
  layoutFill(fillOf(changes), { x: 0, y: 0, w: 1, h: 1 }, mirrored).motifs.map(({ cx, cy, s }) =>
    [cx, cy, s].map((value) => Number(value.toFixed(1))).join(" "),
  );

describe("fills", () => {
  // The column and medallion results are centred on 95, not 100, as if the last 10 of the 200 were
  // set aside as a gap. In the shrunk column, two motifs of 90 and one gap of 10 fill the other
  // 190.
  test.each<[string, Partial<Fill>, string[]]>([
    ["a column spreads over the length", { motifSize: 50 }, ["50 25 50", "50 95 50", "50 165 50"]],
    ["a counted column stays together", { count: 2 }, ["50 59 20", "50 131 20"]],
    ["a column shrinks to its count", { motifSize: 100, count: 2 }, ["50 45 90", "50 145 90"]],
    ["a medallion", { mode: "medallion", motifSize: 500, count: 2 }, ["50 95 80"]],
    ["three medallions", { mode: "medallion", motifSize: 500, count: 3 }, ["50 27 36", "50 95 80", "50 163 36"]],
    ["a grid", { mode: "grid", motifSize: 40, area: rectangle(0, 0, 100, 60) }, ["25 30 40", "75 30 40"]],
    ["a counted zigzag", { mode: "zigzag", count: 3 }, ["35 81.4 20", "65 100 20", "35 118.6 20"]],
    ["a scatter", { mode: "scatter", area: rectangle(0, 0, 100, 60) }, ["50 12.8 20", "20 47.3 20", "80 47.3 20"]],
    ["no area", { area: points(0, 0, 100, 100) }, []],
    ["no room", { mode: "grid", motifSize: 101 }, []],
  ])("%s", (_, changes, motifs) => {
    expect(placed(changes)).toEqual(motifs);
  });

  test("a mirrored zigzag starts on the other side", () => {
    expect(placed({ mode: "zigzag", count: 2 }, true)).toEqual(["65 90.7 20", "35 109.3 20"]);
  });

  test("an all-over repeat drops every other column, and covers its area to the edge and no further", () => {
    const allover = { mode: "allover", gap: 0, area: rectangle(0, 0, 90, 95) } as const;
    expect(placed(allover)).toEqual(expect.arrayContaining(["45 10 20", "65 0 20", "25 100 20"]));
    // The motif at 25, 100 is centred below the area but reaches up to 90, so it inks 26, 94. The
    // clip ends the ink at x = 90.
    const isInked = inkOf(fillArea(fillOf(allover), solidTile(), []));
    expect(points(1, 1, 89, 1, 89, 94, 26, 94, 91, 50).map(isInked)).toEqual([true, true, true, true, false]);
  });

  test("a hole takes out the motif that it meets and the stems that led there, but not from the count", () => {
    const column = fillOf({ motifSize: 50, stem: true });
    // The third motif spans 25 to 75 across and 140 to 190 down, so it meets the hole's corner at
    // 70, 180. The stem at 50, 130 is itself clear of the hole, and goes because it joins that
    // motif.
    const isInked = inkOf(fillArea(column, solidTile(), [rectangle(70, 180, 120, 220)]));
    expect(points(50, 25, 50, 60, 50, 95, 50, 130, 50, 165).map(isInked)).toEqual([true, true, true, false, false]);
    expect([fillCapacity(column, solidTile()), fillCapacity(column, undefined)]).toEqual([3, 0]);
  });

  test("ink without height does not fill a grid with millions of lines", () => {
    expect(fillCapacity(fillOf({ mode: "grid", gap: 0 }), tileOf("", 100, "M0 50 L100 50 Z"))).toBe(0);
  });
});

test("a right-hand stamp is flipped, and a position that meets a hole stays empty", () => {
  const inkBeside = (id: string) => {
    const isInked = inkOf(stampItems(stampOf(id, 0, 0, 100, 0), sawTile(), [rectangle(110, 0, 120, 10)]));
    return points(-10, 0, 10, 0, 100, 15).map(isInked);
  };
  expect(inkBeside("jeeg.L.kudok")).toEqual([false, true, false]);
  expect(inkBeside("jeeg.R.kudok")).toEqual([true, false, false]);
});

test("motifs that overlap do not erase each other, and those that only touch share one item", () => {
  // Boxes of 34 overlap from 7 to 17 and from 31 to 41, and the probes sit in the middle of both.
  // The first and third are clear of each other and can share an item, while the second needs its
  // own.
  const caps = stampItems(stampOf("caps", 0, 0, 24, 0, 48, 0), solidTile(), []);
  expect(points(12, 0, 36, 0).map(inkOf(caps))).toEqual([true, true]);
  // A gap of -30 is raised to 40 % of the motif.
  const isInked = inkOf(fillArea(fillOf({ mode: "zigzag", gap: -30 }), solidTile(), []));
  expect(Array.from({ length: 150 }, (_, i) => isInked({ x: 50, y: 20.3 + i }))).not.toContain(false);
  // At a spacing of 34 the boxes meet at 17 and 51 without overlapping, so one group takes all
  // three.
  expect(stampItems(stampOf("caps", 0, 0, 34, 0, 68, 0), ringTile(), [])).toHaveLength(1);
});
