import { useEffect } from "react";
import { flushSync } from "react-dom";
import { toast } from "sonner";
import { createScanReader } from "#shared/business/orders/scan-reader.ts";
import { MINUTE_MS } from "#shared/constants/durations.ts";
import { openModal } from "#ui/components/focus/open-modal.ts";
import { dropTypedAhead } from "#ui/components/focus/type-ahead.ts";
import { typesText } from "#ui/components/scans.ts";
import { sayUnused, useUnusedScans } from "#ui/shortcuts/unused-scans.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Brings what is scanned to the scan box, wherever the cursor stands: README.md has the table. */
export function useScannerKeys(): void {
  const t = useStrings();
  useUnusedScans((code) => void toast.warning(fill(t.scanUnused, { code }), { duration: MINUTE_MS }));
  useEffect(() => {
    const listening = new AbortController();
    const read = createScanReader();
    /** Of the field that the keys go into. */
    let textBefore = "";

    function noteText(event: Event) {
      const target = targetOf(event);
      textBefore = isField(target) ? target.value : "";
    }
    function noteKey(event: KeyboardEvent) {
      const { isFirst, scanned } = read(event);
      if (isFirst) noteText(event);
      if (scanned !== undefined) endScan(event, scanned, textBefore);
    }
    const options = { signal: listening.signal };
    // In the capture phase, before the field or a button acts on the Enter.
    document.addEventListener("keydown", noteKey, { ...options, capture: true });
    // A dialog that opens may take the focus in the middle of a scan, and the digits that came before.
    document.addEventListener("focusin", noteText, { ...options, capture: true });
    window.addEventListener("keydown", typeIntoScanBox, options);
    return () => listening.abort();
  }, []);
}

function endScan(event: KeyboardEvent, code: string, textBefore: string): void {
  const target = targetOf(event);
  const shownBox = scanBox();
  const opener = shownBox ? null : scanBoxOpener();
  const hasBox = shownBox !== null || opener !== null;
  // Something is being opened. Only a dialog that is there already can take the scan.
  if (dropTypedAhead() && !(hasBox && openModal())) {
    sayUnused(code);
    return;
  }
  if (shownBox && target === shownBox) {
    // The scan may stand behind an earlier search.
    setText(shownBox, code);
    return;
  }
  const isTyped = isField(target);
  if (!hasBox && isTyped && target.matches(USES_CODES)) return;
  event.stopPropagation();
  if (isTyped && (hasBox || target instanceof HTMLInputElement)) {
    setText(target, textBefore);
    target.select();
  }
  // An open list would stay open.
  if (hasBox && target instanceof Element && target.closest(OPEN_LISTS)) {
    target.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  }
  if (opener) flushSync(() => opener.click());
  const box = scanBox();
  box?.focus();
  if (!box || document.activeElement !== box) {
    event.preventDefault();
    sayUnused(code);
    return;
  }
  setText(box, code);
  // The browser itself gives the Enter to the form of the box that has the focus now.
  const { key } = event;
  if (!box.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true })))
    event.preventDefault();
}

/**
 * While no field has the focus, typing goes into the scan box. A scan is then seen there while it is typed, whatever code
 * it is.
 */
function typeIntoScanBox(event: KeyboardEvent): void {
  const focused = document.activeElement;
  const box = typesText(event) ? scanBox() : null;
  const user = focused?.closest(TAKES_TEXT);
  if (!box || focused === box || (user && !user.contains(box))) return;
  box.focus();
  box.select();
}

const scanBox = () => reach().querySelector<HTMLInputElement>("[data-scan-box]:not(:disabled)");
const scanBoxOpener = () => reach().querySelector<HTMLElement>("[data-shows-scan-box]:not(:disabled)");

/** The open dialog, if there is one, and otherwise the page. */
const reach = () => openModal() ?? document;

/** Controls that use typed characters themselves. */
const TAKES_TEXT = "input, textarea, [role=listbox], [role=menu], [role=dialog]";

/** Searches of their own, and the password that a manager scans from a badge. */
const USES_CODES = "[type=search], [type=password]";

const OPEN_LISTS = "[data-slot=select-content], [data-slot=dropdown-menu-content]";

/** In the pattern builder's shadow root too, where `event.target` is only the root's host. */
const targetOf = (event: Event): EventTarget | undefined => event.composedPath()[0];

const isField = (target: EventTarget | undefined): target is HTMLInputElement | HTMLTextAreaElement =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** React overrides the property on the element itself, and would take the text for its own. */
function setText(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  if (field.value === text) return;
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), "value")?.set?.call(field, text);
  field.dispatchEvent(new InputEvent("input", { bubbles: true }));
}
