import type { BusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { cashAfterDay$, type ClosingScope } from "#ui/db/day-closing/reads.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useUnlinkedRefunds } from "#ui/screens/day-closing/useUnlinkedRefunds.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface CountedDay {
  readonly scope: ClosingScope;
  readonly businessDate: BusinessDate;
  readonly today: BusinessDate;
}

/**
 * Whoever counts an evening's cash after midnight finds the next day's in the same drawer. Its lines are kept free, so that
 * nothing moves when midnight passes or money comes in meanwhile.
 */
export const CashAfterDay = ({ notOver, ...day }: CountedDay & { readonly notOver?: string }) => (
  <p role="status" className="min-h-[2lh]">
    {day.businessDate < day.today ? <CashSince {...day} /> : notOver}
  </p>
);

function CashSince({ scope, businessDate, today }: CountedDay) {
  const t = useStrings();
  const unlinked = useUnlinkedRefunds(today);
  const unlinkedRefunds = unlinked.kind === "included" ? unlinked.refunds : undefined;
  const cash = useStream(cashAfterDay$, { ...scope, businessDate, today, unlinkedRefunds });
  if (!cash) return null;
  const amt = <MoneyText money={money(Math.abs(cash), scope.currencyCode)} />;
  return fillNodes(cash > 0 ? t.dayClosingCashCame : t.dayClosingCashWent, { amt });
}
