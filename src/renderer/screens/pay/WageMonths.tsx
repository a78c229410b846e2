import ChevronDown from "lucide-react/icons/chevron-down";
import type { ReactNode } from "react";
import type { AccruedMonth } from "#shared/business/pay/salary-accrual.ts";
import { HEAD_OFFICE } from "#shared/business/pay/wage-places.ts";
import { shareAt, type WageShare } from "#shared/business/pay/wage-shares.ts";
import type { SalaryAdjustment } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import { isSameMonth } from "#shared/utils/calendar-month.ts";
import type { Money } from "#shared/utils/money.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { formatCalendarMonth } from "#ui/utils/day-text.ts";

const DIALOG_MONTHS = 6;

interface WageByMonthProps {
  readonly shares: readonly WageShare[];
  readonly storeId: string;
  readonly calendarSystem: CalendarSystem;
}

/** The newest months that this branch pays, each with the parts of it that other places pay. */
export function WageByMonth({ shares, storeId, calendarSystem }: WageByMonthProps) {
  const t = useStrings();
  const months = shareAt(shares, storeId)?.months ?? [];
  if (months.length === 0) return null;
  const partsElsewhere = shares
    .filter(({ place }) => place !== storeId)
    .flatMap((share) => share.months.map((part) => ({ place: share.place, part })));

  return (
    <section className="flex flex-col gap-tight rounded-control border bg-muted p-field">
      <h3 className="text-xs font-title">{t.staffWageByMonth}</h3>
      {months
        .slice(-DIALOG_MONTHS)
        .reverse()
        .map((month) => {
          const elsewhere = partsElsewhere.filter(({ part }) => isSameMonth(part, month));
          return (
            <div key={month.from}>
              <Line strong label={<MonthName month={month} calendarSystem={calendarSystem} />} money={month.net} />
              <div className="ps-field text-xs">
                {(month.adjustments.length > 0 || elsewhere.length > 0) && (
                  <Line label={elsewhere.length > 0 ? t.staffHereLine : t.staffSalary} money={month.amount} />
                )}
                {month.adjustments.map((adjustment) => (
                  <AdjustmentLine key={adjustment.id} adjustment={adjustment} />
                ))}
                {elsewhere.map(({ place, part }) => (
                  <Line key={part.from} label={<PlaceName place={place} part={part} />} money={part.net} />
                ))}
              </div>
            </div>
          );
        })}
      {months.length > DIALOG_MONTHS && <Caption>{t.staffEarlierMonths}</Caption>}
    </section>
  );
}

interface PayByMonthProps {
  /** Oldest first. */
  readonly months: readonly AccruedMonth[];
  readonly calendarSystem: CalendarSystem;
}

export function PayByMonth({ months, calendarSystem }: PayByMonthProps) {
  const t = useStrings();
  return (
    <div className="divide-y">
      {months.toReversed().map((month) => (
        <details key={month.from} className="group">
          <summary className="flex min-h-row list-none items-center gap-near rounded-control px-near hover:bg-accent">
            <Line strong label={<MonthName month={month} calendarSystem={calendarSystem} />} money={month.net} />
            <ChevronDown
              aria-hidden
              className="size-4 transition-[rotate] duration-(--motion-float) group-open:rotate-180"
            />
          </summary>
          <div className="flex flex-col gap-tight ps-screen pe-8 pb-field">
            <Line label={t.myPayEarnings} money={month.amount} />
            {month.adjustments.length === 0 && <p className="text-muted-foreground">{t.myPayDeductionsNone}</p>}
            {month.adjustments.map((adjustment) => (
              <AdjustmentLine key={adjustment.id} adjustment={adjustment} />
            ))}
            <Line strong label={t.myPayNet} money={month.net} />
          </div>
        </details>
      ))}
    </div>
  );
}

const Line = ({
  label,
  money,
  strong,
}: {
  readonly label: ReactNode;
  readonly money: Money;
  readonly strong?: true;
}) => (
  <span className={cn("flex grow items-baseline justify-between gap-group", !strong && "text-muted-foreground")}>
    <span className={cn("min-w-0 wrap-anywhere", strong && "font-label")}>{label}</span>
    <MoneyText money={money} className="min-w-32 text-right" />
  </span>
);

const MonthName = ({
  month,
  calendarSystem,
}: {
  readonly month: AccruedMonth;
  readonly calendarSystem: CalendarSystem;
}) => (
  <>
    {formatCalendarMonth(month.from, calendarSystem, useLanguage().language)}
    {!month.whole && <PartMonth month={month} />}
  </>
);

function PlaceName({ place, part }: { readonly place: string; readonly part: AccruedMonth }) {
  const t = useStrings();
  return (
    <>
      {place === HEAD_OFFICE ? t.staffHeadOfficeLine : t.staffOtherBranchLine}
      <PartMonth month={part} />
    </>
  );
}

function PartMonth({ month: { daysCovered, daysInMonth } }: { readonly month: AccruedMonth }) {
  const t = useStrings();
  return (
    <span className="text-xs font-text text-muted-foreground">
      {` · ${t.staffPartMonth}: `}
      {fill(t.countOf, { n: daysCovered, total: daysInMonth })} {t.staffDays}
    </span>
  );
}

function AdjustmentLine({ adjustment: { type, reason, amount } }: { readonly adjustment: SalaryAdjustment }) {
  const t = useStrings();
  const label = (
    <>
      {type === "bonus" ? t.staffBonus : t.staffDeduction} · <bdi>{reason}</bdi>
    </>
  );
  return <Line label={label} money={amount} />;
}
