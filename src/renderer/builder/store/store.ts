import type { SetState } from "#shared/business/tappe/set-state.ts";
import { completeState, freshState } from "#ui/builder/store/state.ts";
import { UploadsStoreLayer } from "#ui/builder/store/uploads.ts";

/**
 * The builder's one model of the design being edited. It is one object written in layers, one subject in each file:
 * design.ts, viewing.ts, sizes.ts, links.ts, uploads.ts. A read-only store silently refuses every change of the design.
 */
export class Store extends UploadsStoreLayer {
  /** Starts again, in the same unit and with the same export options. */
  resetAll(): void {
    if (this.readOnly) return;
    this.edit(({ unit, exportOptions }) => (this.state = { ...freshState(), unit, exportOptions }));
    this.clearSelection();
  }

  /** Replaces the whole design. When not `undoable` the history is emptied; `force` works for a viewer too. */
  loadDesign(next: Partial<SetState>, undoable = true, force = false): void {
    if (this.readOnly && !force) return;
    const before = this.snapshot();
    this.state = completeState(next);
    if (undoable) this.record(before);
    else [this.past, this.future] = [[], []];
    this.dragBase = null;
    this.deselect();
    this.publish();
  }
}
