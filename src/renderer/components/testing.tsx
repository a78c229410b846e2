import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { expect, vi } from "vitest";
import { InLanguage } from "#ui/gallery/InLanguage.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** Renders into a document without layout. Test carets, focus and sizes in a browser instead. */
export function renderComponent(first: ReactNode) {
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  const rerender = (node: ReactNode) => act(() => root.render(<InLanguage language="en">{node}</InLanguage>));
  rerender(first);
  return { container, rerender };
}

/** Sets an input's text so that React's change handler fires. */
export function typeInto(box: HTMLInputElement | HTMLTextAreaElement, text: string, data: string | null = null) {
  act(() => {
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(box), "value")?.set?.call(box, text);
    box.dispatchEvent(new InputEvent("input", { inputType: "insertText", data, bubbles: true }));
  });
}

let scannedAt = 1_000_000;

interface KeyTiming {
  readonly typed?: string;
  readonly pause?: number;
  readonly after?: KeyboardEvent;
  /** The key before which the till is busy for a moment. */
  readonly stutterAt?: number | undefined;
}

/**
 * Presses keys as a scanner does, wherever the focus goes meanwhile, and then Enter. `typed` is what they type with
 * another keyboard layout. A person pauses for longer than 100 ms between two keys.
 */
export function pressKeys(keys: string, { typed = keys, pause = 5, after, stutterAt }: KeyTiming = {}): void {
  function press(key: string, code: string): Element | null {
    return dispatch(new KeyboardEvent("keydown", { key, code, bubbles: true, cancelable: true, composed: true }));
  }
  function dispatch(event: KeyboardEvent): Element | null {
    // On a busy machine a test is slower than a scanner.
    Object.defineProperty(event, "timeStamp", { value: (scannedAt += pause) });
    act(() => void focused()?.dispatchEvent(event));
    return event.defaultPrevented ? null : focused();
  }
  scannedAt += 1000;
  if (after) dispatch(after);
  for (const [at, key] of keys.split("").entries()) {
    if (at === stutterAt) scannedAt += 200;
    const character = typed.charAt(at);
    const box = press(character, key === "-" ? "Minus" : `${/\d/.test(key) ? "Digit" : "Key"}${key}`);
    if (!(box instanceof HTMLInputElement || box instanceof HTMLTextAreaElement)) continue;
    const isSelected = box.value !== "" && box.selectionStart === 0 && box.selectionEnd === box.value.length;
    typeInto(box, (isSelected ? "" : box.value) + character, character);
  }
  const target = press("Enter", "Enter");
  if (target instanceof HTMLInputElement) act(() => target.form?.requestSubmit());
  if (target instanceof HTMLButtonElement) act(() => target.click());
}

/** In a shadow root too. */
const focused = () => document.activeElement?.shadowRoot?.activeElement ?? document.activeElement;

export const untilShown = (text: string, options?: { readonly timeout: number }) =>
  vi.waitFor(() => expect(document.body.textContent).toContain(text), options);
