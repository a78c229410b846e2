import type { Point } from "#pattern/geometry/point.ts";
import type { Gesture } from "#ui/builder/canvas/gestures/gesture.ts";
import type { SheetHandle } from "#ui/builder/canvas/handles.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import { sheetStepMm, snapParam } from "#ui/builder/canvas/snapping.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";
import { toSheet } from "#ui/builder/canvas/view-transform.ts";

export function draggingSheet(state: ViewState, { data }: Scene, handle: SheetHandle, press: Point): Gesture {
  const { viewport, events } = state;
  const paper = data.built.sheet;
  const start = toSheet(viewport.view, press);
  const drag = { handleId: handle.id, width: paper.width, height: paper.height };
  let pending = false;
  let moved = false;

  return {
    mode: "sheet",
    sheetDrag: drag,
    move(pointer) {
      state.setCursorStyle(handle.cursor);
      const { x, y } = toSheet(viewport.view, pointer);
      const step = sheetStepMm(data.unit, pointer.shift);
      const [dx, dy] = [handle.id === "h" ? 0 : x - start.x, handle.id === "w" ? 0 : y - start.y];
      // A press sends moves without any movement, and those must not snap a typed size to the grid.
      const width = dx === 0 ? paper.width : snapParam("sheetWidth", paper.width + dx, step);
      const height = dy === 0 ? paper.height : snapParam("sheetHeight", paper.height + dy, step);
      if (width !== drag.width || height !== drag.height) {
        [drag.width, drag.height] = [width, height];
        pending = moved = true;
      }
      return undefined;
    },
    flush() {
      if (!pending) return;
      pending = false;
      events.sheetDrag?.(drag.width, drag.height, false);
    },
    commit() {
      // A mere press must not fix the size of a sheet that follows its pieces.
      if (moved) events.sheetDrag?.(drag.width, drag.height, true);
    },
  };
}
