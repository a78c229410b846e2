import { type RefObject, useEffect, useEffectEvent } from "react";
import { openModal } from "#ui/components/modals.tsx";
import { SCAN_EVENT, typesText } from "#ui/components/scans.ts";

/** Controls that use typed characters themselves. */
const TAKES_TEXT = "input, textarea, [role=listbox], [role=menu], [role=dialog]";

/**
 * While no field has the focus, typing goes into the scan box. Otherwise a scan after a press of a button would be lost,
 * and the Enter that ends it would press the button again. `enterScan` gets what is scanned into a quantity, a note or
 * the customer search.
 */
export function useScansFromAnywhere(
  box: RefObject<HTMLInputElement | null>,
  enterScan?: (code: string) => void,
): void {
  const takeScan = useEffectEvent((event: Event) => {
    if (!enterScan || isElsewhere(openModal(), box.current) || !(event instanceof CustomEvent)) return;
    event.preventDefault();
    box.current?.focus();
    enterScan(String(event.detail));
  });
  useEffect(() => {
    function moveToBox(event: KeyboardEvent) {
      const focused = document.activeElement;
      if (!typesText(event) || focused === box.current) return;
      if (isElsewhere(openModal(), box.current) || isElsewhere(focused?.closest(TAKES_TEXT), box.current)) return;
      box.current?.focus();
      box.current?.select();
    }
    const onScan = (event: Event) => takeScan(event);
    window.addEventListener("keydown", moveToBox);
    window.addEventListener(SCAN_EVENT, onScan);
    return () => {
      window.removeEventListener("keydown", moveToBox);
      window.removeEventListener(SCAN_EVENT, onScan);
    };
  }, [box]);
}

/** True for another field or dialog, and false for the dialog that the box is in. */
const isElsewhere = (element: Element | null | undefined, box: HTMLInputElement | null): boolean =>
  Boolean(element && !element.contains(box));
