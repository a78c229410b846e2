import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { formatMinorUnits } from "#shared/utils/money-text.ts";
import type { Money } from "#shared/utils/money.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";

interface MoneyTextProps {
  readonly money: Money;
  /** Written straight before the amount, such as the minus of a discount. */
  readonly sign?: string | undefined;
  readonly className?: string;
}

/**
 * An amount with its currency. The digits and their sign are one left-to-right run; a currency named after the amount
 * follows it in the page's own direction, smaller: 10,800,000 تومان.
 */
export function MoneyText({ money, sign, className }: MoneyTextProps) {
  const currency = SUPPORTED_CURRENCIES[money.currencyCode];
  const follows = currency.symbolPosition === "after";
  return (
    <span className={cn("whitespace-nowrap", className)}>
      <Latin className="font-title">
        {sign}
        {formatMinorUnits(money.amount, currency, { symbol: !follows })}
      </Latin>
      {follows && <span className="text-[0.8em] font-text text-muted-foreground"> {currency.symbol}</span>}
    </span>
  );
}
