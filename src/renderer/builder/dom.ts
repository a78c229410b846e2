export type Child = Node | string | number | false | null | undefined;

type Skippable<Value> = Value | false | null | undefined;

type Handlers = {
  readonly [Type in keyof HTMLElementEventMap as `on${Type}`]?: Skippable<
    (event: HTMLElementEventMap[Type]) => unknown
  >;
};

export interface Props extends Handlers {
  readonly class?: Skippable<string>;
  readonly dataset?: Readonly<Record<string, string>>;
  /** A property of the element if it has one of this name, else an attribute. */
  readonly [name: string]: unknown;
}

/** Creates an element. Properties that are absent or false, and children that are empty or 0, are skipped. */
export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  props: Props | null = null,
  ...children: readonly Child[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(props ?? {})) {
    if (value !== undefined && value !== null && value !== false) applyProp(element, name, value);
  }
  for (const child of children) if (child) element.append(typeof child === "number" ? String(child) : child);
  return element;
}

function applyProp(element: HTMLElement, name: string, value: unknown): void {
  if (name === "dataset") Object.assign(element.dataset, value);
  // A listener, because some events (focusin, compositionend) have no handler property.
  else if (name.startsWith("on") && typeof value === "function") {
    element.addEventListener(name.slice(2), value as EventListener);
  }
  // An input's `list` property can only be read.
  else if (name in element && name !== "list") Object.assign(element, { [name]: value });
  else element.setAttribute(name, value === true ? "" : String(value));
}

export const setPressed = (button: Element | null | undefined, pressed: boolean): void =>
  button?.setAttribute("aria-pressed", String(pressed));

/** Gives a button without visible text its tooltip and accessible name. */
export function setTip(element: HTMLElement, text: string): void {
  element.title = text;
  element.setAttribute("aria-label", text);
}

/** Leaves an unchanged text alone, so that a status region is not read out again. */
export function setText(element: Element, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

/** True for a target in which keys write text or choose from a list. */
export function isTyping(target: EventTarget | null): boolean {
  if (target instanceof HTMLInputElement) return target.type !== "range" && target.type !== "checkbox";
  if (target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement) return true;
  return target instanceof HTMLElement && target.isContentEditable;
}

/**
 * Returns the physical letter for letter keys, so that shortcuts work with a Persian layout, and otherwise the key in
 * lower case.
 */
export const keyOf = ({ code, key }: KeyboardEvent): string =>
  (/^Key[A-Z]$/.test(code) ? code.slice(3) : key).toLowerCase();
