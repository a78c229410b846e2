import { useEffect, useRef } from "react";

/** The dialog, confirmation or sheet in front, while there is one. Whatever lies beneath it must not answer keys. */
export const openModal = (): Element | undefined =>
  [
    ...document.querySelectorAll(
      ":is([data-slot=dialog-content], [data-slot=alert-dialog-content], [data-slot=sheet-content])[data-open]",
    ),
  ].at(-1);

/**
 * In every modal. A button that is disabled while it has the focus, as one is while its work is saved, would drop it on
 * the page beneath, whose keys would then answer. The modal holds the focus meanwhile and gives it back afterwards.
 *
 * While it fades out, nothing in it can be pressed once more.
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
