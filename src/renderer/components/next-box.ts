import type { KeyboardEvent } from "react";

/**
 * For the keys of a form that takes measurements: Enter leads from box to box. From the last it leads to the dialog's main
 * button, and never sends a half-measured garment on. Where there is none, it leaves the box all the same: the next number
 * would be added to the last one.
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
  const next = boxes[boxes.indexOf(box) + 1] ?? mainButton ?? box.closest<HTMLElement>("[tabindex='-1']");
  next?.focus();
}
