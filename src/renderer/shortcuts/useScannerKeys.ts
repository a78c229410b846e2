import { useEffect } from "react";
import { parseOrderNumber } from "#shared/business/orders/order-number.ts";
import { isValidEan13 } from "#shared/utils/codes.ts";
import { passOnScan, SCANNER_PAUSE_MS } from "#ui/components/scans.ts";

/**
 * Makes a scanner's keys safe wherever they are typed.
 *
 * - Tickets can be scanned whatever the keyboard layout. A scanner presses the keys of an American keyboard, so with a
 *   Persian layout `T3-0046` arrives as `ف3-0046`. The text box then gets the number that the keys stand for.
 * - The Enter that ends a scan does nothing on a button or in a box for a number, which gets its number back. Otherwise an
 *   item scanned while a dialog is open would press the dialog's button, or confirm the payment.
 * - Inside an element with `data-no-codes`, such as the form for a new customer, text boxes get their text back too.
 *   Otherwise the scan would be saved as a name. The barcode goes to the screen's scan box.
 */
export function useScannerKeys(): void {
  useEffect(() => {
    const listening = new AbortController();
    let keys = "";
    let pressedAt = 0;
    let box: EventTarget | null = null;
    let textBefore = "";
    function noteKey(event: KeyboardEvent) {
      const { code, key, timeStamp } = event;
      const target = targetOf(event);
      if (key === "Shift") return;
      const typed = timeStamp - pressedAt > SCANNER_PAUSE_MS ? "" : keys;
      pressedAt = timeStamp;
      // A dialog that opens may take the focus in the middle of a scan.
      if (typed === "" || target !== box) textBefore = target instanceof HTMLInputElement ? target.value : "";
      box = target;
      // Ctrl+A types no letter. The phone number typed over the marked text would read as a ticket.
      if (event.ctrlKey || event.metaKey) {
        keys = "";
        return;
      }
      if (key !== "Enter") {
        keys = typed + (/^(?:Key|Digit|Numpad)([A-Z0-9])$/.exec(code)?.[1] ?? (HYPHENS.has(code) ? "-" : " "));
        return;
      }
      keys = "";
      if (takesCodes(target) || !(isBarcode(typed) || parseOrderNumber(typed))) return;
      event.preventDefault();
      if (!(target instanceof HTMLInputElement)) return;
      setText(target, textBefore);
      target.dispatchEvent(new InputEvent("input", { bubbles: true }));
      if (!isTextWithoutCodes(target)) target.select();
      else if (isBarcode(typed)) passOnScan(target, typed);
    }
    function mendText(event: Event) {
      const target = targetOf(event);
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

/** In the pattern builder's shadow root too, where `event.target` is only the root's host. */
const targetOf = (event: Event): EventTarget | null => event.composedPath()[0] ?? null;

const HYPHENS: ReadonlySet<string> = new Set(["Minus", "NumpadSubtract"]);

/** American goods have a UPC: an EAN-13 without its leading zero. */
const isBarcode = (keys: string): boolean => isValidEan13(keys.length === 12 ? `0${keys}` : keys);

const TEXT_BOX = "input:not([inputmode=numeric], [inputmode=decimal], [type=number])";

const takesCodes = (target: EventTarget | null): boolean =>
  target instanceof Element && target.matches(`textarea, ${TEXT_BOX}`) && !isTextWithoutCodes(target);

const isTextWithoutCodes = (target: Element): boolean =>
  target.matches(TEXT_BOX) && target.closest("[data-no-codes]") !== null;

/** React overrides the property on the element itself, and would take the text for its own. */
const setText = (box: HTMLInputElement, text: string): void =>
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(box, text);
