import type { Point } from "#pattern/geometry/point.ts";
import { draggingKnob } from "#ui/builder/canvas/gestures/dragging-knob.ts";
import type { Gesture } from "#ui/builder/canvas/gestures/gesture.ts";
import type { Knob } from "#ui/builder/canvas/hit-testing.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";

/** A drag of the pocket by its body. A locked pocket says so once, and the view does not pan instead. */
export function slidingPocket(state: ViewState, scene: Scene, body: Knob, press: Point): Gesture {
  const { id } = body.frame;
  if (scene.isLocked(id)) {
    state.setCursorStyle("not-allowed");
    state.events.lockedTry?.(id);
    return { mode: "press", move: () => undefined };
  }
  return {
    ...draggingKnob(state, scene, body, press),
    release() {
      if (state.scene?.activeFrame?.id !== id) state.events.selectFrame(id);
    },
  };
}
