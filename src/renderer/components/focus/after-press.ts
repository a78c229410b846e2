/**
 * For what unfolds as a field is left. If a press has led out of it, that comes once the button is released: what is
 * pressed would move away under it, and get no click.
 */
export function afterPress(unfold: () => void): void {
  if (document.querySelector(":active")) addEventListener("mouseup", unfold, { once: true });
  else unfold();
}
