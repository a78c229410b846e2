import type { Point } from "#pattern/geometry/point.ts";
import type { Gesture } from "#ui/builder/canvas/gestures/gesture.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";

/** Moves by steps, so that a turn of the wheel in the middle of it does not make the sheet jump. */
export function panning(state: ViewState, press: Point): Gesture {
  let last = press;
  state.setCursorStyle("grabbing");
  return {
    mode: "pan",
    move(pointer) {
      state.viewport.panBy(pointer.x - last.x, pointer.y - last.y);
      last = pointer;
      return undefined;
    },
  };
}
