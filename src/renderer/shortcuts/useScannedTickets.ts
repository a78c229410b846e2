import { useEffect } from "react";
import { parseOrderNumber } from "#shared/business/orders/order-number.ts";
import { SCANNER_PAUSE_MS } from "#ui/components/scans.ts";

/**
 * Lets tickets be scanned whatever the keyboard layout. A scanner presses the keys of an American keyboard, so with a
 * Persian layout `T3-0046` arrives as `ف3-0046`. The text box then gets the number that the keys stand for.
 */
export function useScannedTickets(): void {
  useEffect(() => {
    const listening = new AbortController();
    let keys = "";
    let pressedAt = 0;
    function noteKey({ code, key, timeStamp }: KeyboardEvent) {
      if (key === "Shift") return;
      const character = /^(?:Key|Digit|Numpad)([A-Z0-9])$/.exec(code)?.[1] ?? (HYPHENS.has(code) ? "-" : " ");
      keys = timeStamp - pressedAt > SCANNER_PAUSE_MS ? character : keys + character;
      pressedAt = timeStamp;
    }
    function mendText({ target }: Event) {
      if (!(target instanceof HTMLInputElement) || !["search", "text"].includes(target.type)) return;
      const { value } = target;
      if (value.length === keys.length && !parseOrderNumber(value) && parseOrderNumber(keys)) setText(target, keys);
    }
    // In the capture phase, so that the box's own handlers get the mended text.
    const options = { capture: true, signal: listening.signal };
    document.addEventListener("keydown", noteKey, options);
    document.addEventListener("input", mendText, options);
    return () => listening.abort();
  }, []);
}

const HYPHENS: ReadonlySet<string> = new Set(["Minus", "NumpadSubtract"]);

/** React overrides the property on the element itself, and would take the text for its own. */
const setText = (box: HTMLInputElement, text: string): void =>
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(box, text);
