import { hitAt } from "#ui/builder/canvas/hit-testing.ts";
import { sampleOf } from "#ui/builder/canvas/input/pointer-sample.ts";
import { TILE_DRAG_TYPE } from "#ui/builder/canvas/view-contract.ts";
import type { ViewState } from "#ui/builder/canvas/view-state.ts";

export function listenToTileDrops(state: ViewState, canvas: HTMLElement, signal: AbortSignal): void {
  function dragOver(event: DragEvent): void {
    if (state.readOnly || !event.dataTransfer?.types.includes(TILE_DRAG_TYPE)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "copy";
    state.cursor = sampleOf(canvas, event);
    const { item } = hitAt(state, state.cursor);
    state.drop = item && { itemId: item.id, only: event.altKey };
    state.hover = {};
    state.requestDraw();
  }

  function endDrag(): void {
    state.drop = undefined;
    state.cursor = undefined;
    state.requestDraw();
  }

  function drop(event: DragEvent): void {
    event.preventDefault();
    endDrag();
    const tileId = event.dataTransfer?.getData(TILE_DRAG_TYPE);
    const { item } = hitAt(state, sampleOf(canvas, event));
    if (!state.readOnly && tileId && item) state.events.dropTile(item.id, tileId, event.altKey);
  }

  canvas.addEventListener("dragenter", dragOver, { signal });
  canvas.addEventListener("dragover", dragOver, { signal });
  canvas.addEventListener("dragleave", endDrag, { signal });
  canvas.addEventListener("drop", drop, { signal });
}
