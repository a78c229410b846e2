import { expect, test } from "vitest";
import { fittedView, lowestZoom, zoomedView } from "#ui/features/tappe/sheet/zoom-view.ts";

const stage = { width: 512, height: 512 };

test("a piece is fitted into the middle of the stage, unless it has no size", () => {
  // Ten by five inches, one inch from the left.
  const view = fittedView(stage, { x: 25.4, y: 0, w: 254, h: 127 });
  expect(view).toEqual({ zoom: expect.closeTo(0.5), x: expect.closeTo(-32), y: expect.closeTo(136) });
  expect(fittedView(stage, { x: 0, y: 0, w: 0, h: 10 })).toBeUndefined();
});

test("zooming keeps the place under the pointer, between the whole sheet and eight times", () => {
  const lowest = lowestZoom(stage, { x: 0, y: 0, w: 2540, h: 100 });
  const view = { zoom: 1, x: 10, y: 0 };
  expect(zoomedView(view, 100, { x: 20, y: 20 }, lowest)).toEqual({ zoom: 8, x: -60, y: -140 });
  expect(zoomedView(view, 0, { x: 20, y: 20 }, lowest).zoom).toBeCloseTo(0.05);
});
