import type { Point } from "#pattern/geometry/point.ts";
import { knobCursor } from "#ui/builder/canvas/handles.ts";
import { knobAt, lockAt, pocketBodyAt, sheetHandleAt, targetAt } from "#ui/builder/canvas/hit-testing.ts";
import type { Hover, ViewState } from "#ui/builder/canvas/view-state.ts";
import { onRuler, toSheet } from "#ui/builder/canvas/view-transform.ts";

/** Shows what a press at the point would do. */
export function updateHover(state: ViewState, point: Point, modified: boolean): void {
  state.requestDraw();
  if (state.tool === "hand" || onRuler(point)) {
    state.hover = {};
    state.setCursorStyle(restingCursor(state));
    return;
  }
  const { hover, cursorStyle } = hoverAt(state, point, modified);
  state.hover = { ...hover, modified };
  if (state.spaceHeld) state.setCursorStyle("grab");
  else state.setCursorStyle(lockAt(state, point) ? "pointer" : cursorStyle);
  state.events.hover?.({
    laneId: hover.itemId ?? null,
    frameId: hover.frameId ?? null,
    cursorMm: toSheet(state.viewport.view, point),
  });
}

/** For when the sheet has changed or moved under a resting pointer. */
export function refreshHover(state: ViewState): void {
  if (state.cursor && !state.gesture && !state.drop) updateHover(state, state.cursor, state.hover.modified ?? false);
}

export function clearHover(state: ViewState): void {
  state.hover = {};
  state.events.hover?.(null);
  state.requestDraw();
}

export const restingCursor = ({ tool }: ViewState): string => (tool === "hand" ? "grab" : "default");

function hoverAt(state: ViewState, point: Point, modified: boolean): { hover: Hover; cursorStyle: string } {
  const knob = knobAt(state, point);
  if (knob) return { hover: { frameId: knob.frame.id, knobId: knob.handle.id }, cursorStyle: knobCursor(knob.handle) };

  const sheetHandle = sheetHandleAt(state, point);
  if (sheetHandle) return { hover: { sheetHandleId: sheetHandle.id }, cursorStyle: sheetHandle.cursor };

  const { item, frame } = targetAt(state, point, modified);
  const body = pocketBodyAt(state, point, modified);
  const hover = { itemId: item?.id, frameId: frame?.id, onPocketBody: body !== undefined };
  if (body) return { hover, cursorStyle: state.scene?.isLocked(body.frame.id) ? "not-allowed" : "ns-resize" };
  return { hover, cursorStyle: item || frame ? "pointer" : "default" };
}
