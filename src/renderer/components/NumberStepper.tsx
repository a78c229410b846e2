import Minus from "lucide-react/icons/minus";
import Plus from "lucide-react/icons/plus";
import { type ChangeEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { quantizeQuantity, smallestQuantityStep } from "#shared/utils/quantities.ts";
import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";
import { caretBefore, useCaret } from "#ui/components/caret.ts";
import { HoldButton } from "#ui/components/HoldButton.tsx";
import { InputGroup, InputGroupInput } from "#ui/components/InputGroup.tsx";
import { passOnScan, SCANNER_PAUSE_MS } from "#ui/components/scans.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface NumberStepperProps {
  readonly value: number;
  readonly onChange: (quantity: number) => void;
  /** At least one step of the precision. */
  readonly min: number;
  readonly max?: number | undefined;
  readonly disabled?: boolean | undefined;
  /** The box's accessible name, and the end of both buttons' names. */
  readonly label: string;
  /** How many decimals a quantity may have. */
  readonly precision?: number | undefined;
}

/**
 * A barcode, longer than any quantity, or a ticket such as `T3-0046`, scanned while the cursor stood in the box. Of a
 * ticket the box takes only the digits.
 */
const SCANNED_CODE = /^[0-9]{8}|.-[0-9]{4}/;

/** A quantity between a minus and a plus button. Minus is on the left in every language, as on a number line. */
export function NumberStepper({
  value,
  onChange,
  min,
  max = Infinity,
  disabled = false,
  label,
  precision = 0,
}: NumberStepperProps) {
  const t = useStrings();
  const placeCaret = useCaret();
  const [draft, setDraft] = useState<string | null>(null);
  const text = draft ?? String(value);

  // While a button is held, each step builds on the previous one, even if that has not rendered yet.
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });

  const clamp = (quantity: number) => Math.min(max, Math.max(min, quantizeQuantity(quantity, precision)));

  function step(direction: 1 | -1): boolean {
    const next = clamp(latest.current + direction * smallestQuantityStep(precision));
    if (next === latest.current) return false;
    latest.current = next;
    setDraft(null);
    onChange(next);
    return true;
  }

  /** The keys since the last pause, which may be a scanner's, and the quantity before them. */
  const burst = useRef({ keys: "", endedAt: -Infinity, quantity: value });

  function type(event: ChangeEvent<HTMLInputElement>) {
    const box = event.currentTarget;
    const typed = foldDecimalToAscii(box.value).trim();
    const isQuantity = precision > 0 ? new RegExp(`^[0-9]*(\\.[0-9]{0,${precision}})?$`) : /^[0-9]*$/;
    if (!isQuantity.test(typed)) {
      placeCaret(box, caretBefore(box, text));
      return;
    }
    placeCaret(box, box.selectionStart ?? typed.length);
    if (draft === null) burst.current.quantity = value;
    setDraft(typed);
    if (SCANNED_CODE.test(typed)) onChange(burst.current.quantity);
    else onChange(typed === "" || typed === "." ? min : clamp(Number(typed)));
  }

  function pressKey(event: KeyboardEvent<HTMLInputElement>) {
    const { key, timeStamp, currentTarget: box } = event;
    const isPaused = timeStamp - burst.current.endedAt > SCANNER_PAUSE_MS;
    const { keys, quantity } = isPaused ? { keys: "", quantity: value } : burst.current;
    burst.current = { keys: key.length === 1 ? keys + key : keys, endedAt: timeStamp, quantity };
    const code = foldDecimalToAscii(keys);
    const isScanned = SCANNED_CODE.test(code);
    // A code that was typed by hand is no quantity either.
    if (key === "Enter" && (isScanned || SCANNED_CODE.test(box.value))) {
      // The scanner's own Enter must not submit the form.
      event.preventDefault();
      burst.current.keys = "";
      if (quantity !== value) onChange(quantity);
      flushSync(() => setDraft(null));
      box.select();
      if (isScanned) passOnScan(box, code);
      return;
    }
    if (key !== "ArrowUp" && key !== "ArrowDown") return;
    event.preventDefault();
    step(key === "ArrowUp" ? 1 : -1);
  }

  // The click that focuses the input selects its text; the mouse-up must not replace that with a caret.
  const isEntering = useRef(false);

  return (
    <InputGroup dir="ltr" className="h-target w-fit">
      {/* First in the DOM, so that a surrounding label targets the input and not a step button. */}
      <InputGroupInput
        inputMode={precision > 0 ? "decimal" : "numeric"}
        autoComplete="off"
        aria-label={label}
        disabled={disabled}
        className="order-2 w-12 flex-none rounded-none border-x border-border px-0 text-center! text-base! font-title"
        value={text}
        onChange={type}
        onKeyDown={pressKey}
        onPointerDown={(event) => {
          isEntering.current = document.activeElement !== event.currentTarget;
        }}
        onMouseUp={(event) => {
          if (isEntering.current) event.preventDefault();
          isEntering.current = false;
        }}
        onFocus={(event) => event.currentTarget.select()}
        onBlur={() => setDraft(null)}
      />
      <HoldButton
        className="order-1 size-target rounded-control"
        aria-label={`${t.stepperDecrease} — ${label}`}
        disabled={disabled || value <= min}
        onStep={() => step(-1)}
      >
        <Minus />
      </HoldButton>
      <HoldButton
        className="order-3 size-target rounded-control"
        aria-label={`${t.stepperIncrease} — ${label}`}
        disabled={disabled || value >= max}
        onStep={() => step(1)}
      >
        <Plus />
      </HoldButton>
    </InputGroup>
  );
}
