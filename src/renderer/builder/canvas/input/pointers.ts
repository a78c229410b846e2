import type { Point } from "#pattern/geometry/point.ts";
import { isModified } from "#ui/builder/canvas/gestures/gesture.ts";
import { panning } from "#ui/builder/canvas/gestures/panning.ts";
import { pinching } from "#ui/builder/canvas/gestures/pinching.ts";
import { startGesture } from "#ui/builder/canvas/gestures/start-gesture.ts";
import { hitAt, knobAt, sheetHandleAt } from "#ui/builder/canvas/hit-testing.ts";
import { clearHover, updateHover } from "#ui/builder/canvas/input/hover.ts";
import { sampleOf } from "#ui/builder/canvas/input/pointer-sample.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import { onRuler } from "#ui/builder/canvas/view-transform.ts";

const MIDDLE_BUTTON = 1;

/** Hands mouse, pen and fingers to the running gesture. */
export function listenToPointers(state: ViewState, canvas: HTMLElement, signal: AbortSignal): void {
  const pressed = new Map<number, Point>();

  function press(event: PointerEvent): void {
    // The menu that the right button opens would swallow the release.
    if (event.button > MIDDLE_BUTTON) return;
    const pointer = sampleOf(canvas, event);
    canvas.focus({ preventScroll: true, focusVisible: false });
    canvas.setPointerCapture(event.pointerId);
    pressed.set(event.pointerId, pointer);
    state.viewport.stopAnimation();
    state.requestDraw();
    if (pressed.size > 1) {
      endGesture();
      state.gesture = pinching(state, pressed);
    } else if (onRuler(pointer)) {
      state.gesture = undefined;
    } else if (event.button === MIDDLE_BUTTON || state.spaceHeld || state.tool === "hand") {
      event.preventDefault();
      state.gesture = panning(state, pointer);
    } else {
      state.gesture = startGesture(state, pointer, event.pointerType === "touch");
    }
  }

  function move(event: PointerEvent): void {
    const pointer = sampleOf(canvas, event);
    state.cursor = pointer;
    if (!state.gesture) updateHover(state, pointer, isModified(pointer));
    if (!state.gesture || !pressed.has(event.pointerId)) return;
    pressed.set(event.pointerId, pointer);
    const next = state.gesture.move(pointer);
    if (next) {
      state.gesture = next;
      next.move(pointer);
    }
    state.requestDraw();
  }

  function release(event: PointerEvent): void {
    if (!pressed.delete(event.pointerId)) return;
    // Two of three fingers go on from where they are.
    if (pressed.size > 1) state.gesture = pinching(state, pressed);
    if (pressed.size > 0) return;
    const pointer = sampleOf(canvas, event);
    const { gesture } = state;
    endGesture();
    gesture?.release?.(pointer);
    updateHover(state, pointer, false);
  }

  function cancel(event: PointerEvent): void {
    if (pressed.delete(event.pointerId)) endGesture();
  }

  function endGesture(): void {
    const { gesture } = state;
    state.gesture = undefined;
    gesture?.commit?.();
    state.requestDraw();
  }

  function leave(): void {
    if (state.gesture) return;
    state.cursor = undefined;
    clearHover(state);
  }

  function zoomToPiece(event: MouseEvent): void {
    const pointer = sampleOf(canvas, event);
    if (onRuler(pointer) || knobAt(state, pointer) || sheetHandleAt(state, pointer)) return;
    const { item, frame } = hitAt(state, pointer);
    if (frame && !item) state.viewport.zoomTo(frame.outer);
  }

  canvas.addEventListener("pointerdown", press, { signal });
  canvas.addEventListener("pointermove", move, { signal });
  canvas.addEventListener("pointerup", release, { signal });
  canvas.addEventListener("pointercancel", cancel, { signal });
  // A dialog that opens during a drag takes the pointer away without a release. So does another window: the capture
  // then ends when the mouse comes back with its button up.
  canvas.addEventListener("lostpointercapture", cancel, { signal });
  canvas.addEventListener("pointerleave", leave, { signal });
  canvas.addEventListener("dblclick", zoomToPiece, { signal });
}
