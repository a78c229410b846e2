/*
 * Wires the canvas, the optional features and the panels of one instance together and returns the
 * handle through which they are driven. Everything is built synchronously, and start loads the
 * optional features later. Panels whose element is absent are skipped, and calls meant for them do
 * nothing. The store is the shared state: render pushes its data into the view first and then
 * redraws the panels.
 */
import { connectCanvas, viewDataOf } from "#ui/builder/canvas/connect-canvas.ts";
import { initViewControls, showCursor } from "#ui/builder/canvas/view-controls.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { createInspector } from "#ui/builder/inspector/inspector.ts";
import { createStripsPanel } from "#ui/builder/library/strips-panel.ts";
import { OptionalFeatures } from "#ui/builder/optional-features.ts";
import { createFrameBar } from "#ui/builder/panels/frame-bar.ts";
import { initPanelFold } from "#ui/builder/panels/panel-fold.ts";
import { createStartFrames } from "#ui/builder/setups/starters.ts";
import type { Renderers } from "#ui/builder/shell/refresh.ts";
import type { Refs } from "#ui/builder/shell/shell.ts";
import { Thumbs } from "#ui/builder/thumbs/thumbs.ts";

/** What the mount needs of the canvas and the panels. */
export interface Parts extends Renderers {
  pickFrame(number: number): void;
  /** Selects an item and zooms to its piece. */
  jumpTo(itemId: string): void;
  highlight(itemId: string | null): void;
  /** Runs once the host's tiles are in place. It checks `inst.disposed` after every wait. */
  start(): Promise<void>;
}

/** Creates the canvas and the panels whose elements exist. They receive keys in the order of creation. */
export function createParts(inst: Inst, refs: Refs): Parts {
  const { store, toast } = inst;
  const canvasHost = refs.stage.appendChild(h("div", { class: "sheet-view" }));
  const view = connectCanvas(inst, canvasHost, (mm) => showCursor(refs.curLbl, mm, store.state.unit));
  initViewControls(inst, view, refs);
  // Created before the strips panel, which takes some of its options from here.
  const features = new OptionalFeatures(inst, refs);
  const strips = refs.strips && createStripsPanel(inst, refs.strips, { store, toast, ...features.forStrips });
  const frameBar = refs.frameBar && createFrameBar(refs.frameBar, store);
  const thumbs = new Thumbs(inst);
  // A function instead of a value, because features.start runs after the inspector and the start
  // frames are built. They look the frames up when they need them.
  const frames = () => features.frames;
  const zoomToFrame = (id: string) => view.zoomToFrame(id);
  const inspector = refs.insp && createInspector(refs.insp, { inst, thumbs, zoomToFrame, frames });
  initPanelFold(inst, store, refs);
  return {
    render() {
      view.setData(viewDataOf(store));
      strips?.render();
      inspector?.render();
      frameBar?.render();
    },
    isResizing: () => view.isResizing,
    startStyles: createStartFrames(inst, thumbs, frames),
    pickFrame: (number) => frameBar?.pick(number),
    // The item is selected even when it belongs to no frame. In that case the view stays where it
    // is.
    jumpTo(itemId) {
      store.selectLane(itemId);
      const frame = store.frameOf(store.item(itemId));
      if (frame) view.zoomToFrame(frame.id);
    },
    highlight: (itemId) => view.setExternalHover(itemId),
    async start() {
      // The fit is scheduled before the wait, so that a slow optional feature does not hold it up.
      inst.raf(() => inst.fit());
      await features.start(thumbs);
    },
  };
}
