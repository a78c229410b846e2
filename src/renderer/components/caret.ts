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
 * The handlers of an input whose text is selected as it gets the focus, so that typing replaces it. The first click keeps
 * it selected, whoever gave the focus, and the second sets the caret. When the form changes the text afterwards, as a late
 * read does, the new text is selected too, until somebody types or leaves.
 */
export function useSelectedText() {
  const selected = useRef<{ readonly box: HTMLInputElement; readonly text: string; readonly isClicked: boolean }>(null);
  /** Where the first press began. */
  const pressedAt = useRef<number>(undefined);
  const select = (box: HTMLInputElement, isClicked: boolean) => {
    selected.current = { box, text: box.value, isClicked };
    box.select();
  };
  const release = () => {
    selected.current = null;
    pressedAt.current = undefined;
  };
  useLayoutEffect(() => {
    const { current } = selected;
    if (current && current.box.value !== current.text) select(current.box, current.isClicked);
  });
  const handlers = {
    onPointerDown: ({ currentTarget, clientX }: PointerEvent) => {
      const isFirst = currentTarget !== document.activeElement || selected.current?.isClicked === false;
      pressedAt.current = isFirst ? clientX : undefined;
    },
    onFocus: ({ currentTarget }: FocusEvent<HTMLInputElement>) => {
      if (pressedAt.current === undefined) select(currentTarget, false);
    },
    onMouseUp: (event: MouseEvent<HTMLInputElement>) => {
      // Unless the pointer was drawn over a part to mark it.
      if (Math.abs(event.clientX - (pressedAt.current ?? Infinity)) < 4) {
        event.preventDefault();
        select(event.currentTarget, true);
      }
      pressedAt.current = undefined;
    },
  };
  return { release, handlers };
}
