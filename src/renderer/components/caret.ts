import { type FocusEvent, type MouseEvent, type PointerEvent, useLayoutEffect, useReducer, useRef } from "react";

/**
 * When an input's text is rewritten during typing, the browser moves the caret to the end. Call the returned function
 * from the change handler with the wanted position; it sets the caret after the render, before paint.
 */
export function useCaret(): (box: HTMLInputElement, position: number) => void {
  const wanted = useRef<{ readonly box: HTMLInputElement; readonly position: number } | null>(null);
  // Forces a render: with an unchanged value React would restore the text only after the caret was set.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => {
    if (!wanted.current) return;
    const { box, position } = wanted.current;
    wanted.current = null;
    box.setSelectionRange(position, position);
  });
  return (box, position) => {
    wanted.current = { box, position };
    redraw();
  };
}

/**
 * The handlers of an input whose text is selected as it gets the focus, so that typing replaces it. A second click sets
 * the caret. When the form changes the text afterwards, as a late read does, the new text is selected too, until somebody
 * types or leaves.
 */
export function useSelectedText() {
  const selected = useRef<{ readonly box: HTMLInputElement; readonly text: string } | null>(null);
  /** Where the press began that gives the input the focus. */
  const pressedAt = useRef<number>(undefined);
  const select = (box: HTMLInputElement) => {
    selected.current = { box, text: box.value };
    box.select();
  };
  const release = () => {
    selected.current = null;
    pressedAt.current = undefined;
  };
  useLayoutEffect(() => {
    if (selected.current && selected.current.box.value !== selected.current.text) select(selected.current.box);
  });
  const handlers = {
    onPointerDown: ({ currentTarget, clientX }: PointerEvent) => {
      pressedAt.current = currentTarget === document.activeElement ? undefined : clientX;
    },
    onFocus: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
      if (pressedAt.current === undefined) select(currentTarget);
    },
    onMouseUp: (event: MouseEvent<HTMLInputElement>) => {
      // Unless the pointer was drawn over a part to mark it.
      if (Math.abs(event.clientX - (pressedAt.current ?? Infinity)) < 4) {
        event.preventDefault();
        select(event.currentTarget);
      }
      pressedAt.current = undefined;
    },
  };
  return { release, handlers };
}
