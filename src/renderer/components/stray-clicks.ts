const CONTROLS = "a, button, label, summary, input, textarea, [role=option], [role^=menuitem]";

/**
 * The second click of a double click belongs to the control that got the first. Where that has gone or moved meanwhile, it
 * would press whatever stands there now: the next row's button, or one in the dialog that has just opened.
 */
export function ignoreStrayClicks(): void {
  let first: Element | null = null;
  let isStray = false;
  const controlOf = ({ target }: Event) => (target instanceof Element ? target.closest(CONTROLS) : null);
  // Not the clicks themselves, because a label's is followed by one of its box.
  const onPress = (event: MouseEvent) => {
    const pressed = controlOf(event);
    if (event.detail < 2) first = pressed;
    isStray = first !== null && pressed !== first;
  };
  const onClick = (event: MouseEvent) => {
    if (!isStray || event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener("mousedown", onPress, { capture: true });
  document.addEventListener("click", onClick, { capture: true });
}
