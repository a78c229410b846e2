import { act, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { InLanguage } from "#ui/gallery/InLanguage.tsx";

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** Draws widgets into a document without layout. What needs carets, focus or sizes is tested in a browser. */
export function draw(first: ReactNode) {
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  const redraw = (node: ReactNode) => act(() => root.render(<InLanguage language="en">{node}</InLanguage>));
  redraw(first);
  return { container, redraw };
}

/** Changes the text of a box as a person does: React hears it. */
export function typeInto(box: HTMLInputElement, text: string) {
  act(() => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(box, text);
    box.dispatchEvent(new InputEvent("input", { bubbles: true }));
  });
}
