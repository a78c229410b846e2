import type { Point } from "#pattern/geometry/point.ts";
import type { Gesture } from "#ui/builder/canvas/gestures/gesture.ts";
import { knobCursor } from "#ui/builder/canvas/handles.ts";
import type { Knob } from "#ui/builder/canvas/hit-testing.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import { snapKnob } from "#ui/builder/canvas/snapping.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import { toSheet } from "#ui/builder/canvas/view-transform.ts";
import { snapStepMm } from "#ui/builder/units.ts";

const POCKET_MAGNET_PX = 8;

export function draggingKnob(state: ViewState, scene: Scene, { frame, handle }: Knob, press: Point): Gesture {
  const { viewport, events } = state;
  const { paramKey, axis, factor } = handle;
  const startValue = scene.paramValue(paramKey);
  const start = toSheet(viewport.view, press);
  const drag = { frame, handle, value: startValue };
  let pending = false;
  let changed = false;
  state.lastHandles.set(frame.id, handle.id);

  return {
    mode: "handle",
    handleDrag: drag,
    move(pointer) {
      state.setCursorStyle(knobCursor(handle));
      const travel = toSheet(viewport.view, pointer)[axis] - start[axis];
      // A move event without any movement must not snap a typed size to the grid.
      if (travel === 0 && !changed) return undefined;
      const step = snapStepMm(scene.data.unit, pointer.shift);
      const magnet = POCKET_MAGNET_PX / viewport.view.s;
      const value = snapKnob(paramKey, startValue + travel * factor, step, scene.data.state.params, magnet);
      if (value !== drag.value) [drag.value, pending, changed] = [value, true, true];
      return undefined;
    },
    flush() {
      if (!pending) return;
      pending = false;
      events.paramDrag(paramKey, drag.value, false);
    },
    commit() {
      if (changed) events.paramDrag(paramKey, drag.value, true);
    },
  };
}
