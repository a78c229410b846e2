import { type RefObject, useEffect } from "react";
import { openModal } from "#ui/components/focus/open-modal.ts";
import { Kbd } from "#ui/components/Kbd.tsx";

/** `code` is the physical key, so that the shortcut works with a Persian layout too. */
export const SEARCH_SHORTCUT = { code: "KeyF", label: "Ctrl+F", ariaKeyShortcuts: "Control+F" } as const;

interface SearchBox {
  readonly input: RefObject<HTMLInputElement | null>;
  /** While the box has the focus, the key is left to the page. */
  readonly passThroughWhenFocused: boolean;
}

/** Newest last. The shortcut goes to the newest. */
const boxes: SearchBox[] = [];

/** While the component is mounted, the search shortcut focuses this input and selects its text. */
export function useSearchShortcut(
  input: RefObject<HTMLInputElement | null>,
  { enabled = true, passThroughWhenFocused = true } = {},
): void {
  useEffect(() => {
    if (!enabled) return undefined;
    const box = { input, passThroughWhenFocused };
    if (boxes.push(box) === 1) window.addEventListener("keydown", answer);
    return () => {
      boxes.splice(boxes.lastIndexOf(box), 1);
      if (boxes.length === 0) window.removeEventListener("keydown", answer);
    };
  }, [input, enabled, passThroughWhenFocused]);
}

function answer(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.repeat || event.code !== SEARCH_SHORTCUT.code) return;
  if (!event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return;

  const box = boxes.findLast(({ input }) => isUsable(input.current));
  const input = box?.input.current;
  if (!box || !input) return;

  const focused = document.activeElement;
  const modal = focused?.closest("[role=dialog], [role=alertdialog]") ?? openModal();
  if (modal && !modal.contains(input)) return;
  if (box.passThroughWhenFocused && focused === input) return;
  event.preventDefault();
  input.focus();
  input.select();
}

const isUsable = (input: HTMLInputElement | null): boolean =>
  input !== null && input.isConnected && !input.disabled && input.checkVisibility({ visibilityProperty: true });

/** The padding that an empty search input keeps for the shortcut hint, on devices with a mouse. */
export const SEARCH_HINT_PADDING = "pointer-fine:pe-16";

export function SearchShortcutHint({ visible }: { readonly visible: boolean }) {
  if (!visible) return null;
  return (
    <span
      aria-hidden="true"
      className="pointer-events-none absolute inset-y-0 end-2 hidden items-center pointer-fine:flex"
    >
      <Kbd>{SEARCH_SHORTCUT.label}</Kbd>
    </span>
  );
}
