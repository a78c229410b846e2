/*
 * Pins down how stored values turn into sizes: defaults for missing keys, scaling by `wajab`,
 * shrinking to a fixed sheet, the pocket's reach into the yoke, tile lookup and locks. The
 * expected numbers follow from the defaults in the parameter table, so a changed default or a new
 * parameter can change them.
 */
import { expect, test } from "vitest";
import { build } from "#pattern/template/build.ts";
import { cleanLocks, isLockedKey, lockOwner, stripLocked } from "#pattern/template/locks.ts";
import { newSetParams, type ParamMap, pieceIncluded } from "#pattern/template/params.ts";
import { effectivePocketInset } from "#pattern/template/pocket-inset.ts";
import { shrinkToFitWajab } from "#pattern/template/shrink-to-fit.ts";
import { sizedParams } from "#pattern/template/sizing.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";

test("a new set has a back, and a stored one without the switch has none", () => {
  expect(Object.keys(newSetParams())).toHaveLength(90);
  const sets: ParamMap[] = [newSetParams(), {}, { includeBack: 0.4 }, { includeBack: 0.6 }];
  // Switches are rounded before they are read, so 0.4 is off and 0.6 is on.
  expect(sets.map((params) => pieceIncluded(params, "includeBack"))).toEqual([true, false, false, true]);
  expect(pieceIncluded({}, "includeJeeg")).toBe(true);
});

test("the size of the whole set scales pieces, and strips and small things more slowly", () => {
  expect(Object.keys(sizedParams(5))).toHaveLength(31);
  // The defaults of the scaled parameters have to equal the sizes at `wajab` 5.
  expect(newSetParams()).toMatchObject(sizedParams(5));
  expect(sizedParams(3)).toMatchObject({
    jeegLaneWidth: 10.5,
    jeegWidth: 336,
    pendulLength: 348,
    centreWidth: 16,
    yokeCornerSize: 24,
    pocketGap: 8,
    hemPeakSize: 22,
    butiSpacing: 90,
  });
  // Sizes outside 2.5 to 7 are clamped to the nearer end.
  expect(sizedParams(1)).toMatchObject({ wajab: 2.5, backLaneWidth: 9 });
  expect(sizedParams(10)).toMatchObject({ wajab: 7, backLaneWidth: 17 });
});

test("shrinking finds the largest size that fits, and leaves kept sizes alone", () => {
  const params = { ...newSetParams(), sheetWidth: 900, sheetHeight: 1300 };
  expect(shrinkToFitWajab(params)).toBe(3.75);
  expect(build({ ...params, ...sizedParams(4) }).content.width).toBeGreaterThan(900);
  // With the yoke's sizes kept, the other pieces have to shrink further, here down to the smallest
  // size.
  expect(shrinkToFitWajab(params, (key) => isLockedKey(["jeeg"], key))).toBe(2.5);
  expect(shrinkToFitWajab(params, () => true)).toBeNull();
  expect(shrinkToFitWajab({ wajab: 5.3, sheetWidth: 3000, sheetHeight: 3000 })).toBe(5.25);
  expect(shrinkToFitWajab({})).toBeNull();
});

// The default inset of 260 is cut to the cap's height, 90. A pocket 100 long caps that height at
// 0.45 * 100 = 45, and a rectangle has no cap to reach in unless the triangle is a separate piece.
test.each([
  [{}, 90],
  [{ pendulLength: 100 }, 45],
  [{ pocketInset: -50 }, -30],
  [{ pocketShape: 1 }, 0],
  [{ pocketShape: 1, separateTriangle: 1 }, 90],
])("a pocket with %o reaches %d into the yoke", (params, inset) => {
  expect(effectivePocketInset(params)).toBe(inset);
});

test("an item's own entry, even an empty one, overrides the link map, which overrides its template group", () => {
  const state = {
    groupAssignments: { ring: "a", mix: "b" },
    linkMap: { moved: "mix", emptied: "mix" },
    laneOverrides: { emptied: null },
  };
  expect(["plain", "moved", "emptied"].map((id) => resolveTileId(state, { id, linkGroup: "ring" }))).toEqual([
    "a",
    "b",
    null,
  ]);
});

test("a lock blocks changes to its sizes, and is reported only when it blocked one", () => {
  expect(["sheetMode", "butiSize", "backButiGapY", "wajab", "sheetFlow", "nothing"].map(lockOwner)).toEqual([
    "sheet",
    "aasteen",
    "back",
    undefined,
    undefined,
    undefined,
  ]);
  expect(stripLocked({ jeegWidth: 600, wajab: 6 }, ["jeeg"], { jeegWidth: 560 })).toEqual({
    patch: { wajab: 6 },
    refused: ["jeeg"],
  });
  // A missing current value counts as its default, 560, so this patch changes nothing: the key is
  // dropped, but no lock is reported.
  expect(stripLocked({ jeegWidth: 560 }, ["jeeg"], {})).toEqual({ patch: {}, refused: [] });
  expect(stripLocked({ jeegWidth: 600 }, undefined, {})).toEqual({ patch: { jeegWidth: 600 }, refused: [] });
  // The triangle's id becomes the pocket's, and the result follows the order of the lock list, not
  // of the input.
  expect(cleanLocks(["back", "tikon", "back", "nothing", 3])).toEqual(["pendul", "back"]);
  expect(cleanLocks("back")).toEqual([]);
});
