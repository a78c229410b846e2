import type { Size } from "#pattern/template/built-geometry.ts";
import { h } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";

const GAP = 4;
const EDGE = 8;

export interface Menu {
  readonly button: HTMLElement;
  readonly menu: HTMLElement;
  close(): void;
}

/** Makes `button` open a floating list of `items`. A click on an item closes it. */
export function createMenu(inst: Inst, button: HTMLElement, items: readonly HTMLButtonElement[], className = ""): Menu {
  const menu = h(
    "div",
    { class: `menu ${className}`.trim(), role: "menu", tabIndex: -1, hidden: true, popover: "manual" },
    ...items,
  );
  let whileOpen: AbortController | undefined;
  const enabledItems = () => items.filter(({ disabled, hidden }) => !disabled && !hidden);

  function open(): void {
    whileOpen = inst.child();
    menu.hidden = false;
    // In the top layer, a host's dialog can neither clip the menu nor shift its place.
    menu.showPopover?.();
    button.setAttribute("aria-expanded", "true");
    const rtl = getComputedStyle(button).direction === "rtl";
    const { left, top } = placeMenu(button.getBoundingClientRect(), menu.getBoundingClientRect(), inst.viewport(), rtl);
    Object.assign(menu.style, { left: `${left}px`, top: `${top}px` });

    const options = { capture: true, signal: whileOpen.signal };
    window.addEventListener("resize", close, options);
    document.addEventListener("pointerdown", closeUnlessIn(menu, button), options);
    document.addEventListener("keydown", closeOnEscape, options);
    // Scrolling is not reported across the edge of a shadow root.
    for (const root of [document, inst.wrapper]) root.addEventListener("scroll", closeUnlessIn(menu), options);
    (enabledItems()[0] ?? menu).focus({ preventScroll: true });
  }

  function close(): void {
    if (!whileOpen) return;
    whileOpen.abort();
    whileOpen = undefined;
    const focusIsLost = !document.activeElement || document.activeElement === document.body;
    if (focusIsLost || menu.contains(inst.active())) button.focus();
    menu.hidePopover?.();
    menu.hidden = true;
    button.setAttribute("aria-expanded", "false");
  }

  function closeUnlessIn(...inside: readonly EventTarget[]) {
    return (event: Event) => {
      if (!event.composedPath().some((target) => inside.includes(target))) close();
    };
  }

  function closeOnEscape(event: KeyboardEvent): void {
    if (event.key !== "Escape") return;
    event.preventDefault();
    // The same key would also clear the selection, or close a dialog around the builder.
    event.stopPropagation();
    close();
  }

  function moveFocus(event: KeyboardEvent): void {
    if (event.key === "Tab") close();
    const enabled = enabledItems();
    const current = enabled.findIndex((item) => item === inst.active());
    const next = { ArrowDown: current + 1, ArrowUp: Math.max(current, 0) - 1, Home: 0, End: -1 }[event.key];
    if (next === undefined || enabled.length === 0) return;
    event.preventDefault();
    enabled.at(next % enabled.length)?.focus();
  }

  for (const item of items) {
    Object.assign(item, { role: "menuitem", tabIndex: -1 });
    // Before the item's own handler, so that a dialog which that opens keeps the focus.
    inst.on(item, "click", close, true);
  }
  button.setAttribute("aria-haspopup", "menu");
  button.setAttribute("aria-expanded", "false");
  inst.wrapper.append(menu);
  inst.on(menu, "keydown", moveFocus);
  inst.on(button, "click", () => (whileOpen ? close() : open()));
  inst.on(button, "keydown", (event) => {
    if (whileOpen || (event.key !== "ArrowDown" && event.key !== "ArrowUp")) return;
    event.preventDefault();
    open();
  });
  return { button, menu, close };
}

/** Below the button and along its leading edge, or on the other side where there is no room. */
export function placeMenu(
  button: Pick<DOMRect, "left" | "right" | "top" | "bottom">,
  menu: Size,
  viewport: Size,
  rtl: boolean,
): { left: number; top: number } {
  const maxLeft = viewport.width - EDGE - menu.width;
  const maxTop = viewport.height - EDGE - menu.height;
  const alongRight = button.right - menu.width;
  const [leading, trailing] = rtl ? [alongRight, button.left] : [button.left, alongRight];
  const left = leading < EDGE || leading > maxLeft ? trailing : leading;
  const [below, above] = [button.bottom + GAP, button.top - GAP - menu.height];
  const top = below > maxTop && above >= EDGE ? above : below;
  return { left: Math.max(EDGE, Math.min(maxLeft, left)), top: Math.max(EDGE, Math.min(maxTop, top)) };
}
