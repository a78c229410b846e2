const CONTROLS =
  "a, button, label, summary, input, textarea, [role=button], [role=option], [role^=menuitem], [role=switch], [role=checkbox], [role=radio]";

const controlOf = (target: unknown) => (target instanceof Element ? target.closest(CONTROLS) : null);

/** Whoever presses again sooner has not seen what has come meanwhile. */
const UNSEEN_MS = 1200;

/** Whoever presses sooner has not seen that something has moved. */
const MOVE_UNSEEN_MS = 600;

const movedAt = new WeakMap<Element, number>();

/** The place of the notices until one of them came or went last. */
let formerPlace: { readonly frame: HTMLElement; readonly area: DOMRect; readonly leftAt: number } | undefined;

/**
 * Gives `frame` the height of the notices in it, and remembers where they stood, and which controls have moved or come: a
 * press is meant for what stood there before. Until the frame follows, everything but the notices is still in its former
 * place.
 */
export function followNotices(frame: HTMLElement | null): (() => void) | undefined {
  const notices = frame?.firstElementChild;
  if (!notices) return undefined;
  const placeOf = (control: Element) => control.getBoundingClientRect().top;
  const builder = () => document.querySelector("[data-owns-keys]")?.shadowRoot;
  const lastPlaces = new WeakMap<Element, number>();
  const sizes = new ResizeObserver(() => {
    const controls = [document, builder()].flatMap((root) => [...(root?.querySelectorAll(CONTROLS) ?? [])]);
    const before = controls.map((control) => (notices.contains(control) ? lastPlaces.get(control) : placeOf(control)));
    formerPlace = { frame, area: frame.getBoundingClientRect(), leftAt: performance.now() };
    frame.style.height = `${notices.getBoundingClientRect().height}px`;
    for (const [at, control] of controls.entries()) {
      const place = placeOf(control);
      if (place !== before[at]) movedAt.set(control, performance.now());
      lastPlaces.set(control, place);
    }
  });
  sizes.observe(notices);
  return () => sizes.disconnect();
}

/** Whether a notice lay there, or stood there before the screen grew. Dialogs, also the pattern builder's own, lie above both. */
function wasNotice({ target, clientX: x, clientY: y }: MouseEvent): boolean {
  if (!formerPlace || !(target instanceof Element) || target.shadowRoot) return false;
  const { frame, area } = formerPlace;
  if (frame.contains(target) || frame.parentElement?.contains(target) !== true) return false;
  return x >= area.left && x < area.right && y >= area.top && y < area.bottom;
}

/**
 * When a row leaves its list, the same button of another row gets its place or the focus. Whoever presses "Take off" once
 * more, not having seen that, would take off that garment too, and nobody would notice. `data-row-actions` marks such
 * buttons that stand in no list or table, as a garment's bin in its form.
 */
export const isOtherRows = (found: Element | null, pressed: Element, msSince: number): boolean =>
  !pressed.isConnected &&
  pressed.closest("li, tr, [data-row-actions]") !== null &&
  pressed.textContent === found?.textContent &&
  msSince < UNSEEN_MS;

/** A dialog may open beside the place that was pressed. Another press there would close it, and leave undone what was begun. */
const isBesideNewDialog = (target: unknown, msSince: number) =>
  target instanceof Element && target.matches("[data-slot=dialog-backdrop]") && msSince < UNSEEN_MS;

/**
 * Another press of the button that has taken the money would put the goods beneath it into the next order. Not so in every
 * dialog: after a piece was added, the next press is meant for the next piece.
 */
const isAfterPayment = (pressed: Element, msSince: number) =>
  !pressed.isConnected && pressed.closest("[data-takes-payment]") !== null && msSince < UNSEEN_MS;

interface Press {
  readonly control: Element;
  readonly x: number;
  readonly y: number;
  readonly at: number;
}

function pressOf({ target, clientX: x, clientY: y, timeStamp: at }: MouseEvent): Press | undefined {
  const control = controlOf(target);
  return control ? { control, x, y, at } : undefined;
}

/**
 * The second click of a double click belongs to the control that got the first. Where that has gone or moved meanwhile, it
 * would press whatever stands there now: the next row's button, or one in the dialog that has just opened. While it still
 * stands there, the click was meant for its neighbour: two quick taps count as a double one up to 20 pixels apart.
 */
function isMeantFor(last: Press, { target, detail, clientX, clientY, timeStamp }: MouseEvent): boolean {
  const control = controlOf(target);
  if (last.control === control) return false;
  if (last.control === controlOf(document.elementFromPoint(last.x, last.y))) return false;
  if (detail > 1) return true;
  if (Math.hypot(clientX - last.x, clientY - last.y) >= 20) return false;
  const msSince = timeStamp - last.at;
  return (
    isOtherRows(control, last.control, msSince) ||
    isBesideNewDialog(target, msSince) ||
    isAfterPayment(last.control, msSince)
  );
}

/** Ignores each press that was meant for something else than what it would reach. */
export function ignoreStrayClicks(): void {
  let last: Press | undefined;
  let isStray = false;
  /** After a finger, "mousedown" comes only when it is lifted. */
  let touchedAt = 0;
  function isOnMoved(event: MouseEvent) {
    const control = controlOf(event.composedPath()[0]);
    const changedAt = wasNotice(event) ? formerPlace?.leftAt : control && movedAt.get(control);
    return touchedAt - (changedAt ?? -Infinity) < MOVE_UNSEEN_MS;
  }
  function ignore(event: MouseEvent) {
    event.preventDefault();
    // A dialog listens at the document too, and closes when its backdrop is clicked.
    event.stopImmediatePropagation();
  }
  // Where a button begins that repeats itself while it is held.
  const onTouch = (event: PointerEvent) => {
    touchedAt = event.timeStamp;
    if (isOnMoved(event)) event.stopPropagation();
  };
  // The click is judged by its press, because a label's click is followed by one of its box.
  const onPress = (event: MouseEvent) => {
    const isMoved = isOnMoved(event);
    if (isMoved) {
      last = undefined;
      // What is typed next is not meant for the field that was used before either.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    }
    isStray = isMoved || (last !== undefined && isMeantFor(last, event));
    // A list opens as it is pressed.
    if (isStray) ignore(event);
    else last = pressOf(event);
  };
  const onRelease = (event: MouseEvent) => {
    // A click that a key causes has no press.
    if (isStray && event.detail > 0) ignore(event);
  };
  // Whoever has answered a dialog with a key since then means the next row.
  document.addEventListener("keydown", () => (last = undefined), { capture: true });
  document.addEventListener("pointerdown", onTouch, { capture: true });
  document.addEventListener("mousedown", onPress, { capture: true });
  document.addEventListener("mouseup", onRelease, { capture: true });
  document.addEventListener("click", onRelease, { capture: true });
}
