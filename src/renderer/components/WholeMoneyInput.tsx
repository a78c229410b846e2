import type { ChangeEvent, ClipboardEvent } from "react";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { parseMoneyInput } from "#shared/utils/money-text.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";
import { useCaret, useSelectedText } from "#ui/components/caret.ts";
import { InputGroup, InputGroupAddon, InputGroupInput } from "#ui/components/InputGroup.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";

const MAX_AMOUNT_DIGITS = 15;

/** For a currency without minor digits. Groups the digits while typing, and refuses no text. */
export function WholeMoneyInput({
  value,
  onChange,
  currencyCode,
  label,
  disabled,
  invalid = false,
  autoFocus = false,
  id,
  "aria-describedby": describedBy,
}: MoneyInputProps) {
  const placeCaret = useCaret();
  const selection = useSelectedText();

  function change(event: ChangeEvent<HTMLInputElement>) {
    selection.release();
    const box = event.currentTarget;
    const typed = foldDigitsToAscii(box.value);
    const digits = typed.replace(/[^0-9]/g, "").slice(0, MAX_AMOUNT_DIGITS);
    const parsed = parseMoneyInput(digits, currencyCode);
    // An amount above the stored limit is marked, but still reported: the form's validation refuses it.
    const amount = digits === "" ? undefined : parsed.kind === "accepted" ? parsed.amount : Number(digits);

    const digitsBefore = typed.slice(0, box.selectionStart ?? typed.length).replace(/[^0-9]/g, "").length;
    const caret = caretAfterDigits(textOf(amount), Math.min(digitsBefore, digits.length));
    // Delete before a separator removes nothing, but moves the caret past it.
    const isPastSeparator = inputTypeOf(event) === "deleteContentForward" && amount === value;
    placeCaret(box, isPastSeparator ? caret + 1 : caret);
    onChange(amount);
  }

  return (
    <InputGroup>
      <InputGroupInput
        id={id}
        dir="ltr"
        inputMode="numeric"
        autoComplete="off"
        aria-label={label}
        aria-describedby={describedBy}
        aria-invalid={invalid || (value ?? 0) > MAX_MONEY_AMOUNT}
        disabled={disabled}
        autoFocus={autoFocus}
        className="font-title"
        value={textOf(value)}
        onChange={change}
        onPaste={pasteWithoutFraction}
        onFocus={(event) => autoFocus && selection.select(event.currentTarget)}
        onBlur={selection.release}
      />
      <InputGroupAddon align="inline-end" aria-hidden>
        {SUPPORTED_CURRENCIES[currencyCode].symbol}
      </InputGroupAddon>
    </InputGroup>
  );
}

/** Returns the position after the n-th digit, ignoring separators. */
function caretAfterDigits(text: string, count: number): number {
  if (count <= 0) return 0;
  let seen = 0;
  for (let index = 0; index < text.length; index++) {
    if (/[0-9]/.test(text.charAt(index)) && ++seen === count) return index + 1;
  }
  return text.length;
}

const textOf = (amount: number | undefined): string => (amount === undefined ? "" : formatNumber(amount));

const inputTypeOf = (event: ChangeEvent) => (event.nativeEvent as InputEvent).inputType;

/**
 * A pasted 1,250.00 means 1250, not 125000: one or two digits after the last separator are a fraction. The rest is
 * inserted as if typed, so that undo works.
 */
function pasteWithoutFraction(event: ClipboardEvent<HTMLInputElement>) {
  const text = foldDigitsToAscii(event.clipboardData.getData("text/plain"));
  const whole = /^(.*[0-9])[.,/\u066B\u060C][0-9]{1,2}[^0-9]*$/s.exec(text)?.[1];
  if (whole === undefined) return;
  event.preventDefault();
  document.execCommand("insertText", false, whole);
}
