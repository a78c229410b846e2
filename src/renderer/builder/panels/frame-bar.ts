/*
 * Draws a toolbar with one chip for the sheet and one for each frame, and keeps it in step with
 * the store. `render` compares a text key of everything that shapes the bar with the previous one
 * and rebuilds only if they differ. It then runs the `live` updates, which renew the pressed
 * states on the existing buttons.
 */
import { getLang, hasKey, t } from "#pattern/strings/lookup.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import { SHEET_LOCK } from "#pattern/template/locks.ts";
import { h, setPressed } from "#ui/builder/dom.ts";
import { lockIcon } from "#ui/builder/icons.ts";
import type { LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import { eyeToggle } from "#ui/builder/panels/locks.ts";
import type { Store } from "#ui/builder/store/store.ts";

interface FrameBar {
  render(): void;
  /** Does what a click on the chip of that digit does. */
  pick(digit: number): void;
}

/** The chips under the canvas: 0 is the sheet, and the pieces follow. */
export function createFrameBar(bar: HTMLElement, store: Store): FrameBar {
  // No key is ever empty, so the first `render` always builds the bar.
  let structure = "";
  let live: LiveUpdates = [];
  bar.role = "toolbar";

  // Digit 1 selects `frames[0]`. A digit beyond the last frame does nothing.
  function pick(digit: number): void {
    const frame = store.frames[digit - 1];
    if (digit === 0) store.clearSelection();
    else if (frame) store.selectFrame(frame.id);
  }

  function chip(digit: number, name: string, title: string, lockId: string, isPressed: () => boolean): HTMLElement {
    const badge = t("lock.badge");
    const button = h(
      "button",
      { type: "button", class: "fb-chip", title, onclick: () => pick(digit) },
      h("kbd", { "aria-hidden": "true" }, String(digit)),
      name,
      store.isLocked(lockId) &&
        h("span", { class: "fb-lock", role: "img", title: badge, "aria-label": badge }, lockIcon(false)),
    );
    // Only registered, not run, because `render` runs all the updates straight after a rebuild.
    live.push(() => setPressed(button, isPressed()));
    return button;
  }

  function sheetChip(): HTMLElement {
    const nothingSelected = () => !store.selectedFrameId && !store.selectedLaneId && store.multi.length === 0;
    return h("span", { class: "fb-item" }, chip(0, t("fb.sheet"), t("fb.sheetTip"), SHEET_LOCK, nothingSelected));
  }

  function frameChip({ id, label }: Frame, digit: number): HTMLElement {
    const name = hasKey(`set.frame.${id}`) ? t(`set.frame.${id}`) : label;
    // A selected frame wins. Otherwise the chip of the frame that holds the selected lane is
    // pressed, and with neither selected the comparison is with `undefined`, which matches no
    // chip.
    const isActive = () => id === (store.selectedFrameId ?? store.frameOf(store.item(store.selectedLaneId))?.id);
    return h(
      "span",
      { class: store.isHidden(id) ? "fb-item is-hidden" : "fb-item" },
      chip(digit, name, t("fb.tip", { label, n: digit }), id, isActive),
      eyeToggle(store, id, name, live),
    );
  }

  function rebuild(): void {
    const buttons = () => [...bar.querySelectorAll("button")];
    // The focus is remembered by position, eyes included, because the elements themselves are
    // replaced. Without a focused button this is -1, and the lookup after the rebuild finds
    // nothing to focus.
    const focused = buttons().findIndex((button) => button.matches(":focus"));
    // Must come before the chips are made: they push their updates into this list, and those of
    // the old buttons have to go.
    live = [];
    bar.setAttribute("aria-label", t("fb.aria"));
    bar.replaceChildren(sheetChip(), ...store.frames.map((frame, index) => frameChip(frame, index + 1)));
    // Pressing an eye rebuilds the bar, and must not lose the focus.
    buttons()[focused]?.focus();
  }

  function render(): void {
    const frames = store.frames.map(({ id, label }) => [id, label]);
    // The language belongs in the key because the texts are written only on a rebuild. The
    // selection is left out, since the live updates take care of it.
    const next = JSON.stringify([getLang(), store.lockedIds, store.hiddenFrames, frames]);
    if (next !== structure) rebuild();
    structure = next;
    for (const update of live) update();
  }

  return { render, pick };
}
