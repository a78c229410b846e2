import { distance, type Point } from "#pattern/geometry/point.ts";
import type { Gesture } from "#ui/builder/canvas/gestures/gesture.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";

/** Zooms and pans with the first two of `fingers`. It lasts, doing nothing, while only one is left. */
export function pinching({ viewport }: ViewState, fingers: ReadonlyMap<number, Point>): Gesture {
  const start = spreadOf(fingers);
  const startScale = viewport.view.s;
  let last = start;
  return {
    mode: "pinch",
    move() {
      const now = spreadOf(fingers);
      if (!start || !last || !now) return undefined;
      // Panning first keeps what is between the fingers exactly there.
      viewport.panBy(now.middle.x - last.middle.x, now.middle.y - last.middle.y);
      viewport.zoomBy((startScale * now.length) / start.length / viewport.view.s, now.middle);
      last = now;
      return undefined;
    },
  };
}

function spreadOf(fingers: ReadonlyMap<number, Point>): { middle: Point; length: number } | undefined {
  const [a, b] = fingers.values();
  return a && b && { middle: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 }, length: distance(a, b) || 1 };
}
