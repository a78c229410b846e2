import { useLayoutEffect, useRef } from "react";

/**
 * A box or button that is disabled while its work runs loses the keyboard, and whoever works without a mouse would begin
 * again at the top of the page. This gives it back afterwards, unless they went elsewhere meanwhile.
 */
export function useKeptFocus(isBusy: boolean): void {
  const left = useRef<Element>(null);
  useLayoutEffect(() => {
    if (isBusy) {
      left.current = document.activeElement;
      return;
    }
    if (left.current instanceof HTMLElement && document.activeElement === document.body) left.current.focus();
    left.current = null;
  }, [isBusy]);
}
