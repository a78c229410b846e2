/*
 * Edits an amount in minor units as free text. While there is a draft, the input shows it;
 * otherwise it shows the formatted `value`. Each change is parsed and reported to the parent at
 * once, but the message about a refused text waits in a ref until blur or Enter. A value that
 * comes back from the parent is compared with the last one sent, so that the parent's echo does
 * not overwrite what is being typed.
 */
import { clsx } from "clsx";
import {
  type ChangeEvent,
  type KeyboardEvent,
  useContext,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from "react";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { currencySymbolLeads, parseMoneyInput } from "#shared/utils/money-text.ts";
import { useSelectedText } from "#ui/components/caret.ts";
import { FieldError } from "#ui/components/Field.tsx";
import { InputGroup, InputGroupAddon, InputGroupInput } from "#ui/components/InputGroup.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { MoneyRefusalContext, type MoneyRefusal } from "#ui/components/money-refusals.tsx";
import { moneyRefusalText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { minorUnitsAsDecimalText } from "#ui/utils/amounts.ts";

/**
 * For a currency with minor digits. Keeps the text as typed. Invalid text reports `undefined` and its reason at once;
 * the error is shown on blur or Enter.
 */
export function CentsMoneyInput({
  value,
  onChange,
  onRefusal,
  currencyCode,
  label,
  disabled,
  invalid = false,
  autoFocus = false,
  id,
  "aria-describedby": describedBy,
}: MoneyInputProps) {
  const t = useStrings();
  const trackInScope = useContext(MoneyRefusalContext);
  const key = useId();
  const [draft, setDraft] = useState<string | null>(null);
  const [shownRefusal, setShownRefusal] = useState<MoneyRefusal | null>(null);
  const selection = useSelectedText();
  // A ref, because the handlers have to read the latest state at once, and changing it needs no
  // render. `emitted` is the amount that the parent was last told or last passed in.
  const field = useRef({ isFocused: false, emitted: value, refusal: null as MoneyRefusal | null });

  function report(reason: MoneyRefusal | null) {
    // Reports only changes, so typing on in a text that is refused for the same reason does not
    // call the listener again.
    if (reason === field.current.refusal) return;
    field.current.refusal = reason;
    // The field's own `onRefusal` takes precedence over the surrounding context, which tells its
    // fields apart by `key`.
    (onRefusal ?? trackInScope?.(key))?.(reason);
  }

  function change(event: ChangeEvent<HTMLInputElement>) {
    const text = event.currentTarget.value;
    selection.release();
    setDraft(text);
    const parsed = parseMoneyInput(text, currencyCode);
    const amount = parsed.kind === "accepted" ? parsed.amount : undefined;
    // An empty field reports `undefined` as its amount, but it is not an error.
    const reason = parsed.kind === "accepted" || parsed.reason === "empty" ? null : parsed.reason;
    field.current.emitted = amount;
    onChange(amount);
    report(reason);
    // A message goes away as soon as the text is valid, but a new one does not appear during
    // typing.
    if (reason === null) setShownRefusal(null);
  }

  function leave() {
    selection.release();
    field.current.isFocused = false;
    // An accepted draft gives way to the formatted value. A refused one stays, so that the user
    // can correct it.
    if (field.current.refusal === null) setDraft(null);
    setShownRefusal(field.current.refusal);
  }

  const takeFromOutside = useEffectEvent((amount: number | undefined) => {
    const isTyping = field.current.isFocused && draft !== null;
    // If typing reports 1250 and the parent passes 1250 back, the two are equal and the draft
    // stays. A different amount replaces the draft, unless the user is in the middle of typing.
    if (isTyping || amount === field.current.emitted) return;
    field.current.emitted = amount;
    setDraft(null);
    setShownRefusal(null);
    report(null);
  });
  // Depends on `value` alone. The effect event still sees the current draft without making the
  // effect run on each keystroke.
  useEffect(() => takeFromOutside(value), [value]);

  // On unmount the error is withdrawn, or it would block the form for good.
  const withdraw = useEffectEvent(() => report(null));
  useEffect(() => () => withdraw(), []);

  const messageId = `${key}-refusal`;
  const { decimalPlaces, symbol } = SUPPORTED_CURRENCIES[currencyCode];
  return (
    <div className="grid w-full gap-tight">
      <InputGroup>
        <InputGroupInput
          id={id}
          dir="ltr"
          inputMode="decimal"
          autoComplete="off"
          aria-label={label}
          aria-describedby={clsx(describedBy, shownRefusal && messageId) || undefined}
          aria-invalid={invalid || shownRefusal !== null}
          disabled={disabled}
          autoFocus={autoFocus}
          className="font-title"
          value={draft ?? (value === undefined ? "" : minorUnitsAsDecimalText(value, decimalPlaces))}
          onChange={change}
          onFocus={(event) => {
            // The text is selected only with `autoFocus`. Other fields keep the caret where the
            // user put it.
            field.current.isFocused = true;
            if (autoFocus) selection.select(event.currentTarget);
          }}
          onBlur={leave}
          onKeyDown={(event: KeyboardEvent) => {
            if (event.key === "Enter") setShownRefusal(field.current.refusal);
          }}
        />
        <InputGroupAddon align={currencySymbolLeads(currencyCode) ? "inline-start" : "inline-end"} aria-hidden>
          {symbol}
        </InputGroupAddon>
      </InputGroup>
      {shownRefusal && <FieldError id={messageId}>{moneyRefusalText(shownRefusal, decimalPlaces, t)}</FieldError>}
    </div>
  );
}
