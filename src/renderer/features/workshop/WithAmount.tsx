import type { Money } from "#shared/utils/money.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

/** A sentence with an amount in its `{amount}` slot, in the sentence's own colour and weight. */
export function WithAmount({ text, amount }: { readonly text: string; readonly amount: Money }) {
  const figure = <span className="whitespace-nowrap tabular-nums">{formatMoney(amount)}</span>;
  return <span>{fillNodes<"amount">(text, { amount: figure })}</span>;
}
