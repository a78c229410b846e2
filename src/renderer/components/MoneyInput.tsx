import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { CentsMoneyInput } from "#ui/components/CentsMoneyInput.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { WholeMoneyInput } from "#ui/components/WholeMoneyInput.tsx";

export function MoneyInput(props: MoneyInputProps) {
  const Field = SUPPORTED_CURRENCIES[props.currencyCode].decimalPlaces === 0 ? WholeMoneyInput : CentsMoneyInput;
  return <Field {...props} />;
}
