import { expect, it, vi } from "vitest";
import { toScreen } from "#ui/builder/canvas/view-transform.ts";
import { Viewport } from "#ui/builder/canvas/viewport.ts";

it("still arrives at a piece when a panel folds on the way, and shows it in the middle of the new room", () => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(0);
  const viewport = new Viewport(() => {});
  viewport.resize(800, 600);
  viewport.zoomTo({ x: 100, y: 100, w: 200, h: 100 });
  clock.mockReturnValue(100);
  viewport.advance();
  viewport.resize(1000, 600);
  clock.mockReturnValue(200);
  viewport.advance();
  // The rulers take 22 px at the left and the top.
  expect(toScreen(viewport.view, { x: 200, y: 150 })).toEqual({ x: (22 + 1000) / 2, y: (22 + 600) / 2 });
  expect(viewport.animating).toBe(false);
});
