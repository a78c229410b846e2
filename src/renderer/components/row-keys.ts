import type { KeyboardEvent } from "react";

/** Arrow keys move the focus between a search box and its result rows. Typing on a row goes to the search box. */
export function moveThroughRows(event: KeyboardEvent, box: HTMLInputElement | null, list: HTMLElement | null): void {
  if (event.defaultPrevented || event.ctrlKey || event.altKey || event.metaKey || !box || !list) return;
  const rows = [...list.querySelectorAll<HTMLElement>("a, button:not(:disabled)")];
  const at = rows.findIndex((row) => row === document.activeElement);
  if (at < 0 && document.activeElement !== box) return;
  if (event.key === "ArrowDown" || event.key === "ArrowUp") {
    const next = at + (event.key === "ArrowDown" ? 1 : -1);
    event.preventDefault();
    if (next === -1) box.focus();
    else rows[next]?.focus();
  } else if (at >= 0 && (event.key === "Backspace" || (event.key.length === 1 && event.key !== " "))) {
    box.focus();
    box.setSelectionRange(box.value.length, box.value.length);
  }
}
