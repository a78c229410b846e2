import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { openModal } from "#ui/components/focus/open-modal.ts";
import { steadyTop } from "#ui/components/focus/steady-top.ts";
import { controlsIn } from "#ui/components/focus/tab-stops.ts";
import { typeAhead } from "#ui/components/focus/type-ahead.ts";

/** For a focus that comes a moment after the key: a dialog that was opened meanwhile must not lose it to the page beneath. */
export function focusUnlessCovered(control: HTMLElement | null, options?: FocusOptions): void {
  const modal = openModal();
  if (!modal || modal.contains(control)) control?.focus(options);
}

/** The same for a box whose text the next scan or letter replaces. */
export function selectUnlessCovered(box: HTMLInputElement | null): void {
  focusUnlessCovered(box);
  // In Chromium, selecting a box's text moves the focus there too.
  if (document.activeElement === box) box?.select();
}

/**
 * For a screen's first control instead of `autoFocus`, which would take the focus out of a dialog that was opened while the
 * screen was still loading. What is scanned next would then go to the page beneath the dialog.
 */
export function useFirstFocus(control: RefObject<HTMLElement | null>, isWanted = true): void {
  const takeFocus = useEffectEvent(() => {
    if (isWanted) focusUnlessCovered(control.current);
  });
  useLayoutEffect(() => takeFocus(), []);
}

/**
 * What gets the focus after a modal, instead of the control that opened it. `false` when the caller moves the focus
 * itself.
 */
export type FinalFocus = (() => HTMLElement | boolean | null) | undefined;

/**
 * When the focused button is disabled, as during a save, the focus would fall to the page beneath; the modal holds it
 * meanwhile and gives it back afterwards. It also makes the modal inert while it fades out.
 */
export function ModalFocus({ finalFocus }: { readonly finalFocus: FinalFocus }) {
  const marker = useRef<HTMLSpanElement>(null);
  useReturnedFocus(marker, finalFocus);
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
    modal.addEventListener("keydown", tabInCircle);
    const release = steadyTop(modal);
    return () => {
      release();
      observer.disconnect();
      modal.removeEventListener("keydown", tabInCircle);
    };
  }, []);
  return <span ref={marker} hidden />;
}

/** Base UI moves the focus from the last control to the first only in the next frame: a second Tab left the modal. */
function tabInCircle(this: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== "Tab" || event.defaultPrevented) return;
  const controls = controlsIn(this).filter((control) => !control.matches(":disabled"));
  const [first, last] = [controls[0], controls.at(-1)];
  const [end, start] = event.shiftKey ? [first, last] : [last, first];
  if (event.target !== end) return;
  event.preventDefault();
  start?.focus();
}

/**
 * Gives the focus back to the control that opened the modal, or to the modal beneath it if that control is gone. On a
 * page, `Screen` then picks the nearest control. Base UI would take a field with `autoFocus` for the opener, and wait
 * until the modal has faded out.
 */
function useReturnedFocus(marker: RefObject<HTMLElement | null>, finalFocus: FinalFocus): void {
  const [opener] = useState(() => document.activeElement);
  const [beneath] = useState(openModal);
  const returnFocus = useEffectEvent((modal: HTMLElement) => {
    // Waits until whatever closes or opens together with this modal has done so.
    queueMicrotask(() => {
      const target = finalFocus?.() ?? true;
      // A modal that has opened since takes the focus itself.
      if (target === false || openModal() !== beneath) return;
      const area = beneath ?? document.body;
      const focused = document.activeElement;
      const hasMoved = focused !== area && area.contains(focused) && !modal.contains(focused);
      const next = target === true && !hasMoved ? opener : target;
      if (next instanceof HTMLElement) next.focus({ preventScroll: true });
      if (!area.contains(document.activeElement)) area.focus();
    });
  });
  useLayoutEffect(() => {
    const modal = marker.current?.parentElement;
    if (!modal) return undefined;
    return whileOpen(modal, () => {
      // Unless a field takes the focus itself, the modal gets it a frame later.
      if (!modal.contains(document.activeElement)) void typeAhead(() => {});
      return () => returnFocus(modal);
    });
  }, [marker]);
}

/** Calls `begin` whenever the modal opens, and what that returned as soon as it closes or is removed. */
function whileOpen(modal: HTMLElement, begin: () => () => void): () => void {
  let end: (() => void) | undefined;
  function update() {
    const isOpen = !modal.hasAttribute("data-closed");
    if (isOpen) end ??= begin();
    else {
      end?.();
      end = undefined;
    }
  }
  update();
  const observer = new MutationObserver(update);
  observer.observe(modal, { attributeFilter: ["data-closed"] });
  return () => {
    observer.disconnect();
    end?.();
  };
}
