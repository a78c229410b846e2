import { isValidEan13 } from "#shared/utils/codes.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/** Longer than a scanner takes between two keys, and shorter than a person does. */
export const SCANNER_PAUSE_MS = 60;

/** Whether the key types a character, as every key of a scan does. A space presses a button. */
export const typesText = ({
  key,
  ctrlKey,
  altKey,
  metaKey,
}: Pick<KeyboardEvent, "key" | "ctrlKey" | "altKey" | "metaKey">): boolean =>
  key.length === 1 && key !== " " && !ctrlKey && !altKey && !metaKey;

/** A box that is not for products dispatches it when one is scanned there. Its `detail` is the barcode. */
export const SCAN_EVENT = "barcode-scan";

/** Returns whether the screen has a scan box that took the barcode. */
export const passOnScan = (box: HTMLInputElement, barcode: string): boolean =>
  !box.dispatchEvent(new CustomEvent(SCAN_EVENT, { bubbles: true, cancelable: true, detail: barcode }));

/** Splits a box's text when it ends with a product's barcode: a scan is typed behind whatever stands there already. */
export function splitScan(text: string): { readonly typed: string; readonly barcode: string } | undefined {
  const whole = text.trimEnd();
  const barcode = foldDigitsToAscii(whole.slice(-EAN_13_LENGTH));
  const typed = whole.slice(0, -EAN_13_LENGTH);
  // One longer number: a phone's with its country code, such as 0098 912 …, or a carton's.
  if (/^0+$/.test(foldDigitsToAscii(typed))) return undefined;
  return isValidEan13(barcode) ? { typed, barcode } : undefined;
}

const EAN_13_LENGTH = 13;
