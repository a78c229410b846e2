/**
 * A dialog stands in the middle of the window. From the first press in it on it keeps its top edge, and grows downwards:
 * a total that appears with the first digit would move the keys under the finger. It makes way only at the window's end.
 */
export function steadyTop(dialog: HTMLElement): () => void {
  let top: number | undefined;
  function place() {
    if (top === undefined) return;
    dialog.style.marginTop = "0";
    dialog.style.top = `clamp(0px, 100dvh - 1rem - ${dialog.offsetHeight}px, ${top}px)`;
  }
  const sizes = new ResizeObserver(place);
  sizes.observe(dialog);
  const onPress = () => {
    top ??= dialog.offsetTop;
    place();
  };
  dialog.addEventListener("pointerdown", onPress, { capture: true });
  return () => {
    sizes.disconnect();
    dialog.removeEventListener("pointerdown", onPress, { capture: true });
  };
}
