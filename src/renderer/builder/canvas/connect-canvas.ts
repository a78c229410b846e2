import type { Point } from "#pattern/geometry/point.ts";
import { t } from "#pattern/strings/lookup.ts";
import { SheetView } from "#ui/builder/canvas/sheet-view.ts";
import type { SheetViewData, SheetViewEvents } from "#ui/builder/canvas/view-contract.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { remember } from "#ui/builder/panels/section.ts";
import { placeTile } from "#ui/builder/place-tile.ts";
import type { Store } from "#ui/builder/store/store.ts";

const TRACKPAD_HINT = "hint.trackpad";

export function viewDataOf(store: Store): SheetViewData {
  const rendered = store.isDragging ? undefined : store.sheet;
  return {
    built: store.viewBuilt,
    get sheet() {
      return rendered ?? store.sheet;
    },
    live: store.isDragging,
    outlines: store.prefs.viewOutlines,
    state: store.state,
    lib: store.lib,
    unit: store.state.unit,
    selectedLaneId: store.selectedLaneId,
    selectedFrameId: store.selectedFrameId,
    multiIds: store.multi,
    pickMode: store.pickMode,
    showLinks: store.showLinks,
    locked: store.lockedIds,
  };
}

/** Puts a canvas on the stage whose gestures change the instance's store. */
export function connectCanvas(inst: Inst, stage: HTMLElement, showCursor: (mm: Point | null) => void): SheetView {
  const { store, toast } = inst;
  // A dragged size is painted in the frame that sent it. Going through the builder's refresh would lag by two frames.
  const showNow = () => view.setData(viewDataOf(store));
  const events: SheetViewEvents = {
    selectLane: (id) => store.selectLane(id),
    selectFrame: (id) => store.selectFrame(id),
    paramDrag(key, valueMm, commit) {
      store.setParam(key, valueMm, commit);
      showNow();
    },
    sheetDrag(width, height, commit) {
      store.setSheetSize(width, height, commit);
      showNow();
    },
    lockedTry: (id) => store.lockedTry(id),
    refusesSize: (key) => store.refusesSize(key),
    toggleLock: (id) => store.toggleLock(id),
    toggleLane: (id) => store.toggleMulti(id),
    drill: (direction) => (direction === "in" ? store.selectDown() : store.selectUp()),
    dropTile(itemId, tileId, only) {
      store.selectLane(itemId);
      placeTile(store, toast, { itemId, tileId, only });
    },
    hover: (info) => showCursor(info?.cursorMm ?? null),
  };

  const view = new SheetView(stage, events, inst);
  view.wheelMode = store.prefs.wheel ?? "auto";
  view.onTrackpad = () => explainTrackpadOnce(inst);
  inst.fit = () => view.fit();
  inst.onLang(() => view.setAriaLabel(t("stage.canvasAria")));

  const themeChanges = new MutationObserver(() => view.requestDraw());
  themeChanges.observe(inst.wrapper, { attributeFilter: ["data-theme"] });
  inst.onDispose(() => {
    themeChanges.disconnect();
    view.destroy();
  });
  return view;
}

function explainTrackpadOnce({ store, toast }: Inst): void {
  if (store.prefs.sec?.[TRACKPAD_HINT]) return;
  remember(store, TRACKPAD_HINT, true);
  toast(t("wheel.hint"));
}
