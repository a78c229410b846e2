/*
 * Lists closes in a table, a page at a time, with takings, difference and a button that opens the
 * day. HistoryRows keeps the number of visible rows and passes the rest of its props on to the
 * rows unchanged. The takings come from the closing itself, whereas Difference also asks for the
 * changes since the close and puts the present difference beside the filed one. Filtering is done
 * by the caller, which remounts the table by key to start again at the first page.
 */
import { useState } from "react";
import { deriveDayClosingFigures, isAmended } from "#shared/business/day-closing/closing-figures.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { PageTable, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import { changesSinceClosing$, type ClosingScope } from "#ui/db/day-closing/reads.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { VarianceBadge } from "#ui/screens/day-closing/Figures.tsx";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

/**
 * Also limits the work, since a rendered row asks for the changes since its close; rows further
 * down do not until they are shown.
 */
const ROWS_PER_PAGE = 14;

/**
 * What the rows have in common. HistoryRows takes it together with the rows and spreads it into
 * each HistoryRow.
 */
interface RowContext {
  readonly refusedCorrectionIds: readonly string[];
  readonly scope: ClosingScope;
  readonly brand: BrandDateSettings;
  readonly onOpenDay: (day: BusinessDate) => void;
}

export function HistoryRows({ rows, ...context }: RowContext & { readonly rows: readonly DayClosing[] }) {
  const t = useStrings();
  // Grows by a page per press and is not tied to the length of rows. With 30 closes it goes 14,
  // 28, 42; slice stops at the end of the list, and the button disappears once shown is at least
  // 30. New rows arriving under the same key leave the list opened as far as it was.
  const [shown, setShown] = useState(ROWS_PER_PAGE);
  return (
    <div className="flex flex-col gap-field">
      <PageTable>
        <TableHeader>
          <TableRow>
            <TableHead>{t.dayClosingColumnDay}</TableHead>
            <TableHead className="text-right @max-xl:hidden">{t.dayClosingColumnTakings}</TableHead>
            <TableHead>{t.dayClosingColumnVariance}</TableHead>
            <TableHead className="@max-3xl:hidden">{t.dayClosingFiledBy}</TableHead>
            <TableHead />
          </TableRow>
        </TableHeader>
        <TableBody>
          {rows.slice(0, shown).map((closing) => (
            <HistoryRow key={closing.id} closing={closing} {...context} />
          ))}
        </TableBody>
      </PageTable>
      {rows.length > shown && (
        <Button variant="outline" className="self-center" onClick={() => setShown(shown + ROWS_PER_PAGE)}>
          {t.customerShowMore}
        </Button>
      )}
    </div>
  );
}

/**
 * A refused correction takes the place of the amended badge, so a row carries at most one of the
 * two. The refusal is looked up by the closing's id, not by its day.
 */
function HistoryRow(props: RowContext & { readonly closing: DayClosing }) {
  const { closing, refusedCorrectionIds, scope, brand, onOpenDay } = props;
  const t = useStrings();
  const { computedTotalReceipts } = deriveDayClosingFigures(closing, scope.currencyCode);
  // Used in the cell and again in the button's aria-label, because the visible text of the buttons
  // is the same on all rows.
  const day = dayText(closing.businessDate, brand);
  return (
    <TableRow>
      <TableCell>
        <div className="flex items-center gap-near">
          <Latin>{day}</Latin>
          {refusedCorrectionIds.includes(closing.id) ? (
            <Badge variant="warning">{t.dayClosingCorrectionRefusedBadge}</Badge>
          ) : (
            isAmended(closing) && <Badge variant="info">{t.dayClosingAmendedBadge}</Badge>
          )}
        </div>
      </TableCell>
      <TableCell className="text-right @max-xl:hidden">
        <MoneyText money={computedTotalReceipts} />
      </TableCell>
      <TableCell>
        <Difference closing={closing} scope={scope} />
      </TableCell>
      <TableCell className="@max-3xl:hidden">
        <bdi>{closing.closedByName}</bdi>
      </TableCell>
      <TableCell className="text-end">
        <Button
          variant="outline"
          size="sm"
          aria-label={`${t.dayClosingOpenDay} ${day}`}
          onClick={() => onOpenDay(closing.businessDate)}
        >
          {t.dayClosingOpenDay}
        </Button>
      </TableCell>
    </TableRow>
  );
}

/**
 * As it was at the close, by which the list is filtered. Late and voided payments can change it; cash that came in after the
 * count does not.
 */
function Difference({ closing, scope }: { readonly closing: DayClosing; readonly scope: ClosingScope }) {
  const t = useStrings();
  const { currencyCode } = scope;
  const { businessDate, lines, closedAt, amendments, deviceId } = closing;
  // The close of a single counter leaves out the others' payments on purpose.
  const input = !deviceId && { ...scope, closing: { businessDate, lines, closedAt, amendments } };
  // The stream may have nothing to give: the result is not there yet, or the input is false for a
  // close of a single counter. Both amounts are then 0 and the row shows just the filed
  // difference.
  const { cashAtCount = 0, cashAfterCount = 0 } =
    useTolerantStream("a closed day's late payments", changesSinceClosing$, input) ?? {};
  // The filed difference, which stays in the first badge whatever has changed. If it is 0 and 25
  // in cash from before the count turned up later, the second badge gets -25: more was expected
  // than was counted. Cash from after the count is named as an amount of its own and never
  // subtracted. Undefined means no count, and then neither addition appears.
  const variance = deriveDayClosingFigures(closing, currencyCode).computedVariance?.amount;
  return (
    <div className="flex flex-wrap items-center gap-near">
      <VarianceBadge variance={variance} currencyCode={currencyCode} />
      {variance !== undefined && cashAtCount !== 0 && (
        <span className="flex items-center gap-near">
          {fillNodes(t.dayClosingDifferenceNow, {
            difference: <VarianceBadge variance={variance - cashAtCount} currencyCode={currencyCode} />,
          })}
        </span>
      )}
      {variance !== undefined && cashAfterCount !== 0 && (
        <span className="text-muted-foreground">
          {t.dayClosingCashAfterCount} <MoneyText money={money(cashAfterCount, currencyCode)} />
        </span>
      )}
    </div>
  );
}
