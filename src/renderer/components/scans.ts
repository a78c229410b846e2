/** Longer than a scanner takes between two keys, and shorter than a person does. */
export const SCANNER_PAUSE_MS = 60;

/** A box that is not for products dispatches it when one is scanned there. Its `detail` is the barcode. */
export const SCAN_EVENT = "barcode-scan";

export const passOnScan = (box: HTMLInputElement, barcode: string): boolean =>
  box.dispatchEvent(new CustomEvent(SCAN_EVENT, { bubbles: true, detail: barcode }));
