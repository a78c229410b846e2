import { type RefObject, useEffect } from "react";
import { openModal } from "#ui/components/modals.tsx";

/** Controls that use typed characters themselves. */
const TAKES_TEXT = "input, textarea, [role=combobox], [role=listbox], [role=menu], [role=dialog]";

/**
 * While no field has the focus, typing goes into the scan box. Otherwise a scan after a press of a button would be lost,
 * and the Enter that ends it would press the button again.
 */
export function useScansFromAnywhere(box: RefObject<HTMLInputElement | null>): void {
  useEffect(() => {
    function moveToBox({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
      const isText = key.length === 1 && key !== " " && !ctrlKey && !altKey && !metaKey;
      if (!isText || openModal() || document.activeElement?.closest(TAKES_TEXT)) return;
      box.current?.focus();
      box.current?.select();
    }
    window.addEventListener("keydown", moveToBox);
    return () => window.removeEventListener("keydown", moveToBox);
  }, [box]);
}
