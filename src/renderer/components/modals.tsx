import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from "react";

/** Returns the topmost open dialog or sheet, if any. Nothing beneath it may handle keys. */
export const openModal = (): Element | undefined =>
  [
    ...document.querySelectorAll(
      ":is([data-slot=dialog-content], [data-slot=alert-dialog-content], [data-slot=sheet-content])[data-open]",
    ),
  ].at(-1);

/**
 * For a screen's search box instead of `autoFocus`, which would take the focus out of a dialog that was opened while the
 * screen was still loading. What is scanned next would then go to the page beneath the dialog.
 */
export function useFirstFocus(box: RefObject<HTMLElement | null>, isWanted = true): void {
  const takeFocus = useEffectEvent(() => {
    const modal = openModal();
    if (isWanted && (!modal || modal.contains(box.current))) box.current?.focus();
  });
  useLayoutEffect(() => takeFocus(), []);
}

/**
 * Render this in every modal. When the focused button is disabled, as during a save, the focus would fall to the page
 * beneath; the modal holds it meanwhile and gives it back afterwards. It also makes the modal inert while it fades out.
 */
export function ModalFocus() {
  const marker = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const modal = marker.current?.parentElement;
    if (!modal) return undefined;
    let waiting: HTMLElement | undefined;
    const observer = new MutationObserver(() => {
      modal.inert = modal.hasAttribute("data-closed");
      const focused = document.activeElement;
      if (focused instanceof HTMLElement && modal.contains(focused) && focused.matches(":disabled")) {
        waiting = focused;
        modal.focus();
      } else if (focused === modal && waiting && !waiting.matches(":disabled")) {
        waiting.focus();
        waiting = undefined;
      }
    });
    observer.observe(modal, { subtree: true, attributeFilter: ["disabled", "data-closed"] });
    return () => observer.disconnect();
  }, []);
  return <span ref={marker} hidden />;
}
