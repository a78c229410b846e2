const CONTROLS = "a, button, label, summary, input, textarea, [role=option], [role^=menuitem]";

const controlOf = (target: unknown) => (target instanceof Element ? target.closest(CONTROLS) : null);

/**
 * The second click of a double click belongs to the control that got the first. Where that has gone or moved meanwhile, it
 * would press whatever stands there now: the next row's button, or one in the dialog that has just opened. While it still
 * stands there, the click was meant for its neighbour: two quick taps count as a double one up to 20 pixels apart.
 */
export function ignoreStrayClicks(): void {
  let last: { readonly control: Element; readonly x: number; readonly y: number } | undefined;
  let isStray = false;
  function ignore(event: MouseEvent) {
    event.preventDefault();
    // A dialog listens at the document too, and closes when its backdrop is clicked.
    event.stopImmediatePropagation();
  }
  // The click is judged by its press, because a label's click is followed by one of its box.
  const onPress = (event: MouseEvent) => {
    const { target, detail, clientX: x, clientY: y } = event;
    const control = controlOf(target);
    isStray =
      detail > 1 &&
      last !== undefined &&
      last.control !== control &&
      last.control !== controlOf(document.elementFromPoint(last.x, last.y));
    // A list opens as it is pressed.
    if (isStray) ignore(event);
    else last = control ? { control, x, y } : undefined;
  };
  const onClick = (event: MouseEvent) => {
    if (isStray && event.detail > 1) ignore(event);
  };
  document.addEventListener("mousedown", onPress, { capture: true });
  document.addEventListener("click", onClick, { capture: true });
}
