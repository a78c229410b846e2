import type { KeyboardEvent } from "react";

/**
 * For the keys of a form that takes measurements: Enter leads from box to box. From the last it leads to the dialog's main
 * button, and never sends a half-measured garment on. Where there is none, it leaves the box all the same, or the next
 * number would be added to the last one: the frame of what follows gets the focus, and Tab leads into it.
 */
export function goToNextBox(event: KeyboardEvent<HTMLElement>): void {
  const { key, nativeEvent, target, currentTarget } = event;
  const boxes = [...currentTarget.querySelectorAll<HTMLElement>("[data-slot=field] input")];
  const box = boxes.find((one) => one === target);
  if (key !== "Enter" || nativeEvent.isComposing || !box) return;
  event.preventDefault();
  const mainButton = currentTarget
    .closest("[data-slot=dialog-content]")
    ?.querySelector<HTMLElement>("[data-slot=dialog-footer] > :last-child");
  const frames = [...document.querySelectorAll<HTMLElement>("[tabindex='-1']")];
  const follows = (frame: HTMLElement) => box.compareDocumentPosition(frame) & Node.DOCUMENT_POSITION_FOLLOWING;
  const next = boxes[boxes.indexOf(box) + 1] ?? mainButton ?? frames.find(follows);
  next?.focus();
}
