import { type RefObject, useEffect, useRef } from "react";

/**
 * Whoever works without a mouse always stands somewhere. A control that is disabled while its work runs, or that goes away
 * with what it asked, would drop the keyboard on the page. Here it gets it back, or the control before it does.
 */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const region = useRef<HTMLDivElement>(null);
  useEffect(() => (region.current ? keepFocusIn(region.current) : undefined), []);
  return region;
}

function keepFocusIn(region: HTMLElement): () => void {
  const listening = new AbortController();
  const { signal } = listening;

  let last: HTMLElement | undefined;
  region.addEventListener("focusin", ({ target }) => (last = target as HTMLElement), { signal });
  // Who presses beside every control wants none of them.
  document.addEventListener("pointerdown", () => (last = undefined), { signal, capture: true });
  const observer = new MutationObserver((changes) => {
    if (!last || document.activeElement !== document.body) return;
    if (!last.isConnected) last = neighbourOf(last, changes, region);
    if (!last?.matches(":disabled")) last?.focus();
  });
  observer.observe(region, { subtree: true, childList: true, attributeFilter: ["disabled"] });

  // A key that is held presses what it was pressed on, and not what has the keyboard since.
  let pressedOn: EventTarget | null = null;
  const ignoreHeldKey = (event: KeyboardEvent) => {
    if (!event.repeat) pressedOn = event.target;
    else if (event.key === "Enter" && event.target !== pressedOn) event.preventDefault();
  };
  document.addEventListener("keydown", ignoreHeldKey, { signal, capture: true });

  return () => {
    listening.abort();
    observer.disconnect();
  };
}

/** Within the smallest part of the screen that has any left: the last control before the one that went, or the first. */
function neighbourOf(gone: Node, changes: readonly MutationRecord[], region: HTMLElement): HTMLElement | undefined {
  const change = changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(gone)));
  const before = change?.previousSibling;
  const isBefore = (control: Node) =>
    before?.contains(control) || (before?.compareDocumentPosition(control) ?? 0) & Node.DOCUMENT_POSITION_PRECEDING;
  for (let part = change?.target; part && region.contains(part); part = part.parentNode ?? undefined) {
    const controls = [...(part as Element).querySelectorAll<HTMLElement>(CONTROLS)].filter(isReached);
    if (controls.length > 0) return controls.findLast(isBefore) ?? controls[0];
  }
  return undefined;
}

const CONTROLS = "a[href], button, input, select, textarea, summary, [tabindex]";

/** By the Tab key, now or when its work is done. */
const isReached = (control: HTMLElement): boolean => control.tabIndex >= 0 && control.checkVisibility();
