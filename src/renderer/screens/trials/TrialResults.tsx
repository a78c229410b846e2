import CalendarCheck from "lucide-react/icons/calendar-check";
import Shirt from "lucide-react/icons/shirt";
import { memo } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { daysBetween } from "#ui/components/dates.ts";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ActionsCell, LinkedRow } from "#ui/components/LinkedRow.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { PageTable, TableBody, TableCell } from "#ui/components/Table.tsx";
import type { TrialRow } from "#ui/db/trials/trials-list.ts";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { ClearFilters } from "#ui/features/workshop/ClearFilters.tsx";
import { GarmentName } from "#ui/features/workshop/GarmentName.tsx";
import { RushBadge } from "#ui/features/workshop/lane-pieces.tsx";
import { useRowsInSteps } from "#ui/hooks/useRowsInSteps.ts";
import { isRush, ticketOf } from "#ui/screens/trials/trial-filters.ts";
import type { TrialsModel } from "#ui/screens/trials/useTrials.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

const idOf = ({ id }: TrialRow) => id;

export function TrialResults({ model }: { readonly model: TrialsModel }) {
  const { list, brand, today, mayMove, mayRecord, setDialog } = model;
  const rows = useRowsInSteps(model.rows, idOf);
  if (!list || !brand || !today) return <ScreenLoading />;
  if (rows.length === 0) return <NoTrials model={model} />;
  return (
    <div className="overflow-clip rounded-card border bg-card">
      <PageTable>
        <TableBody>
          {rows.map((row) => (
            <Row key={row.garment.id} {...{ row, brand, today, mayMove, mayRecord, setDialog }} />
          ))}
        </TableBody>
      </PageTable>
    </div>
  );
}

function NoTrials({ model }: { readonly model: TrialsModel }) {
  const t = useStrings();
  const { ticket, elsewhere } = model;
  if (!ticket) return <ScreenLoading />;
  if (elsewhere.count > 0) {
    return (
      <EmptyNotice
        icon={Shirt}
        title={t.trialsNoMatchTitle}
        hint={t.trialsNoMatchBody}
        action={
          <Button variant="outline" onClick={() => model.setTab(elsewhere.tab)}>
            {elsewhere.tab === "today" ? t.trialsToday : t.trialsMissed} · <Latin>{elsewhere.count}</Latin>
          </Button>
        }
      />
    );
  }
  if (ticket.kind !== "not_a_ticket") {
    return (
      <TicketLookupNotice
        lookup={ticket}
        level="garment"
        icon={Shirt}
        filtered={model.hasOtherFilters}
        onClearOtherFilters={model.clearOthers}
        openTicket={{}}
      />
    );
  }
  if (model.tabTotal > 0) {
    const [title, hint] = model.search.settled.trim()
      ? [t.trialsNoMatchTitle, t.trialsNoMatchBody]
      : [t.garmentsNoMatch, t.garmentsNoMatchHint];
    return <EmptyNotice icon={Shirt} title={title} hint={hint} action={<ClearFilters list={model} />} />;
  }
  return model.tab === "today" ? (
    <EmptyNotice icon={CalendarCheck} title={t.trialsEmptyTodayTitle} hint={t.trialsEmptyTodayBody} />
  ) : (
    <EmptyNotice icon={CalendarCheck} title={t.trialsEmptyMissedTitle} hint={t.trialsEmptyMissedBody} />
  );
}

interface RowProps extends Pick<TrialsModel, "mayMove" | "mayRecord" | "setDialog"> {
  readonly row: TrialRow;
  readonly brand: Brand;
  readonly today: BusinessDate;
}

const Row = memo(function Row({ row, brand, today, mayMove, mayRecord, setDialog }: RowProps) {
  const t = useStrings();
  const { garment, order, bucket } = row;
  const button = (kind: "record" | "move", label: string) => (
    <Button
      size="sm"
      variant={kind === "record" ? "default" : "outline"}
      aria-label={`${label} ${ticketOf(row)}`}
      onClick={() => setDialog({ kind, row })}
    >
      {label}
    </Button>
  );
  return (
    <LinkedRow className="*:h-row">
      <TableCell className="w-1/2">
        <GarmentName garment={garment} order={order} />
      </TableCell>
      {/* Wide enough for any, so that the columns stay in place while rows arrive. */}
      <TableCell className="@4xl:min-w-50">
        <div className="flex gap-tight">
          <BucketBadge row={row} today={today} />
          {isRush(row) && <RushBadge />}
        </div>
      </TableCell>
      <TableCell className="w-1/2 max-w-0">
        <div className="flex gap-x-tight @max-6xl:flex-col">
          <bdi className="truncate">{order.customerName}</bdi>
          <span className="@max-6xl:hidden">·</span>
          <Latin className="shrink-0 self-start text-muted-foreground @max-6xl:text-xs">{order.customerPhone}</Latin>
        </div>
      </TableCell>
      <TableCell className="whitespace-nowrap">
        {garment.trialDate && fillNodes(t.trialOnDate, { date: <Latin>{dayText(garment.trialDate, brand)}</Latin> })}
      </TableCell>
      <ActionsCell>
        {bucket !== "today" && mayMove && button("move", t.trialsChangeDate)}
        {bucket !== "not_back" && mayRecord && button("record", t.trialRecord)}
      </ActionsCell>
    </LinkedRow>
  );
});

function BucketBadge({ row: { bucket, garment }, today }: Pick<RowProps, "row" | "today">) {
  const t = useStrings();
  if (bucket === "today") return <Badge variant="info">{t.trialsDueToday}</Badge>;
  if (bucket === "not_back") return <Badge variant="secondary">{t.trialsNotBack}</Badge>;
  const n = daysBetween(garment.trialDate ?? today, today);
  return <Badge variant="warning">{n === 1 ? t.trialsMissedDaysOne : fill(t.trialsMissedDaysOther, { n })}</Badge>;
}
