/*
 * Shows what a salaried artisan has accrued: the total, a table of months, and the adjustments
 * that came back without a month. All the figures come from one accrual stream and are displayed
 * as delivered, with no sums done here. Until its first result arrives, the total is passed on as
 * undefined and a loading state takes the place of the table.
 */
import type { AccruedMonth, SalaryTerms } from "#shared/business/pay/salary-accrual.ts";
import type { SalaryAdjustment } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { TableCell, TableHead, TableRow } from "#ui/components/Table.tsx";
import { artisanAccrual$ } from "#ui/db/pay/wages.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { PayTable, usePages } from "#ui/screens/pay/PayTable.tsx";
import { Amount, Block } from "#ui/screens/pay/pieces.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface WageSectionProps {
  readonly desk: PayDesk;
  readonly designerId: string;
  readonly terms: SalaryTerms;
}

export function WageSection({ desk: { context, brand, today }, designerId, terms }: WageSectionProps) {
  const t = useStrings();
  const { brandId, currencyCode } = context;
  const { calendarSystem } = brand;
  // The day and the calendar system are part of the query, so the accrual follows the desk's
  // `today` and the brand's calendar instead of the clock of the device.
  const accrual = useStream(artisanAccrual$, { brandId, designerId, terms, today, calendarSystem, currencyCode });
  // Loading, no months and a filled table exclude one another. The unmatched adjustments are
  // checked separately, so they still appear when there are no months at all.
  return (
    <Block heading={t.designWageHeading}>
      <div data-slot="accrued">
        <Caption>{t.designWageAccrued}</Caption>
        <p className="text-xl">
          <Amount money={accrual?.total} />
        </p>
      </div>
      <Caption>{t.designWageCaption}</Caption>
      {!accrual ? (
        <ScreenLoading />
      ) : accrual.months.length === 0 ? (
        <EmptyNotice title={t.designWageNoMonths} hint={t.designWageNoMonthsHint} />
      ) : (
        <MonthTable months={accrual.months} />
      )}
      {accrual && accrual.unmatchedAdjustments.length > 0 && (
        <div className="rounded-card border border-dashed p-field">
          <h3 className="text-xs font-title">{t.designWageUnmatched}</h3>
          {accrual.unmatchedAdjustments.map((adjustment) => (
            <AdjustmentLine key={adjustment.id} adjustment={adjustment} />
          ))}
        </div>
      )}
    </Block>
  );
}

function MonthTable({ months }: { readonly months: readonly AccruedMonth[] }) {
  const t = useStrings();
  // `toReversed` returns a copy and leaves the stream's array as it was, where `reverse` would
  // change it in place. Reversing comes before paging so that the first page starts at the end of
  // the list: January, February, March is shown as March, February, January.
  const { shown, showMore } = usePages(months.toReversed());
  // On narrow containers the days go first and then the amount before adjustments; the month and
  // the net pay stay visible. The cells in WageMonthRow repeat these classes and must match.
  const heads = (
    <>
      <TableHead>{t.designWageMonth}</TableHead>
      <TableHead className="@max-lg:hidden">{t.designWageDays}</TableHead>
      <TableHead className="text-right @max-xl:hidden">{t.designWageAmount}</TableHead>
      <TableHead className="text-right">{t.designWageNet}</TableHead>
    </>
  );
  return (
    <PayTable heads={heads} onShowMore={showMore}>
      {shown.map((month) => (
        <WageMonthRow key={month.from} accrued={month} />
      ))}
    </PayTable>
  );
}

function WageMonthRow({ accrued }: { readonly accrued: AccruedMonth }) {
  const t = useStrings();
  // `month` is printed as it stands, with no 1 added, and padded to two digits: year 2024 and
  // month 3 give "2024-03". `net` is taken from the accrual, not worked out from `amount` and
  // `adjustments`.
  const { year, month, whole, daysCovered, daysInMonth, amount, adjustments, net } = accrued;
  // Adjustments sit inside the month's own cell, so they stay visible when the middle columns are
  // hidden and help to explain a net that differs from the amount.
  return (
    <TableRow>
      <TableCell>
        <Latin>{`${year}-${String(month).padStart(2, "0")}`}</Latin>
        {!whole && (
          <Badge variant="info" className="ms-near">
            {t.designWagePartMonth}
          </Badge>
        )}
        {adjustments.map((adjustment) => (
          <AdjustmentLine key={adjustment.id} adjustment={adjustment} />
        ))}
      </TableCell>
      <TableCell className="@max-lg:hidden">{fill(t.countOf, { n: daysCovered, total: daysInMonth })}</TableCell>
      <TableCell className="text-right @max-xl:hidden [&_[dir]]:font-text">
        <MoneyText money={amount} />
      </TableCell>
      <TableCell className="text-right">
        <MoneyText money={net} />
      </TableCell>
    </TableRow>
  );
}

/**
 * Used both under a month and in the unmatched list. The amount carries no sign here, so the word
 * in front is what tells a bonus from a deduction. `bdi` keeps a reason written in the other text
 * direction from reordering the line around it.
 */
function AdjustmentLine({ adjustment: { type, amount, reason } }: { readonly adjustment: SalaryAdjustment }) {
  const t = useStrings();
  return (
    <Caption>
      {type === "bonus" ? t.salaryAdjustmentBonus : t.salaryAdjustmentDeduction} · <MoneyText money={amount} /> ·{" "}
      <bdi>{reason}</bdi>
    </Caption>
  );
}
