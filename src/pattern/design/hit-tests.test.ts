/*
 * Checks how a point on the sheet finds an item or a frame, and the lane geometry behind that.
 * Hits and frames are tested on a sheet built from the template, so their coordinates depend on
 * its default sizes; midpoints and outlines use small hand-made lanes.
 */
import { expect, test } from "vitest";
import { bandPolygon, frameAt, frameOfPart, hitItem, laneMid } from "#pattern/design/hit-tests.ts";
import { itemsOf } from "#pattern/design/sheet-items.ts";
import { distance } from "#pattern/geometry/point.ts";
import { build } from "#pattern/template/build.ts";
import { newSetParams } from "#pattern/template/params.ts";

const built = build({ ...newSetParams(), yokeKudokLower: 40 });
/**
 * A width of 2 makes half the width 1, so a corner's reach reads directly as its mitre factor.
 */
const lane = (closed: boolean, ...points: [number, number][]) => ({
  closed,
  width: 2,
  path: points.map(([x, y]) => ({ x, y })),
});

// A lane's score is the distance to its middle line less half its width, and the tolerance is
// inclusive: 3 mm outside misses at 2 and hits at 3.
test.each([
  ["on a lane", 33, 300, 0, "jeeg.L.2"],
  ["3 mm outside a band, with a tolerance of 2", 9, 300, 2, undefined],
  ["3 mm outside a band, with a tolerance of 3", 9, 300, 3, "jeeg.L.1"],
  ["on the side that closes a ring", 230, 442, 0, "pendul.1"],
  ["in a field", 150, 300, 1, "jeeg.L.field"],
  ["on a stamp in that field", 82, 412, 1, "jeeg.L.kudok.lower"],
])("a point %s", (_, x, y, tolerance, id) => {
  // Other parts may lie under the ring's closing side, and `hitItem` knows nothing of covering, so
  // that row keeps only the items of "pendul".
  const uncovered = itemsOf(built).filter((item) => id !== "pendul.1" || item.partId === "pendul");
  expect(hitItem(uncovered, { x, y }, tolerance)?.id).toBe(id);
});

test("the smallest accepted frame under a point is found", () => {
  const onCap = { x: 292, y: 450 };
  expect(frameAt(built.frames, onCap)?.id).toBe("pendul");
  expect(frameAt(built.frames, onCap, ({ id }) => id !== "pendul")?.id).toBe("jeeg");
  expect(frameAt(built.frames, { x: 0, y: 0 })).toBeUndefined();
  expect(frameOfPart(built.frames, "aasteen-2")?.id).toBe("aasteen");
});

// Closed, the square measures 40, and 20 along it is the corner (10, 10). Open, it measures 30,
// and 15 ends halfway up the second side.
test("the middle of a ring counts its closing side", () => {
  expect(laneMid(lane(true, [0, 0], [10, 0], [10, 10], [0, 10]))).toEqual({ x: 10, y: 10 });
  expect(laneMid(lane(false, [0, 0], [10, 0], [10, 10], [0, 10]))).toEqual({ x: 10, y: 5 });
  expect(laneMid(lane(false, [3, 4]))).toEqual({ x: 3, y: 4 });
});

test("a band's outline is mitred, and a sharp turn throws no point far", () => {
  expect(bandPolygon(lane(false, [0, 0], [10, 0]))).toEqual(lane(false, [0, 1], [10, 1], [10, -1], [0, -1]).path);
  const reachAtCorner = (x: number, y: number) =>
    distance(bandPolygon(lane(false, [0, 0], [10, 0], [x, y]))[1]!, { x: 10, y: 0 });
  // A right angle gives 1 / cos 45°. The near reversal would reach about 20 without the limit of
  // 0.3, and in a full reversal the two normals cancel, so the point stays on the corner.
  expect([reachAtCorner(10, 10), reachAtCorner(0, 1), reachAtCorner(0, 0)]).toEqual([
    expect.closeTo(Math.SQRT2),
    expect.closeTo(1 / 0.3),
    0,
  ]);
});
