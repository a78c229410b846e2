/*
 * Makes the buttons that hide a piece or lock something, and the note that goes with a lock. A
 * click changes only the store. The button's look follows when the panel next runs its `live`
 * updates, where each toggle has registered one through `toggleButton`.
 */
import { t } from "#pattern/strings/lookup.ts";
import { SHEET_LOCK } from "#pattern/template/locks.ts";
import { h, setPressed, setTip } from "#ui/builder/dom.ts";
import { eyeIcon, lockIcon } from "#ui/builder/icons.ts";
import { keepLive, type LiveUpdates } from "#ui/builder/panels/live-updates.ts";
import type { Store } from "#ui/builder/store/store.ts";

const LOCK_KEYS = "Ctrl+Shift+L";

/**
 * "On" means hidden here, so a pressed eye offers to show the piece again.
 */
export const eyeToggle = (store: Store, frameId: string, label: string, live: LiveUpdates): HTMLButtonElement =>
  toggleButton(live, {
    className: "icon-btn eye-btn",
    isOn: () => store.isHidden(frameId),
    toggle: () => store.toggleHidden(frameId),
    tip: (hidden) => t(hidden ? "eye.show" : "eye.hide", { label }),
    content: (hidden) => [eyeIcon(hidden)],
  });

export const lockToggle = (store: Store, id: string, live: LiveUpdates, { withText = false } = {}): HTMLButtonElement =>
  toggleButton(live, {
    className: withText ? "btn small lock-btn" : "icon-btn lock-btn",
    isOn: () => store.isLocked(id),
    toggle: () => store.toggleLock(id),
    tip: (locked) => t(locked ? "lock.unlockTip" : "lock.lockTip", { label: store.lockLabel(id), key: LOCK_KEYS }),
    // The icon's argument is the opposite of `locked`, so a locked item gets `lockIcon(false)`,
    // the same icon as in the note and on the frame chips.
    content: (locked) => [lockIcon(!locked), ...(withText ? [t(locked ? "lock.badge" : "lock.lock")] : [])],
  });

/** Returns `null` while unlocked. */
export function lockNote(store: Store, id: string): HTMLElement | null {
  if (!store.isLocked(id)) return null;
  const unlock = h(
    "button",
    { type: "button", class: "link-btn", onclick: () => store.setLock(id, false) },
    t("lock.unlock"),
  );
  const text = t(id === SHEET_LOCK ? "lock.noteSheet" : "lock.note");
  return h("p", { class: "note lock-note", role: "status" }, lockIcon(false), text, " ", unlock);
}

interface Toggle {
  readonly className: string;
  readonly isOn: () => boolean;
  readonly toggle: () => void;
  /**
   * Receives the present state, not the one that a click would lead to.
   */
  readonly tip: (on: boolean) => string;
  readonly content: (on: boolean) => (Node | string)[];
}

function toggleButton(live: LiveUpdates, { className, isOn, toggle, tip, content }: Toggle) {
  const onclick = (event: Event) => {
    // The row beneath it selects the piece.
    event.stopPropagation();
    toggle();
  };
  const button = h("button", { type: "button", class: className, onclick });
  // Starts undefined, which equals neither state, so the immediate run in `keepLive` always draws
  // the button.
  let shown: boolean | undefined;
  keepLive(live, () => {
    // Tip and content are renewed only when the state flips. To show another label or language, a
    // panel has to make a new button, as the frame bar does when it rebuilds.
    if (shown === isOn()) return;
    shown = isOn();
    setPressed(button, shown);
    setTip(button, tip(shown));
    button.replaceChildren(...content(shown));
  });
  return button;
}
