import type { BusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { cashAfterDay$, cashBeforeDay$, type ClosingScope } from "#ui/db/day-closing/reads.ts";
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
 * Whoever counts a day's cash finds other money in the same drawer. After midnight the next day's, which is left out: its
 * lines are kept free, so that nothing moves when midnight passes or money comes in meanwhile. And what came in between the
 * last close and this day, which the opening float must not lack.
 */
export const OtherCash = ({ notOver, ...day }: CountedDay & { readonly notOver?: string }) => (
  <div role="status" className="grid gap-near">
    <p className="min-h-[2lh]">{day.businessDate < day.today ? <CashSince {...day} /> : notOver}</p>
    <CashBefore {...day} />
  </div>
);

function CashBefore({ scope, businessDate }: CountedDay) {
  const t = useStrings();
  const cash = useStream(cashBeforeDay$, { ...scope, businessDate });
  if (!cash) return null;
  const amt = <MoneyText money={money(Math.abs(cash), scope.currencyCode)} />;
  return <p>{fillNodes(cash > 0 ? t.dayClosingCashCameBefore : t.dayClosingCashWentBefore, { amt })}</p>;
}

function CashSince({ scope, businessDate, today }: CountedDay) {
  const t = useStrings();
  const unlinked = useUnlinkedRefunds(today);
  const unlinkedRefunds = unlinked.kind === "included" ? unlinked.refunds : undefined;
  const cash = useStream(cashAfterDay$, { ...scope, businessDate, today, unlinkedRefunds });
  if (!cash) return null;
  const amt = <MoneyText money={money(Math.abs(cash), scope.currencyCode)} />;
  return fillNodes(cash > 0 ? t.dayClosingCashCame : t.dayClosingCashWent, { amt });
}
