/* Measures the page for layout faults that are easy to miss in a picture. It runs in the till's window. */

const CONTROLS = "a[href], button, input:not([type=hidden]), textarea, select, [role=checkbox], [role=radio]";
const POPUPS = "[role=dialog], [role=alertdialog], [role=menu]";
const EASTERN_DIGITS = /[\u0660-\u0669\u06f0-\u06f9]/;
const PLACEHOLDER = /\{\w+\}|\bundefined\b|\bNaN\b|\[object /;
/** The tolerance in pixels, for rounding and hairline borders. */
const SLACK = 2;
/** Two rows of a table under its head. */
const LOWEST_SCROLL_AREA = 96;

interface TextRun {
  readonly element: Element;
  readonly text: string;
  readonly boxes: readonly DOMRect[];
}

/** One line for each fault in the topmost dialog, or in the page when none is open. */
export function findLayoutFaults(): string[] {
  const root = [...document.querySelectorAll(POPUPS)].findLast(isShown) ?? document.body;
  const all = elementsIn(root);
  const elements = all.filter(isShown);
  const runs = elements.flatMap(textRunsOf);
  const faults = [
    ...windowFaults(root),
    ...elements.filter(scrollsSideways).map((element) => `scrolls sideways: ${describe(element)}`),
    ...all.filter(isTooLowToScroll).map((element) => `too low to scroll: ${describe(element)}`),
    ...elements.filter(hidesItsValue).map((element) => `too narrow for its text: ${describe(element)}`),
    ...elements.filter(isShortened).map((element) => `ends in an ellipsis: ${describe(element)}`),
    ...runs.flatMap(textFaults),
    ...overlaps(elements.filter((element) => element.matches(CONTROLS))),
  ];
  return [...new Set(faults)];
}

/** Includes the elements inside shadow roots, where the builder is. */
function elementsIn(root: ParentNode): Element[] {
  return [...root.querySelectorAll("*")].flatMap((element) =>
    element.shadowRoot ? [element, ...elementsIn(element.shadowRoot)] : [element],
  );
}

function ancestorsOf(element: Element): Element[] {
  const { parentElement } = element;
  const isPinned = getComputedStyle(element).position === "fixed";
  return parentElement && !isPinned ? [element, ...ancestorsOf(parentElement)] : [element];
}

function isShown(element: Element): boolean {
  const { width, height } = element.getBoundingClientRect();
  const isVisible = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  return isVisible && width > SLACK && height > SLACK && !element.closest(".sr-only");
}

function describe(element: Element): string {
  const value = element instanceof HTMLInputElement ? element.value || element.placeholder : element.textContent;
  const words = (element.getAttribute("aria-label") ?? value).trim().slice(0, 40);
  return `<${element.getAttribute("data-slot") ?? element.localName}> ${words}`;
}

function windowFaults(root: Element): string[] {
  const { scrollWidth, scrollHeight } = document.documentElement;
  const { left, top, right, bottom } = root.getBoundingClientRect();
  const faults = [];
  if (scrollWidth > innerWidth || scrollHeight > innerHeight) faults.push("the whole window scrolls");
  if (Math.min(left, top, innerWidth - right, innerHeight - bottom) < -SLACK)
    faults.push(`outside the window: ${describe(root)}`);
  return faults;
}

const scrolls = (overflow: string): boolean => overflow === "auto" || overflow === "scroll";

/** Filters do on purpose, and have arrows for it. */
const scrollsSideways = (element: Element): boolean =>
  !element.matches("[data-slot=chip-line]") &&
  scrolls(getComputedStyle(element).overflowX) &&
  element.scrollWidth > element.clientWidth + SLACK;

/** Squeezed by what stands beside it, an area can be so low that it is not even shown. A folded panel is `inert`. */
function isTooLowToScroll(element: Element): boolean {
  const { clientHeight, clientWidth, scrollHeight } = element;
  const isSqueezed = clientHeight < LOWEST_SCROLL_AREA && scrollHeight > clientHeight + SLACK;
  return (
    isSqueezed &&
    clientWidth > SLACK &&
    !element.closest("[inert]") &&
    element.localName !== "textarea" &&
    scrolls(getComputedStyle(element).overflowY)
  );
}

/** Shortened text is intended for a long name or description, but is a fault in a label. */
const isShortened = (element: Element): boolean =>
  !element.matches("bdi") &&
  getComputedStyle(element).textOverflow === "ellipsis" &&
  element.scrollWidth > element.clientWidth + SLACK;

function hidesItsValue(element: Element): boolean {
  if (!(element instanceof HTMLInputElement)) return false;
  const style = getComputedStyle(element);
  const pen = new OffscreenCanvas(1, 1).getContext("2d");
  if (!pen || style.textOverflow === "ellipsis" || ["checkbox", "radio", "range"].includes(element.type)) return false;
  pen.font = `${style.fontSize} ${style.fontFamily}`;
  const room = element.clientWidth - parseFloat(style.paddingLeft) - parseFloat(style.paddingRight);
  return pen.measureText(element.value || element.placeholder).width > room + SLACK;
}

function textRunsOf(element: Element): TextRun[] {
  return [...element.childNodes].flatMap((node) => {
    if (!(node instanceof Text) || node.data.trim() === "") return [];
    const range = document.createRange();
    range.selectNode(node);
    return { element, text: node.data, boxes: [...range.getClientRects()] };
  });
}

function textFaults(run: TextRun): string[] {
  const found = {
    "digits that are not Latin": EASTERN_DIGITS.test(run.text),
    "a placeholder shows": PLACEHOLDER.test(run.text),
    "cut off": isCutOff(run),
    "spills out of its control": spillsOut(run),
  };
  return Object.entries(found).flatMap(([fault, isFound]) => (isFound ? `${fault}: ${describe(run.element)}` : []));
}

/** Text that can be scrolled to, or that ends in an ellipsis, is not cut off. */
function isCutOff({ element, boxes }: TextRun): boolean {
  for (const ancestor of ancestorsOf(element)) {
    const { overflowX, overflowY, textOverflow, webkitLineClamp } = getComputedStyle(ancestor);
    if (scrolls(overflowY) || textOverflow === "ellipsis" || webkitLineClamp !== "none") return false;
    if (overflowX !== "visible" && boxes.some((box) => sticksOut(box, ancestor))) return true;
  }
  return boxes.some((box) => sticksOut(box, document.documentElement));
}

function spillsOut({ element, boxes }: TextRun): boolean {
  const control = element.closest("button, td, th, [data-slot=badge]");
  const mayBeShortened = ancestorsOf(element).some((one) => getComputedStyle(one).textOverflow === "ellipsis");
  return control !== null && !mayBeShortened && boxes.some((box) => sticksOut(box, control));
}

/** A line's box is taller than its letters, so vertically only its middle is checked. */
function sticksOut(box: DOMRect, frame: Element): boolean {
  const { left, right, top, bottom } = frame.getBoundingClientRect();
  const middle = box.top + box.height / 2;
  return box.left < left - SLACK || box.right > right + SLACK || middle < top || middle > bottom;
}

/**
 * Compares only controls in the same layer: positioned ones, and those in other scrolling areas, may overlap on
 * purpose.
 */
function overlaps(controls: readonly Element[]): string[] {
  const placed = controls.map((control) => ({
    control,
    box: control.getBoundingClientRect(),
    layer: layerOf(control),
  }));
  return placed.flatMap((one, index) =>
    placed
      .slice(index + 1)
      .filter((other) => one.layer === other.layer && !one.control.contains(other.control) && meet(one.box, other.box))
      .map((other) => `overlap: ${describe(one.control)} and ${describe(other.control)}`),
  );
}

const layerOf = (control: Element): Element | undefined =>
  ancestorsOf(control).find((element) => {
    const { position, overflowY } = getComputedStyle(element);
    return scrolls(overflowY) || ["absolute", "fixed", "sticky"].includes(position);
  });

const meet = (one: DOMRect, other: DOMRect): boolean =>
  Math.min(one.right, other.right) - Math.max(one.left, other.left) > SLACK &&
  Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top) > SLACK;
