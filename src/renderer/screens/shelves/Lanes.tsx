/*
 * Draws the shelf station's two lanes, the garments that wait for a bin and those that lie in one.
 * `Lanes` puts the rows of both in one sequence, fetches their work notes and releases them in
 * steps, so that a long list does not block the screen. Each `LaneSection` then shows loading, a
 * reason why it is empty, or a `LaneTable`, which draws the released rows by order and a few more
 * ahead for their width. The actions come from outside in `acts`, and the rows only decide which
 * of them to offer.
 */
import Inbox from "lucide-react/icons/inbox";
import Package from "lucide-react/icons/package";
import { Fragment, memo, type ReactNode, useMemo, useState } from "react";
import { formatGarmentNumber, formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ActionsCell, LinkedRow } from "#ui/components/LinkedRow.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Below, ScreenLoading } from "#ui/components/Screen.tsx";
import { PageTable, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import type { ShelfStation, ShelfStationRow } from "#ui/db/shelves/shelf-station.ts";
import { GarmentStateBadge } from "#ui/features/order-actions/order-pieces.tsx";
import { ClearFilters } from "#ui/features/workshop/ClearFilters.tsx";
import { GarmentName, textOfName } from "#ui/features/workshop/GarmentName.tsx";
import { CustomerCell, DueDay, OverdueBadge, ROWS_PER_FRAME } from "#ui/features/workshop/lane-pieces.tsx";
import { groupByOrder, type OrderGroup } from "#ui/features/workshop/order-groups.ts";
import { OrderGroupHeader } from "#ui/features/workshop/OrderGroupHeader.tsx";
import { useWorkNotes } from "#ui/features/workshop/useWorkNotes.ts";
import { WorkNotes } from "#ui/features/workshop/WorkNotes.tsx";
import { useRowsInSteps, widestRows } from "#ui/hooks/useRowsInSteps.ts";
import type { ShelfRowActions } from "#ui/screens/shelves/useShelfActions.ts";
import type { ShelvesModel } from "#ui/screens/shelves/useShelves.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { garmentStateLabel } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

/**
 * The keys are also those of the station's lanes and counts, which are read as `station[lane]` and
 * `station.counts[lane]`, so they must be renamed together. `nothing` holds the title and then the
 * hint of an empty lane.
 */
const LANES = {
  toShelve: {
    id: "shelf-lane-to-shelve",
    icon: Inbox,
    heading: "shelvesLaneToShelve",
    nothing: ["shelvesNothingToShelve", "shelvesNothingToShelveHint"],
  },
  onShelf: {
    id: "shelf-lane-on-shelf",
    icon: Package,
    heading: "shelvesLaneOnShelf",
    nothing: ["shelvesNothingOnShelf", "shelvesNothingOnShelfHint"],
  },
} as const;

type Lane = keyof typeof LANES;

interface LanesProps {
  readonly model: ShelvesModel;
  readonly acts: ShelfRowActions;
}

export function Lanes({ model, acts }: LanesProps) {
  const { station } = model;
  // One sequence over both lanes, the upper one first, so that the steps fill the screen from the
  // top. It is rebuilt only when the station changes, because the notes and the filter below
  // depend on it.
  const inOrder = useMemo(() => (station ? [station.toShelve, station.onShelf].flatMap(gatherOrders) : []), [station]);
  // Whoever puts a garment away must know that something on it was still to be put right.
  const workNotes = useWorkNotes(useMemo(() => inOrder.map(({ garment }) => garment), [inOrder]));
  // A row is held back until the map has an entry for it. Drawn sooner, it would grow when its
  // notes arrive and push the rows below it down.
  const known = useMemo(() => inOrder.filter(({ id }) => workNotes.has(id)), [inOrder, workNotes]);
  // Holds the row objects and not their ids, so a lookup works only with the very objects of
  // `station`. A copy of a row would count as not shown.
  const shown = new Set(useRowsInSteps(known, idOf, ROWS_PER_FRAME));
  // The second lane first appears when the first is complete, which would push it down.
  const [hasBoth, showBoth] = useState(false);
  // Setting state while rendering makes React render again at once, and the test of `hasBoth`
  // keeps that from repeating. It is not set back, so the second lane stays when new rows come
  // into the first. An empty first lane counts as complete, but a station that has not loaded does
  // not.
  if (!hasBoth && station?.toShelve.every((row) => shown.has(row))) showBoth(true);
  return (
    <>
      <LaneSection lane="toShelve" {...{ model, acts, workNotes, shown }} />
      <Below isWaiting={!hasBoth}>
        <LaneSection lane="onShelf" {...{ model, acts, workNotes, shown }} />
      </Below>
    </>
  );
}

/**
 * Groups just as `LaneTable` does, so that the rows are released in the order in which they are
 * drawn.
 */
const gatherOrders = (lane: readonly ShelfStationRow[]) => groupByOrder(lane).flatMap((group) => group.rows);

interface LaneProps extends LanesProps {
  readonly lane: Lane;
  /**
   * By the id of the row. A row without an entry is one whose notes were not read yet.
   */
  readonly workNotes: ReadonlyMap<string, readonly WorkNote[]>;
  readonly shown: ReadonlySet<ShelfStationRow>;
}

function LaneSection({ lane, model, acts, workNotes, shown }: LaneProps) {
  const t = useStrings();
  const { station, brand, rack, filters } = model;
  const [isOpen, setOpen] = useState(true);
  // Only the lane of shelved garments can be narrowed to a bin. Without a chosen bin, or with one
  // that the rack does not have, the heading gets no summary.
  const bin = lane === "onShelf" ? rack?.bins.find(({ shelf }) => shelf.id === filters.binId) : undefined;
  return (
    <CollapsibleSection
      id={LANES[lane].id}
      heading={t[LANES[lane].heading]}
      count={station?.counts[lane]}
      summary={
        bin && (
          <>
            {t.shelvesLaneInBin} <Latin className="font-mono font-title text-foreground">{bin.label}</Latin>
          </>
        )
      }
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      {!station || !brand ? (
        <p className="late text-muted-foreground">{t.loading}</p>
      ) : (
        <div className="-m-group overflow-clip rounded-b-card">
          {station[lane].length === 0 ? (
            <NoRows {...{ lane, station, model }} />
          ) : (
            <LaneTable {...{ lane, brand, acts, workNotes, shown }} rows={station[lane]} />
          )}
        </div>
      )}
    </CollapsibleSection>
  );
}

interface NoRowsProps {
  readonly lane: Lane;
  readonly station: ShelfStation;
  readonly model: ShelvesModel;
}

/** One line high, so that the other lane stays in view. */
const EmptyLane = ({
  icon: Icon,
  title,
  hint,
  action,
}: {
  readonly icon: typeof Inbox;
  readonly title: string;
  readonly hint: string;
  readonly action?: ReactNode;
}) => (
  <div className="flex flex-wrap items-center gap-near px-group py-field">
    <Icon className="size-4 text-muted-foreground" />
    <span className="font-label">{title}</span>
    <span className="text-muted-foreground">{hint}</span>
    {action}
  </div>
);

/**
 * Gives the nearest reason for an empty lane. A scanned or typed ticket comes first, then filters,
 * and only without either is there really nothing to do.
 */
function NoRows({ lane, station, model }: NoRowsProps) {
  const t = useStrings();
  const { icon, nothing } = LANES[lane];
  if (station.ticket.kind !== "not_a_ticket") {
    // This lane is empty when the question comes up, so a row in the sum must be in the other
    // lane, and the hint can point there.
    const isListed = station.toShelve.length + station.onShelf.length > 0;
    const hint = isListed ? t.shelvesTicketOtherLaneHint : t.shelvesTicketSeeAboveHint;
    return <EmptyLane icon={icon} title={t.shelvesTicketNotInLane} hint={hint} />;
  }
  if (model.appliedCount > 0) {
    // Filters are the one cause that can be lifted from here, so only this case offers a button.
    const action = <ClearFilters list={model} />;
    return <EmptyLane icon={icon} title={t.shelvesNoMatch} hint={t.shelvesNoMatchHint} action={action} />;
  }
  return <EmptyLane icon={icon} title={t[nothing[0]]} hint={t[nothing[1]]} />;
}

interface RowsProps extends Pick<LaneProps, "lane" | "acts"> {
  readonly brand: Brand;
}

/**
 * Ticket, customer, work, due day, price and actions. The other lane has a seventh column for the
 * bin, but group headers appear only in this one. Change the number together with the table's
 * head.
 */
const TO_SHELVE_COLUMNS = 6;
/** In a narrow table the due day is under the ticket's number. */
const NOT_NARROW = "@max-4xl:hidden";

/**
 * Defined once, so that the hook gets the same function at every render.
 */
const idOf = ({ id }: ShelfStationRow) => id;

interface TableProps extends RowsProps, Pick<LaneProps, "workNotes" | "shown"> {
  readonly rows: readonly ShelfStationRow[];
}

function LaneTable({ rows, workNotes, shown, ...props }: TableProps) {
  const t = useStrings();
  const { lane, acts } = props;
  // The rows are there but none was released yet. An empty lane does not get this far, so this
  // cannot stay up for lack of rows.
  if (!rows.some((row) => shown.has(row))) return <ScreenLoading />;
  // A header is worth its line only if its button saves presses. Of three garments with one that
  // may be put away there is none, and with two there is one, whose button then takes just those
  // two.
  const hasHeader = (group: OrderGroup<ShelfStationRow>) =>
    lane === "toShelve" && group.rows.filter(acts.mayPutAway).length > 1;
  const groups = groupByOrder(rows);
  // Takes in every row under a header, also those that may not be put away.
  const grouped = new Set(groups.filter(hasHeader).flatMap((group) => group.rows));
  // These rows are drawn before their turn, marked with `isAhead`, so that the columns have their
  // width from the start and do not shift as more rows are released.
  const widest = widestRows(rows, (row) => textsOf(row, lane, grouped.has(row), t));
  return (
    <PageTable className="[&_:is(td,th)]:px-near [&_:is(td,th):first-child]:ps-group">
      <TableHeader>
        <TableRow>
          <TableHead>{t.garmentsColumnTicket}</TableHead>
          <TableHead>{t.garmentsColumnCustomer}</TableHead>
          <TableHead>{t.ordersColumnWork}</TableHead>
          {lane === "onShelf" && <TableHead>{t.garmentsColumnShelf}</TableHead>}
          <TableHead className={NOT_NARROW}>{t.garmentsColumnDue}</TableHead>
          <TableHead className={cn("text-right", NOT_NARROW)}>{t.garmentsColumnPrice}</TableHead>
          <TableHead>
            <span className="sr-only">{t.shelvesShelve}</span>
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {groups.map((group) => (
          <Fragment key={group.orderId}>
            {hasHeader(group) && group.rows.some((row) => shown.has(row)) && (
              <OrderGroupHeader
                group={group}
                columns={TO_SHELVE_COLUMNS}
                actions={
                  <Button
                    variant="outline"
                    size="sm"
                    aria-label={`${t.shelvesShelveAll} ${formatOrderNumber(group.order)}`}
                    onClick={() => acts.shelve(group.rows.filter(acts.mayPutAway))}
                  >
                    <Package />
                    {t.shelvesShelveAll}
                  </Button>
                }
              />
            )}
            {group.rows.map(
              (row) =>
                (shown.has(row) || widest.has(row)) && (
                  <Row
                    key={row.id}
                    row={row}
                    workNotes={workNotes.get(row.id)}
                    isGrouped={grouped.has(row)}
                    isAhead={!shown.has(row)}
                    {...props}
                  />
                ),
            )}
          </Fragment>
        ))}
      </TableBody>
    </PageTable>
  );
}

interface RowProps extends RowsProps {
  readonly row: ShelfStationRow;
  readonly workNotes: readonly WorkNote[] | undefined;
  /**
   * Whether the row stands under a header of its order.
   */
  readonly isGrouped: boolean;
  /**
   * Whether the row is drawn only for its width, before it was released.
   */
  readonly isAhead: boolean;
}

/** Waits for a bin after an artisan's work. */
const isBack = ({ garment: { status } }: ShelfStationRow): boolean =>
  status === "ready_for_delivery" || status === "returned_from_designer";

/**
 * The texts of a row whose length can set the width of a column. They have to follow what `Row`
 * draws, or the wrong rows are picked as the widest. Each text keeps its place in the list, which
 * is why a missing bin gives an empty text instead of leaving its entry out.
 */
const textsOf = (row: ShelfStationRow, lane: Lane, isGrouped: boolean, t: Strings): readonly string[] => [
  textOfName(
    row,
    [row.overdue && t.shelvesOverdue, lane === "toShelve" && isBack(row) && t.shelvesNeedsBin],
    isGrouped,
  ),
  garmentStateLabel(row.garment, t),
  row.binLabel ?? "",
  formatMoney(row.lineTotal),
  lane === "toShelve" ? t[putAwayLabel(row)] : "",
];

/**
 * A garment that is still with a designer is completed by the same action that shelves the others,
 * so only the wording differs. The button and the width measurement share this.
 */
const putAwayLabel = ({ garment }: ShelfStationRow) =>
  garment.status === "with_designer" ? "shelvesComplete" : "shelvesShelve";

/**
 * Each step renders the table again, and `memo` spares the rows that were drawn already. That
 * works only while the props keep their identity, so `acts`, `brand` and the notes must not be
 * built anew at each render.
 */
const Row = memo(function Row(props: RowProps) {
  const t = useStrings();
  const { row, lane, brand } = props;
  const { garment, order } = row;
  // Used in two places, under the ticket's number and in a column of its own. The styles hide one
  // of them, depending on the width of the table.
  const dueDay = <DueDay day={row.dueDate} overdue={row.overdue} brand={brand} />;
  return (
    <LinkedRow isGrouped={props.isGrouped} isAhead={props.isAhead}>
      <TableCell className="w-2/3">
        <GarmentName garment={garment} order={order} due={row.dueDate && <span className="@4xl:hidden">{dueDay}</span>}>
          {row.overdue && <OverdueBadge />}
          {lane === "toShelve" && isBack(row) && <Badge variant="info">{t.shelvesNeedsBin}</Badge>}
        </GarmentName>
        <WorkNotes notes={props.workNotes} brand={brand} />
      </TableCell>
      <CustomerCell name={order.customerName} />
      <TableCell>
        <GarmentStateBadge garment={garment} />
      </TableCell>
      {lane === "onShelf" && (
        <TableCell>
          <Latin className="font-mono text-lg font-title whitespace-nowrap">{row.binLabel ?? "—"}</Latin>
        </TableCell>
      )}
      <TableCell className={NOT_NARROW}>{dueDay}</TableCell>
      <TableCell className={cn("text-right", NOT_NARROW)}>
        <MoneyText money={row.lineTotal} />
      </TableCell>
      <ActionsCell>
        <RowActions {...props} />
      </ActionsCell>
    </LinkedRow>
  );
});

/**
 * The lane decides the choice: one button that puts the garment away, or up to three for a garment
 * that has a bin. Without the right to any of them the cell stays empty.
 */
function RowActions({ row, lane, acts }: RowProps) {
  const t = useStrings();
  const { garment } = row;
  // Goes into each button's spoken name, because the visible label is the same in many rows.
  const number = formatGarmentNumber(row);
  const button = (label: string, variant: ButtonProps["variant"], onClick: () => void) => (
    <Button variant={variant} size="sm" aria-label={`${label} ${number}`} onClick={onClick}>
      {label}
    </Button>
  );
  if (lane === "toShelve") {
    // `shelve` takes a list, as the button for a whole order uses it too, so a single row is
    // wrapped.
    return acts.mayPutAway(row) && button(t[putAwayLabel(row)], "default", () => acts.shelve([row]));
  }
  // Handing over hangs on a different right than moving and taking off, so a user may see one
  // without the others. Taking off needs just the garment's id, while the other two get the whole
  // row.
  return (
    <>
      {acts.mayDeliver && button(t.shelvesHandOver, "default", () => acts.handOver(row))}
      {acts.mayShelve && button(t.shelvesMove, "ghost", () => acts.move(row))}
      {acts.mayShelve && button(t.shelvesTakeOff, "ghost", () => acts.takeOff(garment.id))}
    </>
  );
}
