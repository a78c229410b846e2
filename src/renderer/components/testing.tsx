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
export function typeInto(box: HTMLInputElement | HTMLTextAreaElement, text: string, inputType = "insertText") {
  act(() => {
    Object.getOwnPropertyDescriptor(Object.getPrototypeOf(box), "value")?.set?.call(box, text);
    box.dispatchEvent(new InputEvent("input", { inputType, bubbles: true }));
  });
}

export const untilShown = (text: string, options?: { readonly timeout: number }) =>
  vi.waitFor(() => expect(document.body.textContent).toContain(text), options);
