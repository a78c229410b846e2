import { type RefObject, useEffect, useRef } from "react";
import { isModalFading, openModal } from "#ui/components/focus/open-modal.ts";
import { isOtherRows } from "#ui/components/focus/stray-clicks.ts";
import { controlsIn } from "#ui/components/focus/tab-stops.ts";

/**
 * Keeps the focus inside a screen. When the focused control is disabled during a save, it gets the focus back
 * afterwards; when it is removed, the control before it does. If the removed control had opened a dialog, no control
 * does, but the place where it was: the next Enter must not press a button that nobody has chosen.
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
  let opener: HTMLElement | undefined;
  // Events inside a dialog or a menu are ignored, so that the focus returns to the control that opened it.
  const rememberUnlessInPopup = (next: (target: HTMLElement) => HTMLElement | undefined) => (event: Event) => {
    const target = event.target as HTMLElement;
    if (target.closest("[role=dialog], [role=alertdialog], [role=menu]")) opener = last;
    else last = next(target);
  };
  const onFocus = rememberUnlessInPopup((target) => (region.contains(target) ? target : undefined));
  document.addEventListener("focusin", onFocus, { signal });
  // A click outside every control drops the focus on purpose.
  const onPress = rememberUnlessInPopup((target) => (last?.contains(target) ? last : undefined));
  document.addEventListener("pointerdown", onPress, { signal, capture: true });

  // Between two controls nothing has the focus. What leaving the first one renders must not bring it back there.
  let isMoving = false;
  const onFocusLeaving = ({ relatedTarget }: FocusEvent) => {
    if (!relatedTarget) return;
    isMoving = true;
    setTimeout(() => {
      isMoving = false;
      regainFocus();
    });
  };
  document.addEventListener("focusout", onFocusLeaving, { signal, capture: true });

  function regainFocus() {
    if (isMoving || openModal() || last?.matches(":disabled")) return;
    // The list under the person's hand must not scroll because a row has left it.
    if (document.activeElement === document.body) last?.focus({ preventScroll: true });
  }
  const observer = new MutationObserver((changes) => {
    if (last && !last.isConnected) {
      const place = placeOf(last, changes, region);
      last = last === opener ? (opener = place && focusable(place)) : place && neighbourOf(last, changes, place);
    }
    // A modal that has just closed gives the focus back first.
    queueMicrotask(regainFocus);
  });
  observer.observe(region, { subtree: true, childList: true, attributeFilter: ["disabled"] });
  // Notices a closing modal being removed from the body. Its opener may be gone too, like the Delete button of a
  // deleted row.
  observer.observe(document.body, { childList: true });

  // The second Enter of a double press must not press the button that has received the focus since, from a dialog that the
  // first one closed, or because a key arrives late on a busy machine. Neither must a held key.
  let enterBefore: EventTarget | null = null;
  let enteredAt = 0;
  let focusedAt = 0;
  let movingKeyAt: number | undefined;
  const onFocusMoved = ({ timeStamp }: FocusEvent) => (focusedAt = movingKeyAt ?? timeStamp);
  document.addEventListener("focusin", onFocusMoved, { signal, capture: true });
  const ignoreStrayEnter = (event: KeyboardEvent) => {
    const { key, repeat, target, timeStamp } = event;
    if (key !== "Enter") {
      // The focus that Tab moves counts from its press, so that an Enter typed right after it is not lost.
      movingKeyAt = timeStamp;
      setTimeout(() => (movingKeyAt = undefined));
    }
    const control = target instanceof Element ? target : null;
    const isSecond =
      (enterBefore instanceof Element && isOtherRows(control, enterBefore, timeStamp - enteredAt)) ||
      (control?.matches("a, button") &&
        (timeStamp < focusedAt || (enterBefore !== null && region.contains(control) && isModalFading())));
    if (key === "Enter" && (repeat ? target !== enterBefore : isSecond)) event.preventDefault();
    if (repeat) return;
    enterBefore = key === "Enter" ? target : null;
    enteredAt = timeStamp;
  };
  document.addEventListener("keydown", ignoreStrayEnter, { signal, capture: true });

  return () => {
    listening.abort();
    observer.disconnect();
  };
}

const changeAround = (gone: Node, changes: readonly MutationRecord[]) =>
  changes.find(({ removedNodes }) => [...removedNodes].some((node) => node.contains(gone)));

/** Returns the closest container of the removed control that still has any. */
function placeOf(gone: Node, changes: readonly MutationRecord[], region: HTMLElement): HTMLElement | undefined {
  let part = changeAround(gone, changes)?.target;
  while (part && region.contains(part)) {
    if (part instanceof HTMLElement && controlsIn(part).length > 0) return part;
    part = part.parentNode ?? undefined;
  }
  return undefined;
}

/** Returns the nearest control before the removed one, or else the first. */
function neighbourOf(gone: Node, changes: readonly MutationRecord[], place: HTMLElement): HTMLElement | undefined {
  const before = changeAround(gone, changes)?.previousSibling;
  const isBefore = (control: Node) =>
    before?.contains(control) || (before?.compareDocumentPosition(control) ?? 0) & Node.DOCUMENT_POSITION_PRECEDING;
  const controls = controlsIn(place);
  return controls.findLast(isBefore) ?? controls[0];
}

/** Lets the place take the focus once. Tab goes on from there. */
function focusable(place: HTMLElement): HTMLElement {
  if (place.hasAttribute("tabindex")) return place;
  place.tabIndex = -1;
  place.style.outline = "none";
  const restore = () => {
    place.removeAttribute("tabindex");
    place.style.outline = "";
  };
  place.addEventListener("focusout", restore, { once: true });
  return place;
}
