import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { RefusalReporter } from "#ui/components/money-refusals.tsx";

export interface MoneyInputProps {
  /** In minor units of the currency. `undefined` while there is no amount. */
  readonly value: number | undefined;
  /** What `onChange` reported as unreadable before the box was last closed. */
  readonly unread?: string | undefined;
  readonly onChange: (amount: number | undefined, unread: string | undefined) => void;
  /** Called when the text becomes invalid, and when it becomes valid again. */
  readonly onRefusal?: RefusalReporter | undefined;
  readonly currencyCode: CurrencyCode;
  /** The box's accessible name, with the currency: its symbol is hidden from assistive technology. */
  readonly label: string;
  readonly disabled?: boolean | undefined;
  readonly invalid?: boolean | undefined;
  readonly id?: string | undefined;
  readonly "aria-describedby"?: string | undefined;
  readonly autoFocus?: boolean | undefined;
}
