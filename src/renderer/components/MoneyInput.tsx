/*
 * Joins the rules of one currency to `useNumberBox`, which runs the text box. The currency decides
 * how text is read, how an amount is written back, how a refusal is worded and on which side the
 * symbol stands. What the hook returns is then laid over the input, with its message below the
 * group.
 */
import { clsx } from "clsx";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { currencySymbolLeads, parseMoneyInput } from "#shared/utils/money-text.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { InputGroup, InputGroupAddon, InputGroupInput } from "#ui/components/InputGroup.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { useNumberBox } from "#ui/components/useNumberBox.tsx";
import { moneyRefusalText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { minorUnitsAsDecimalText } from "#ui/utils/amounts.ts";

/** An amount. In a currency without minor digits its thousands are separated while somebody types. */
export function MoneyInput({
  currencyCode,
  label,
  disabled,
  invalid = false,
  autoFocus = false,
  id,
  "aria-describedby": describedBy,
  ...amount
}: MoneyInputProps) {
  const t = useStrings();
  const { decimalPlaces, symbol } = SUPPORTED_CURRENCIES[currencyCode];
  // Amounts are in minor units. With no decimal places 480000 is written "480,000"; with two it is
  // "4800.00", without a separator.
  const isWhole = decimalPlaces === 0;
  // `amount` holds the remaining props, among them `value`, `unread` and `onChange`, and passes
  // them to the hook untouched.
  const box = useNumberBox({
    ...amount,
    read: (text) => parseMoneyInput(text, currencyCode),
    write: (value) => (isWhole ? formatNumber(value) : minorUnitsAsDecimalText(value, decimalPlaces)),
    // The number of places goes into the wording, as in "Use at most 2 digits after the point".
    explain: (reason) => moneyRefusalText(reason, decimalPlaces, t),
    groupsDigits: isWhole,
  });
  return (
    <div className="grid w-full gap-tight">
      <InputGroup>
        <InputGroupInput
          id={id}
          inputMode="decimal"
          aria-label={label}
          aria-describedby={clsx(describedBy, box.messageId) || undefined}
          aria-invalid={invalid || box.isRefused}
          disabled={disabled}
          autoFocus={autoFocus}
          className="font-title"
          {...box.inputProps}
        />
        <InputGroupAddon align={currencySymbolLeads(currencyCode) ? "inline-start" : "inline-end"} aria-hidden>
          {symbol}
        </InputGroupAddon>
      </InputGroup>
      {box.message}
    </div>
  );
}
