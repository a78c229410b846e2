import type { TileLibrary } from "#pattern/render/tile.ts";
import { getLang } from "#pattern/strings/lookup.ts";
import { PARAMS } from "#pattern/template/params.ts";
import { PRESETS } from "#pattern/template/sizing.ts";
import type { Child } from "#ui/builder/dom.ts";
import type { InspectorContext, View } from "#ui/builder/inspector/context.ts";
import { viewFrame } from "#ui/builder/inspector/frame-view.ts";
import { viewLane } from "#ui/builder/inspector/item-view.ts";
import { viewMulti } from "#ui/builder/inspector/pick-panel.ts";
import { viewSet } from "#ui/builder/inspector/set-view.ts";
import { keepingFocus } from "#ui/builder/keep-focus.ts";
import type { LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { activeStyle } from "#ui/builder/starter-styles.ts";
import type { Store } from "#ui/builder/store/store.ts";
import { setChildren } from "#ui/builder/widgets.ts";

/** The details panel. It is rebuilt only when its structure changes, and never while the user is using it. */
export function createInspector(panel: HTMLElement, context: InspectorContext): { render(): void } {
  const { inst } = context;
  const { store } = inst;
  const tweaks = { open: false };
  let shown: { subject?: string; structure?: string; lib?: TileLibrary } = {};
  let live: LiveUpdates = [];
  let isPressed = false;

  function render(): void {
    const { mode, build } = chooseView(store);
    const subject = [getLang(), mode, store.state.unit].join("|");
    const structure = `${structureOf(store)}|${Boolean(context.frames())}`;
    const { lib } = store;
    const isSameSubject = subject === shown.subject;
    const isStale = structure !== shown.structure || lib !== shown.lib;
    if (!isSameSubject || (isStale && !isInUse())) {
      shown = { subject, structure, lib };
      if (isSameSubject) keepingFocus(inst, panel, () => rebuild(build));
      else rebuild(build);
    }
    for (const update of live) update();
  }

  /** A press that ends typing also changes the design, and its click would be lost with the pressed button. */
  function isInUse(): boolean {
    const active = inst.active();
    return isPressed || (active instanceof HTMLInputElement && panel.contains(active));
  }

  function rebuild(build: (view: View) => readonly Child[]): void {
    const { scrollTop } = panel;
    // Move the focus now rather than by removing the field, so that the typed value is committed first.
    if (panel.contains(inst.active())) inst.wrapper.focus({ preventScroll: true });
    reportUnreadSizes();
    live = [];
    setChildren(panel, ...build({ ...context, store, live, tweaks }));
    panel.scrollTop = scrollTop;
  }

  /** They would go with their boxes, as if they had counted. */
  function reportUnreadSizes(): void {
    for (const box of panel.querySelectorAll<HTMLInputElement>("input[aria-invalid=true]")) {
      inst.init.onUnreadSize?.(box.value);
    }
  }

  function release(): void {
    if (isPressed) inst.setTimeout(render);
    isPressed = false;
  }

  inst.on(panel, "focusout", () => inst.setTimeout(render));
  inst.on(panel, "pointerdown", ({ button }) => (isPressed = button === 0));
  for (const type of ["pointerup", "pointercancel"] as const) inst.on(window, type, release, true);
  inst.onDispose(reportUnreadSizes);
  return { render };
}

function chooseView(store: Store): { mode: string; build: (view: View) => readonly Child[] } {
  const frame = store.frame(store.selectedFrameId);
  const item = store.item(store.selectedLaneId);
  if (store.picking && !frame) return { mode: "multi", build: viewMulti };
  if (item && !store.picking) return { mode: `lane:${item.id}`, build: (view) => viewLane(view, item) };
  if (frame) return { mode: `frame:${frame.id}`, build: (view) => viewFrame(view, frame) };
  return { mode: "set", build: viewSet };
}

/** What a view reads once, when it is built, apart from the library. Sizes reach the screen through the live list instead. */
function structureOf(store: Store): string {
  const { groupAssignments, laneOverrides, linkMap } = store.state;
  return JSON.stringify([
    [store.lockedIds, store.hiddenFrames, groupAssignments, laneOverrides, linkMap, store.multi, store.pickMode],
    [store.frames.map(({ id }) => id), store.items.map(({ id }) => id)],
    store.built.fills.map(({ mode, count }) => [mode, count]),
    store.garment && PARAMS.map(({ key }) => store.garment?.whyFixed(key)),
    [activeStyle(store)?.id, store.swapMode, Object.values(PRESETS).map((sizes) => store.matchesPreset(sizes))],
  ]);
}
