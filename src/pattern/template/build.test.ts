/*
 * Checks the geometry that `build` returns, first with exact numbers for known sets and then with
 * random parameters. Most cases start from the parameters of a new set and override a few, so the
 * expected figures depend on those defaults and change with them. The last test has no expected
 * figures; it passes each built sheet to `faultsOf`, which lists every broken rule it finds.
 */
import * as fc from "fast-check";
import { expect, test } from "vitest";
import type { Point } from "#pattern/geometry/point.ts";
import { polyBox } from "#pattern/geometry/polygons.ts";
import { build } from "#pattern/template/build.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import { newSetParams, PARAM_BY_KEY, type ParamMap } from "#pattern/template/params.ts";
import { STYLES } from "#pattern/template/styles.ts";
import { anyParams } from "#pattern/testing/any-params.ts";

const newSet = (changes: ParamMap = {}) => build({ ...newSetParams(), ...changes });
/**
 * An unknown id gives no changes and so a plain new set. The rows that use a style notice this
 * because their heights differ from a new set's 1060.
 */
const style = (id: string) => STYLES.find((candidate) => candidate.id === id)?.params ?? {};
const idsOf = (list: readonly { id: string }[], prefix = "") =>
  list.map(({ id }) => id).filter((id) => id.startsWith(prefix));

/**
 * Throws instead of returning undefined, so a failing test names the id that is absent.
 */
function byId<Item extends { id: string }>(list: readonly Item[], id: string): Item {
  const item = list.find((candidate) => candidate.id === id);
  if (!item) throw new Error(`There is no ${id}.`);
  return item;
}

// A new set's width is margin 12, front 560, gap 14, back 560 and margin 12, together 1158.
// Stacked, the front ends at 1000, and a gap of 14, the second column's 1036 and the margin make
// 2062. The last row keeps the full width because flank strips reserve the yoke's width even
// without a yoke.
test.each<[string, ParamMap, number, number]>([
  ["a new set", {}, 1158, 1060],
  ["no back", { includeBack: 0 }, 1118, 1012],
  ["stacked", { sheetFlow: 1 }, 584, 2062],
  ["flanked", style("flanked"), 1158, 1118.93],
  ["a separate triangle", style("kit-triangle"), 1158, 1130],
  ["no front", { includeJeeg: 0, includePendul: 0, includeDaaman: 0 }, 584, 1060],
  ["flanks without yoke and hem", { flankMotifs: 2, includeJeeg: 0, hemStyle: 0 }, 1158, 1060],
])("the sheet fits exactly around %s", (_, changes, width, height) => {
  const { content, sheet } = newSet(changes);
  expect(content).toEqual({ width, height: expect.closeTo(height, 2) });
  expect(sheet).toEqual(content);
});

test("a fixed sheet moves nothing, even when it is too small", () => {
  // 1120 is narrower than the 1158 the pieces need, yet everything except `sheet` must equal the
  // automatic layout, `content` included.
  expect(newSet({ sheetMode: 1 })).toEqual({ ...newSet(), sheet: { width: 1120, height: 1300 } });
});

test("the yoke's rings run from the centre strip round the outside and back to it", () => {
  const { lanes, frames, fills } = newSet();
  expect(idsOf(lanes, "jeeg")).toEqual([
    "jeeg.L.1",
    "jeeg.R.1",
    "jeeg.L.2",
    "jeeg.R.2",
    "jeeg.L.3",
    "jeeg.R.3",
    "jeeg.centre",
  ]);
  expect(byId(lanes, "jeeg.L.2")).toMatchObject({ linkGroup: "ring-2", codeField: "tanab", outward: "right" });
  // Starts at the centre strip, runs left under the neck, up its side, out along the top, down the
  // outer edge and back along the bottom. The 19s lie 7 inside the margin of 12.
  expect(
    byId(lanes, "jeeg.L.1")
      .path.map(({ x, y }) => `${x},${y}`)
      .join(" "),
  ).toBe("279,149 205,149 205,19 19,19 19,475 279,475");
  expect(byId(lanes, "jeeg.centre").width).toBe(22);
  expect(byId(frames, "jeeg").inner).toEqual({ x: 62, y: 192, w: 209, h: 240 });
  expect(byId(fills, "jeeg.R.field")).toMatchObject({ mode: "column", motifSize: 120, gap: 12 });
  expect(idsOf(newSet({ neckWidth: 60, centreWidth: 60 }).lanes, "jeeg")).toEqual(["jeeg.centre"]);
});

test("a corner square moves clear of a stepped corner", () => {
  const centreOf = (yokeCorner: number) =>
    byId(newSet({ yokeCorner, yokeKudokLower: 40 }).stamps, "jeeg.L.kudok.lower").at;
  // The field's lower left corner is at (62, 432), and a square of 40 has its centre 20 from both
  // edges. A stepped corner pushes it another 20 inward and upward.
  expect(centreOf(0)).toEqual([{ x: 82, y: 412 }]);
  expect(centreOf(1)).toEqual([{ x: 102, y: 392 }]);
});

test("the pocket's cap cuts into the yoke, unless there is no cap or no yoke", () => {
  const { frames, fills, cuts, parts } = newSet();
  expect(byId(frames, "pendul")).toMatchObject({
    outer: { y: 392, h: 580 },
    inner: { x: 207, y: expect.closeTo(508.76, 2), w: 170, h: expect.closeTo(413.24, 2) },
  });
  expect(byId(fills, "pendul.fill")).toMatchObject({ mode: "column", count: 3, motifSize: 120, gap: 12, stem: false });
  expect(polyBox(cuts[0]?.hole ?? []).y0).toBeCloseTo(392);
  expect(idsOf(parts).slice(0, 5)).toEqual(["jeeg-left", "jeeg-right", "jeeg-centre", "pendul", "daaman"]);

  // With a separate triangle, the hole follows that triangle's three points instead of the
  // pocket's outline.
  expect(newSet({ separateTriangle: 1 }).cuts[0]?.hole).toHaveLength(3);
  expect(newSet({ pocketShape: 1 }).cuts).toEqual([]);
  expect(newSet({ includeJeeg: 0 })).toMatchObject({
    cuts: [],
    frames: expect.arrayContaining([
      expect.objectContaining({ id: "pendul", outer: { x: 157, y: 12, w: 270, h: 580 } }),
    ]),
  });
});

// Undefined means as many as fit. A medallion is always one motif, a grid ignores the count, and a
// zigzag keeps the new set's 3.
test.each<[ParamMap, number | undefined]>([
  [{ pocketCount: 0 }, undefined],
  [{ pocketFill: 1 }, 1],
  [{ pocketFill: 2 }, undefined],
  [{ pocketFill: 4 }, 3],
])("a pocket with %o holds %s motifs", (changes, count) => {
  expect(byId(newSet(changes).fills, "pendul.fill").count).toBe(count);
});

// The default column is centred on 501.5. An offset of 20 moves the centre to 521.5, and the
// column narrows on both sides so as not to pass 566, which leaves 477 to 566. An offset of -150
// stops at the pocket side with a width of 24. A width of 50 gives 501.5 plus and minus 25.
test.each<[ParamMap, number, number]>([
  [{}, 437, 566],
  [{ flankOffsetX: 20 }, 477, 566],
  [{ flankOffsetX: -150 }, 437, 461],
  [{ flankWidth: 50 }, 476.5, 526.5],
])("with %o the flank column stays between the pocket and the side", (changes, x0, x1) => {
  expect(polyBox(byId(newSet({ flankMotifs: 1, ...changes }).fills, "flank.R").area)).toMatchObject({ x0, x1 });
});

test("a hem has peaks, or an odd or even number of caps", () => {
  const { polys } = byId(newSet({ hemStyle: 3 }).solids, "daaman.peaks");
  const tooth = polyBox(polys[0] ?? []);
  expect([polys.length, tooth.x1 - tooth.x0, tooth.y1 - tooth.y0]).toEqual([16, expect.closeTo(28.7), 29.75]);
  expect(
    [0, 1].map(
      (hemCapMiddle) => byId(newSet({ hemStyle: 3, hemCapArt: 1, hemCapMiddle }).stamps, "daaman.caps").at.length,
    ),
  ).toEqual([15, 16]);
  // The pattern also matches the back's own hem lane, which must stay when the front hem is off.
  expect(idsOf(newSet({ hemStyle: 0 }).lanes).filter((id) => /daaman|hem/.test(id))).toEqual(["back.hem.1"]);
});

test("the back's spots are spread evenly, until a row spacing of their own is stored", () => {
  // Heights are measured from the top of the back's frame, so its place on the sheet does not
  // matter. The set keeps one entry per row, in the order the rows were built.
  const rowsOf = (built: BuiltGeometry) => [
    ...new Set(byId(built.stamps, "back.buti").at.map(({ y }) => y - byId(built.frames, "back").outer.y)),
  ];
  expect(byId(newSet().frames, "back").inner).toMatchObject({ w: 396, h: 746 });
  // Even spreading keeps the first and last rows at 28 and 798 and divides the space between: five
  // steps of 154 here, two of 385 in the next case. The last case counts up from 798 in steps of
  // 130 and stops at 148, since another step would pass 28.
  expect(rowsOf(newSet())).toEqual([28, 182, 336, 490, 644, 798]);
  expect(rowsOf(build({ includeBack: 1, backButiSpacing: 300 }))).toEqual([28, 413, 798]);
  expect(rowsOf(newSet({ backButiSpacing: 300 }))).toEqual([798, 668, 538, 408, 278, 148]);
});

test("a band's knobs move its sizes as far as the pointer moves", () => {
  const factorsOf = (id: string) => byId(newSet().frames, id).handles.map(({ paramKey, factor }) => [paramKey, factor]);
  expect(factorsOf("daaman")).toEqual([
    ["daamanLength", 2],
    ["daamanLaneWidth", 1],
  ]);
  expect(factorsOf("aasteen")).toEqual([
    ["aasteenLength", 1],
    ["aasteenLaneWidth", 1 / 3],
    ["aasteenLaneGap", 1],
  ]);
});

test("any sizes give a valid sheet", () => {
  fc.assert(
    fc.property(anyParams, (params) => {
      // Comparing with an empty list makes a failure print the faults themselves.
      expect(faultsOf(build(params))).toEqual([]);
    }),
    { numRuns: 1500 },
  );
}, 60_000);

/**
 * Collects faults instead of stopping at the first. An item whose part does not exist makes `byId`
 * throw, which fails the property too.
 */
function faultsOf(built: BuiltGeometry): string[] {
  const { content, parts, lanes, stamps, fills, solids, frames } = built;
  const faults: string[] = [];
  const check = (holds: boolean, fault: string) => holds || faults.push(fault);
  // The tolerance absorbs rounding in computed coordinates. An empty list of points passes.
  const isWithin = (points: readonly Point[], box: { x0: number; y0: number; x1: number; y1: number }) =>
    points.every(({ x, y }) => x > box.x0 - 1e-6 && x < box.x1 + 1e-6 && y > box.y0 - 1e-6 && y < box.y1 + 1e-6);
  const boxOf = (partId: string) => polyBox(byId(parts, partId).outline.flat());
  // Uses `content`, because a fixed sheet may be smaller than its pieces.
  const sheet = { x0: 0, y0: 0, x1: content.width, y1: content.height };

  // Stringifying serves only to visit every nested value; the text is discarded. The replacer must
  // return the value, or the walk would not go deeper.
  JSON.stringify(
    built,
    (key, value: unknown) => (check(typeof value !== "number" || Number.isFinite(value), `${key} is no number`), value),
  );
  const items = [...lanes, ...stamps, ...fills, ...solids];
  check(new Set(idsOf(items)).size === items.length, "an id occurs twice");
  check(content.width >= 0 && content.height >= 0, "the sheet is negative");
  for (const { id, outline } of parts) check(isWithin(outline.flat(), sheet), `${id} leaves the sheet`);
  for (const { id, partId, path, width } of lanes)
    check(width > 0 && isWithin(path, boxOf(partId)), `${id} leaves its piece`);
  // A gap may be negative, but the step from one motif to the next must stay above zero.
  for (const { id, partId, area, motifSize, gap } of fills)
    check(motifSize + gap > 0 && isWithin(area, boxOf(partId)), `${id} leaves its piece`);
  for (const { id, partId, at } of stamps) check(at.length > 0 && idsOf(parts).includes(partId), `${id} is nowhere`);
  for (const { handles } of frames)
    for (const { id, paramKey } of handles) check(PARAM_BY_KEY.has(paramKey), `${id} changes nothing`);
  return faults;
}
