import { type Gesture, isDrag, isModified, type PointerSample } from "#ui/builder/canvas/gestures/gesture.ts";
import { targetAt } from "#ui/builder/canvas/hit-testing.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";

/**
 * A press counts as a click until the pointer has clearly moved. It then becomes the gesture that `startDrag` returns.
 */
export const pressing = (state: ViewState, press: PointerSample, startDrag: () => Gesture): Gesture => ({
  mode: "press",
  move: (pointer) => (isDrag(press, pointer) ? startDrag() : undefined),
  release: (pointer) => click(state, pointer),
});

function click(state: ViewState, pointer: PointerSample): void {
  const { events, scene } = state;
  const { item, frame } = targetAt(state, pointer, isModified(pointer));
  if (events.toggleLane && (pointer.shift || scene?.data.pickMode)) {
    if (item) events.toggleLane(item.id);
  } else if (item) {
    events.selectLane(item.id);
  } else {
    events.selectLane(null);
    events.selectFrame(frame?.id ?? null);
  }
}
