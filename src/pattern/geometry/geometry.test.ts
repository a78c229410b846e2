/*
 * Checks the geometry helpers through small shapes whose results can be worked out by hand.
 * Outlines are mostly compared as path text, which rounds to hundredths and so hides
 * floating-point noise. The last test holds the byte writer for rings to the text of `polyToPath`,
 * so a change to the number format must be made in both.
 */
import { describe, expect, test } from "vitest";
import { mitreVectors, offsetClosed, offsetExact, offsetPolyline } from "#pattern/geometry/offsets.ts";
import { fmt, parsePath, polyToPath, transformParsedInto } from "#pattern/geometry/path-data.ts";
import { type ScatterMode, scatterPoints } from "#pattern/geometry/placement.ts";
import type { Point } from "#pattern/geometry/point.ts";
import { boxHitsPoly, cutOut, inPoly, rectFits, signedArea } from "#pattern/geometry/polygons.ts";
import { ringsToPath } from "#pattern/geometry/ring-text.ts";
import { points } from "#pattern/testing/sheets.ts";

/**
 * Lets null through, so that a refused offset fails a comparison and does not throw.
 */
const text = (list: readonly Point[] | null) => list && polyToPath(list, false);
/**
 * Runs right and then down, which is clockwise as y points downward. The signs of offsets and
 * areas below depend on that.
 */
const square = (from: number, to: number) => points(from, from, to, from, to, to, from, to);

describe("path data", () => {
  // Further pairs after an M are read as L. In "1.5.5" the second point starts a new number, and
  // numbers without a command are kept.
  test.each([
    ["M0 0L10,5 C1 2 3 4 5 6z", "MLCZ", [0, 0, 10, 5, 1, 2, 3, 4, 5, 6]],
    ["m1e2-.5", "M", [100, -0.5]],
    ["M0 0 1 1 2 2 Z M3 3", "MLLZM", [0, 0, 1, 1, 2, 2, 3, 3]],
    ["L+5.e1 2.", "L", [50, 2]],
    ["1.5.5", "", [1.5, 0.5]],
    ["", "", []],
  ])("reads %j", (data, ops, nums) => {
    expect(parsePath(data)).toEqual({ ops: ops.split(""), nums });
  });

  // The matrix doubles and then adds 10 to x, so 1 1 becomes 12 2. The C has three of its six
  // numbers; it is dropped with them, which leaves none for the L, while Z needs none.
  test.each([
    ["M1 1 L2 2 Z", "M12 2 L14 4 Z"],
    ["M1 1 L2 2 C1 2 3 L Z", "M12 2 L14 4 Z"],
  ])("maps %j without inventing numbers", (data, mapped) => {
    const out: string[] = [];
    transformParsedInto(parsePath(data), [2, 0, 0, 2, 10, 0], out);
    expect(out.join(" ")).toBe(mapped);
  });

  test("writes hundredths without trailing zeros or minus zero", () => {
    // -0.005 rounds to minus zero hundredths and is written "0"; -0.006 rounds to -1 and keeps its
    // sign.
    const written = [12.345, 1.999, -3.2, 100, 1.05, 0.07, -0.005, -0.006, 1e-9].map(fmt);
    expect(written.join(" ")).toBe("12.35 2 -3.2 100 1.05 0.07 0 -0.01 0");
  });
});

describe("offsets", () => {
  const corner = points(0, 0, 10, 0, 10, 10);

  test("a corner is mitred, and a hairpin stays near", () => {
    expect(text(offsetPolyline(corner, 2, "left", false))).toBe("M0 -2 L12 -2 L12 10");
    expect(text(offsetExact(corner, 2))).toBe("M0 -2 L12 -2 L12 10");
    // The sides almost reverse, and an exact mitre would be about 40 long. The floor under the
    // divisor brings it to about 2.5.
    for (const { x, y } of mitreVectors(points(0, 0, 10, 0, 0, 0.5), false)) expect(Math.hypot(x, y)).toBeLessThan(10);
  });

  test("a clockwise polygon shrinks, and grows by a negative distance", () => {
    expect(text(offsetClosed(square(0, 10), 2))).toBe(text(square(2, 8)));
    expect(text(offsetClosed(square(0, 10), -2))).toBe(text(square(-2, 12)));
  });

  // The backward side is 1 long and loses 2 at its corner. Shrinking by 4.5 on both sides leaves
  // 10 - 9 = 1, and a side must keep more than 1.
  test.each([
    ["a side without length", offsetExact(points(0, 0, 0, 0, 10, 0), 2)],
    ["parallel sides", offsetExact(points(0, 0, 5, 0, 10, 0), 2)],
    ["a side that runs backward", offsetExact(points(0, 0, 1, 0, 1, 10), -2)],
    ["sides shrunk to 1", offsetClosed(square(0, 10), 4.5)],
    ["a repeated point", offsetClosed([...square(0, 10), { x: 0, y: 10 }], 1)],
  ])("no offset polygon is returned for %s", (_, offset) => {
    expect(offset).toBeNull();
  });
});

test.each<[ScatterMode, number, number, number[]]>([
  ["triangle", 600, 0, [5, 4, 3, 2, 1]],
  ["zigzag", 340, 0, [4, 3, 4, 3, 4, 3]],
  ["rows", 340, 300, [4, 4, 4]],
  ["sided", 340, 300, [2, 2, 2]],
  ["sided", 30, 0, []],
  ["rows", 340, 700, []],
])("spot motifs are laid out in mode %s, %d wide, starting %d from the bottom", (mode, x1, startFromBottom, rows) => {
  const options = { size: 40, gapX: 100, gapY: 100, base: 5, startFromBottom };
  const spots = scatterPoints(mode, { x0: 0, y0: 0, x1, y1: 600 }, options);
  // Points come row by row from the bottom, and a set keeps the order of insertion, so the
  // expected counts also read from the bottom up.
  const heights = [...new Set(spots.map(({ y }) => y))];
  expect(heights.map((height) => spots.filter(({ y }) => y === height).length)).toEqual(rows);
});

describe("polygons", () => {
  test("a box does not fit over a notch that passes between its test points", () => {
    // The notch's tip at 2.5, 4 lies between the tested columns near 0, 5 and 10, so only the
    // search for vertices inside the box finds it.
    const notched = points(0, 0, 2, 0, 2.5, 4, 3, 0, 10, 0, 10, 10, 0, 10);
    expect(rectFits(square(0, 10), 5, 5, 5, 5)).toBe(true);
    expect(rectFits(notched, 5, 5, 5, 5)).toBe(false);
  });

  test("a box is hit by a sliver that only passes through it", () => {
    // No vertex lies in the box, and neither its centre nor its tested corner lies in the sliver.
    // Only the edges reveal the hit.
    const sliver = points(-5, 1, 15, 1, 15, 1.1);
    expect(boxHitsPoly(sliver, { x0: 0, y0: 0, x1: 10, y1: 10 })).toBe(true);
    expect(boxHitsPoly(sliver, { x0: 0, y0: 2, x1: 10, y1: 10 })).toBe(false);
  });

  test("a hole is cut out of a clip, whichever way it is wound", () => {
    // The hole overlaps the clip from 6 to 10, so 100 - 16 = 84 remains, an L with six corners
    // once the needless points are gone.
    const clip = square(0, 10);
    for (const hole of [square(6, 14), square(6, 14).toReversed()]) {
      const cut = cutOut(clip, hole)!;
      expect(signedArea(cut)).toBe(84);
      expect(cut).toHaveLength(6);
      expect([inPoly(cut, 8, 8), inPoly(cut, 8, 2)]).toEqual([false, true]);
    }
    expect(signedArea(cutOut(clip, square(2, 4))!)).toBe(96);
    expect(cutOut(clip, square(10, 20))).toBe(clip);
    expect(cutOut(clip, square(-1, 11))).toBeUndefined();
  });
});

test("rings are written like polygons, also where their text outgrows the buffer", () => {
  // 9999.999 rounds to 1,000,000 hundredths, just past what the digit writer takes, and goes
  // through `fmt` like 1e13 and -3.2.
  const awkward = [0, -0.004, -0.006, 0.07, 9.999, 10, 100.5, 12.345, 9999.999, 1e13, -3.2, 1.05];
  // Long enough to empty the buffer several times within one ring; the ring after it shows that
  // writing resumes properly.
  const long = Array.from({ length: 40_000 }, (_, i) => i * 0.37 - 20);
  const pointsOf = (ring: number[]) => ring.flatMap((x, i) => (i % 2 === 0 ? [{ x, y: ring[i + 1]! }] : []));
  const rings = [awkward, long, awkward];
  expect(ringsToPath(rings)).toBe(rings.map((ring) => polyToPath(pointsOf(ring), true)).join(" "));
  expect(ringsToPath([])).toBe("");
});
