import { formatOrderNumber, parseOrderNumber } from "#shared/business/orders/order-number.ts";
import { ean13Of, isValidEan13 } from "#shared/utils/codes.ts";

/** Scanners can be set to pause for almost this long between two keys. Nobody types a whole code that fast. */
const SCANNER_PAUSE_MS = 100;

/** After a shorter pause the keys may be the rest of an order number: a busy till must not take `3-0046` for `T3-0046`. */
const NEW_TEXT_PAUSE_MS = 500;

interface KeyPress {
  readonly key: string;
  readonly code: string;
  readonly timeStamp: number;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
}

interface KeyRead {
  /** The key begins a text. */
  readonly isFirst: boolean;
  /** What was scanned, once its Enter is pressed. */
  readonly scanned?: string;
}

/** Returns a function that takes every key pressed, and tells a scanner, which is a fast keyboard, from a person. */
export function createScanReader(): (press: KeyPress) => KeyRead {
  /** Those since the last pause. */
  let keys = "";
  let pressedAt = 0;
  let isRest = false;

  return ({ key, code, timeStamp, ctrlKey, metaKey }) => {
    if (key === "Shift") return { isFirst: false };
    const pause = timeStamp - pressedAt;
    if (keys === "" || pause > SCANNER_PAUSE_MS) {
      isRest = keys !== "" && pause <= NEW_TEXT_PAUSE_MS;
      keys = "";
    }
    pressedAt = timeStamp;
    const typed = keys;
    const isFirst = typed === "";
    // Ctrl+A types no letter. A phone number typed over the marked text would read as an order number.
    const isCommand = ctrlKey || metaKey || COMMAND_KEYS.test(key);
    if (isCommand || key === "Enter") keys = "";
    // With a Persian layout the keys of `T3-0046` type `ف3-0046`.
    else keys += /^(?:Key|Digit|Numpad)([A-Z0-9])$/.exec(code)?.[1] ?? (HYPHENS.has(code) ? "-" : " ");
    const isScan = !isCommand && key === "Enter" && (isBarcode(typed) || (!isRest && isOrderNumber(typed)));
    return isScan ? { isFirst, scanned: typed } : { isFirst };
  };
}

const HYPHENS: ReadonlySet<string> = new Set(["Minus", "NumpadSubtract"]);

/** A scan may follow them at once. */
const COMMAND_KEYS = /^(?:Tab|Escape|F\d+)$/;

const isBarcode = (keys: string): boolean => isValidEan13(ean13Of(keys));

/** An order's or a garment's number, just as it is printed. */
function isOrderNumber(keys: string): boolean {
  const number = parseOrderNumber(keys);
  return number !== undefined && formatOrderNumber(number) === keys;
}
