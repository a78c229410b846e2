import { draggingKnob } from "#ui/builder/canvas/gestures/dragging-knob.ts";
import { draggingSheet } from "#ui/builder/canvas/gestures/dragging-sheet.ts";
import { type Gesture, isModified, type PointerSample } from "#ui/builder/canvas/gestures/gesture.ts";
import { panning } from "#ui/builder/canvas/gestures/panning.ts";
import { pressing } from "#ui/builder/canvas/gestures/pressing.ts";
import { slidingPocket } from "#ui/builder/canvas/gestures/sliding-pocket.ts";
import { knobAt, lockAt, pocketBodyAt, sheetHandleAt } from "#ui/builder/canvas/hit-testing.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";

/** Decides what a press with the select tool begins. The order of the tests is their precedence. */
export function startGesture(state: ViewState, press: PointerSample, touch: boolean): Gesture | undefined {
  const { scene, events } = state;
  const clickOrPan = pressing(state, press, () => panning(state, press));
  if (!scene) return clickOrPan;

  const lockId = lockAt(state, press);
  if (lockId) {
    events.toggleLock?.(lockId);
    return undefined;
  }

  const knob = knobAt(state, press, touch);
  if (knob) {
    if (knob.frame !== scene.activeFrame) events.selectFrame(knob.frame.id);
    if (events.refusesSize?.(knob.handle.paramKey)) return { mode: "press", move: () => undefined };
    return draggingKnob(state, scene, knob, press);
  }

  // The pointer often slips during a click, and a click that selects the pocket must not move it.
  const body = pocketBodyAt(state, press, isModified(press), touch);
  if (body) return pressing(state, press, () => slidingPocket(state, scene, body, press));

  const sheetHandle = sheetHandleAt(state, press, touch);
  return sheetHandle ? draggingSheet(state, scene, sheetHandle, press) : clickOrPan;
}
