import { useEffect, useEffectEvent } from "react";
import { flushSync } from "react-dom";
import { openModal } from "#ui/components/modals.tsx";
import { SCAN_EVENT } from "#ui/components/NumberStepper.tsx";
import type { useGoodsPanel } from "#ui/screens/new-order/useGoodsPanel.ts";

/** Controls that use typed characters themselves. */
const TAKES_TEXT = "input, textarea, [role=combobox], [role=listbox], [role=menu], [role=dialog]";

/**
 * While no field has the focus, typing goes into the scan box. Otherwise a scan after a press of a button would be lost,
 * and the Enter that ends it would press the button again. A scan into a line's quantity is entered in the scan box too.
 */
export function useScansFromAnywhere({ box, type, submit }: ReturnType<typeof useGoodsPanel>): void {
  const enterScan = useEffectEvent((code: string) => {
    flushSync(() => type(code));
    submit(code);
  });
  useEffect(() => {
    function moveToBox({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) {
      const isText = key.length === 1 && key !== " " && !ctrlKey && !altKey && !metaKey;
      if (!isText || openModal() || document.activeElement?.closest(TAKES_TEXT)) return;
      box.current?.focus();
      box.current?.select();
    }
    const takeScan = (event: Event) => {
      if (event instanceof CustomEvent && !openModal()) enterScan(String(event.detail));
    };
    window.addEventListener("keydown", moveToBox);
    window.addEventListener(SCAN_EVENT, takeScan);
    return () => {
      window.removeEventListener("keydown", moveToBox);
      window.removeEventListener(SCAN_EVENT, takeScan);
    };
  }, [box]);
}
