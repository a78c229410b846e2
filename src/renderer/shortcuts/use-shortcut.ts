import { useEffect, useEffectEvent } from "react";
import { openModal } from "#ui/components/modals.tsx";
import { CTRL_SHORTCUTS, type CtrlShortcutId, type ShortcutId, SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";

/**
 * Binds the shortcut while the component is mounted. If several components bind one key, the last one mounted handles
 * it.
 */
export const useShortcut = (id: ShortcutId, handler: () => void, enabled = true): void =>
  useSlot(SHORTCUTS[id].key, handler, enabled);

export const useCtrlShortcut = (id: CtrlShortcutId, handler: () => void, enabled = true): void =>
  useSlot(`ctrl:${CTRL_SHORTCUTS[id].code}`, handler, enabled);

/** Newest last. */
const slots = new Map<string, (() => void)[]>();

function useSlot(slot: string, handler: () => void, enabled: boolean): void {
  const callNewest = useEffectEvent(handler);
  useEffect(() => (enabled ? bind(slot, () => callNewest()) : undefined), [slot, enabled]);
}

function bind(slot: string, entry: () => void): () => void {
  if (slots.size === 0) window.addEventListener("keydown", dispatch);
  slots.set(slot, [...(slots.get(slot) ?? []), entry]);
  return () => {
    const others = (slots.get(slot) ?? []).filter((other) => other !== entry);
    if (others.length > 0) slots.set(slot, others);
    else slots.delete(slot);
    if (slots.size === 0) window.removeEventListener("keydown", dispatch);
  };
}

function dispatch(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.repeat || event.altKey || event.metaKey || event.shiftKey) return;
  const entry = slots.get(event.ctrlKey ? `ctrl:${event.code}` : event.key)?.at(-1);
  const isEditorsKey = editorOwnsKey(event);
  if (!entry || (modalOwnsKeys() && !isEditorsKey)) return;
  // F10 would open the window's menu.
  event.preventDefault();
  if (!isEditorsKey) entry();
}

/** True even when the dialog has lost the focus: a shortcut must not act on the page behind it. */
const modalOwnsKeys = (): boolean =>
  (document.activeElement?.closest("[role=dialog], [role=alertdialog]") ?? openModal()) !== undefined;

/**
 * Function keys are ignored while the pattern builder is shown. Other keys are ignored only behind one of its dialogs.
 */
function editorOwnsKey({ ctrlKey }: KeyboardEvent): boolean {
  const editor = document.querySelector("[data-owns-keys]");
  return editor !== null && (!ctrlKey || Boolean(editor.shadowRoot?.querySelector("dialog[open]")));
}
