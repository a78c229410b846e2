import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { formatMinorUnits } from "#shared/utils/money-text.ts";
import type { Money } from "#shared/utils/money.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";

/** A minus, not a hyphen. */
export type AmountSign = "+" | "−";

interface MoneyTextProps {
  readonly money: Money;
  /** For an amount that is stored without one, such as a discount. */
  readonly sign?: AmountSign | undefined;
  readonly className?: string;
}

/**
 * An amount with its currency. The digits and their sign are one left-to-right run, without a space that would make the
 * sign a dash between digits and currency; a currency named after the amount follows it in the page's own direction,
 * smaller: 10,800,000 تومان.
 */
export function MoneyText({ money: { amount, currencyCode }, sign, className }: MoneyTextProps) {
  const currency = SUPPORTED_CURRENCIES[currencyCode];
  const follows = currency.symbolPosition === "after";
  return (
    <span className={cn("whitespace-nowrap", className)}>
      <Latin className="font-title">
        {sign ?? (amount < 0 && "−")}
        {formatMinorUnits(Math.abs(amount), currency, { symbol: !follows })}
      </Latin>
      {follows && <span className="text-[0.8em] font-text text-muted-foreground"> {currency.symbol}</span>}
    </span>
  );
}
