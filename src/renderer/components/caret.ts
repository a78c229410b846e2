import { useLayoutEffect, useReducer, useRef } from "react";

/**
 * For a box whose text is rewritten while a person types in it (grouped, folded, or put back because the key was
 * refused): the browser then throws the caret to the end. Called from the box's change handler with the place where the
 * caret belongs, this puts it there once the new text stands, before anything is painted.
 */
export function useCaret(): (box: HTMLInputElement, position: number) => void {
  const wanted = useRef<{ readonly box: HTMLInputElement; readonly position: number } | null>(null);
  // A value that stays the same redraws nothing by itself, and the text would be put back after the caret.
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

/** Where the caret stood before a change that is taken back. */
export const caretBefore = (box: HTMLInputElement, textBefore: string): number =>
  Math.max(0, (box.selectionStart ?? box.value.length) - (box.value.length - textBefore.length));
