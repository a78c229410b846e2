/*
 * Draws garments as a table grouped by order, letting the rows appear in steps, and offers the
 * buttons that finish, pass on or take back a garment. `Lane` works out the groups, the notes and
 * the rows whose turn has come, and hands them to memoised rows. No button writes anything itself:
 * it passes a `StationAction` to `begin`, and whoever owns that function carries on.
 * `finishKindOf` decides which ending a row offers, for the row's own button as well as for the
 * button over a whole order. Without `rights` the same table shows each garment's state where the
 * buttons would be.
 */
import { Fragment, memo, useMemo } from "react";
import { formatGarmentNumber, formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import type { WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { ActionsCell, LinkedRow } from "#ui/components/LinkedRow.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import type { DeclineFacts } from "#ui/db/workshop/declines.ts";
import type { DesignerBoardRow } from "#ui/db/workshop/designer-board.ts";
import { GarmentStateBadge } from "#ui/features/order-actions/order-pieces.tsx";
import { GarmentName, textOfName } from "#ui/features/workshop/GarmentName.tsx";
import {
  CustomerCell,
  DueDay,
  HandBackReasons,
  HandedBackBadge,
  OverdueBadge,
  PieceCountText,
  ROWS_PER_FRAME,
  RushBadge,
} from "#ui/features/workshop/lane-pieces.tsx";
import { isRushPossible } from "#ui/features/workshop/LineAndTierChips.tsx";
import { groupByOrder, type OrderGroup } from "#ui/features/workshop/order-groups.ts";
import { OrderGroupHeader } from "#ui/features/workshop/OrderGroupHeader.tsx";
import { useWorkNotes } from "#ui/features/workshop/useWorkNotes.ts";
import { WorkNotes } from "#ui/features/workshop/WorkNotes.tsx";
import { useRowsInSteps, widestRows } from "#ui/hooks/useRowsInSteps.ts";
import { finishKindOf, type LaneRights, mayPassOn } from "#ui/screens/designers/row-offers.ts";
import type { StationAction } from "#ui/screens/designers/useDesignerStation.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { garmentStateLabel } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

interface Shared {
  readonly brand: Brand;
  /** Absent for garments that are not with an artisan: they show their status, and offer nothing. */
  readonly rights: LaneRights | undefined;
  readonly begin: (act: StationAction) => void;
}

interface LaneProps extends Shared {
  readonly rows: readonly DesignerBoardRow[];
  /**
   * Keyed by the row's id. While it is undefined, the rows are drawn without their handed-back
   * badge.
   */
  readonly declines: ReadonlyMap<string, DeclineFacts> | undefined;
}

/** In a narrow table the artisan's name is under the customer's. */
const NOT_NARROW = "@max-5xl:hidden";

/** Includes one column for either the status or the actions. */
const COLUMNS = 5;
/**
 * Defined outside the component, so that `useRowsInSteps` receives the same function on every
 * render.
 */
const idOf = ({ id }: DesignerBoardRow) => id;

/**
 * Memoised, so a caller should keep `rows`, `rights` and `begin` the same objects between renders;
 * a fresh object for any of them draws the lane again.
 */
export const Lane = memo(function Lane({ rows, declines, ...shared }: LaneProps) {
  const t = useStrings();
  const { brand, rights, begin } = shared;
  const groups = useMemo(() => groupByOrder(rows), [rows]);
  // The inner memo gives the hook a list of garments that changes only together with `rows`, and
  // not a new array on every render.
  const workNotes = useWorkNotes(useMemo(() => rows.map(({ garment }) => garment), [rows]));
  // Flattened from the groups, so the rows take their turns in the order in which they are drawn.
  // A row joins once the notes map has an entry for it, which keeps it from appearing first and
  // growing by its notes afterwards.
  const inOrder = useMemo(
    () => groups.flatMap((group) => group.rows).filter(({ id }) => workNotes.has(id)),
    [groups, workNotes],
  );
  // This set and the two below hold row objects, not ids. That works because the groups drawn
  // further down carry the very objects that were flattened into `inOrder`.
  const shown = new Set(useRowsInSteps(inOrder, idOf, ROWS_PER_FRAME));
  // An empty `rows` would end here too and look like loading, so a caller should mount a lane only
  // when it has at least one row.
  if (shown.size === 0) return <ScreenLoading />;
  // An order gets a header when it can be shelved as a whole: on the hand path, for a user who may
  // shelve, and with more than one garment in the lane. An order of three has one, an order of one
  // does not.
  const isGrouped = (group: OrderGroup<DesignerBoardRow>) =>
    rights?.path === "hand" && rights.mayShelve && group.rows.length > 1;
  const grouped = new Set(groups.filter(isGrouped).flatMap((group) => group.rows));
  // `widestRows` picks rows by the texts of their columns. Those rows are put in the table even
  // before their turn, marked with `isAhead`.
  const widest = widestRows(inOrder, (row) =>
    textsOf(row, { facts: declines?.get(row.id), isGrouped: grouped.has(row), brand, rights, t }),
  );
  return (
    <div className="@container overflow-hidden rounded-b-card *:max-h-144 *:overscroll-auto *:pb-tight *:[scrollbar-gutter:stable]">
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>{t.garmentsColumnTicket}</TableHead>
            <TableHead>{t.garmentsColumnCustomer}</TableHead>
            {!rights && <TableHead>{t.ordersColumnWork}</TableHead>}
            <TableHead className={NOT_NARROW}>{t.designArtisans}</TableHead>
            <TableHead className="text-right">{t.garmentsColumnPrice}</TableHead>
            {rights && (
              <TableHead>
                <span className="sr-only">{t.designGive}</span>
              </TableHead>
            )}
          </TableRow>
        </TableHeader>
        <TableBody>
          {groups.map((group) => {
            // Filtering the group keeps its order, so a row drawn ahead already stands in its
            // final place. Such rows do not bring the header along: it waits until at least one
            // row of the group has had its turn.
            const present = group.rows.filter((row) => shown.has(row) || widest.has(row));
            return (
              <Fragment key={group.orderId}>
                {rights && isGrouped(group) && present.some((row) => shown.has(row)) && (
                  <GroupHeader {...{ group, rights, begin }} />
                )}
                {present.map((row) => (
                  <LaneRow
                    key={row.id}
                    row={row}
                    facts={declines?.get(row.id)}
                    workNotes={workNotes.get(row.id)}
                    isGrouped={grouped.has(row)}
                    isAhead={!shown.has(row)}
                    {...shared}
                  />
                ))}
              </Fragment>
            );
          })}
        </TableBody>
      </Table>
    </div>
  );
});

interface RowActionContext extends Pick<Shared, "begin"> {
  readonly rights: LaneRights;
}

function GroupHeader({ group, rights, begin }: RowActionContext & { readonly group: OrderGroup<DesignerBoardRow> }) {
  const t = useStrings();
  // Taken from the whole group, including rows whose turn has not come yet. Garments with another
  // ending stay out: in an order of three dresses, one of which goes to a trial, the button counts
  // and shelves two. When none is left, the header stays but has no button.
  const rows = group.rows.filter((row) => finishKindOf(row, rights) === "shelve");
  const finishAll = rows.length > 0 && (
    <Button
      variant="outline"
      size="sm"
      className="scroll-my-12 gap-tight"
      onClick={() => begin({ kind: "shelve", rows })}
    >
      <PieceCountText rows={rows} /> · {t.designFinishAll}
      <span className="sr-only">{formatOrderNumber(group.order)}</span>
    </Button>
  );
  return <OrderGroupHeader group={group} columns={COLUMNS} actions={finishAll} />;
}

interface LaneRowProps extends Shared {
  readonly row: DesignerBoardRow;
  /**
   * Can be present with zero decliners, in which case the row has no handed-back badge.
   */
  readonly facts: DeclineFacts | undefined;
  readonly workNotes: readonly WorkNote[] | undefined;
  readonly isGrouped: boolean;
  readonly isAhead: boolean;
}

/**
 * Maps each ending to the key of its label in the string table. The row's button and the measured
 * texts both read it, so they cannot drift apart.
 */
const FINISH_LABELS = { shelve: "shelvesComplete", trial: "trialCompleteReady", cut: "designCuttingDone" } as const;

/**
 * Gives the texts that `widestRows` compares: the garment's name with its badges, the buttons or
 * the state, the artisan and the price. The conditions repeat those of `LaneRow` and `RowActions`,
 * so a badge or button added there belongs here too. The take-back label is left out because it
 * depends on `rights` alone and is therefore the same for every row of a lane.
 */
function textsOf(
  row: DesignerBoardRow,
  {
    facts,
    isGrouped,
    brand,
    rights,
    t,
  }: Pick<LaneRowProps, "facts" | "isGrouped" | "brand" | "rights"> & { readonly t: Strings },
): readonly string[] {
  const ending = rights && finishKindOf(row, rights);
  return [
    textOfName(
      row,
      [
        isLate(row) && t.shelvesOverdue,
        row.tier === "rush" && isRushPossible(brand) && t.orderTierRush,
        facts && facts.decliners > 0 && t.designHandedBack,
      ],
      isGrouped,
    ),
    rights
      ? `${ending ? t[FINISH_LABELS[ending]] : ""}${mayPassOn(row, rights) ? t.designReassign : ""}`
      : garmentStateLabel(row.garment, t),
    row.garment.designerName ?? "",
    formatMoney(row.lineTotal),
  ];
}

/** A scanned ticket also brings garments that have left the shop, and those are not late. */
const isLate = ({ overdue, garment }: DesignerBoardRow): boolean => overdue && isInShop(garment.status);

/**
 * `Lane` renders again for each step of rows, and the memo lets a row that is already drawn be
 * skipped. For that reason it receives its own facts, notes and two booleans, and not the maps and
 * sets they come from.
 */
const LaneRow = memo(function LaneRow(props: LaneRowProps) {
  const { row, facts, workNotes, isGrouped, isAhead, brand, rights, begin } = props;
  const { garment, order, dueDate } = row;
  const overdue = isLate(row);
  return (
    <LinkedRow {...{ isGrouped, isAhead }}>
      <TableCell className="w-2/3">
        <GarmentName
          garment={garment}
          order={order}
          due={dueDate && <DueDay day={dueDate} overdue={overdue} brand={brand} />}
        >
          {overdue && <OverdueBadge />}
          {row.tier === "rush" && isRushPossible(brand) && <RushBadge />}
          {facts && facts.decliners > 0 && <HandedBackBadge decliners={facts.decliners} />}
        </GarmentName>
        <HandBackReasons reasons={facts?.reasons} />
        <WorkNotes notes={workNotes} brand={brand} />
      </TableCell>
      <CustomerCell name={order.customerName}>
        {garment.designerName && (
          <bdi className="name-fit text-xs text-muted-foreground @5xl:hidden">{garment.designerName}</bdi>
        )}
      </CustomerCell>
      {!rights && (
        <TableCell>
          <GarmentStateBadge garment={garment} />
        </TableCell>
      )}
      <TableCell className={NOT_NARROW}>
        <bdi className="name-fit max-w-36">{garment.designerName || "—"}</bdi>
      </TableCell>
      <TableCell className="text-right">
        <MoneyText money={row.lineTotal} />
      </TableCell>
      {rights && <RowActions {...{ row, rights, begin }} />}
    </LinkedRow>
  );
});

/**
 * Puts the buttons in order of weight: the ending first, then passing on, then taking back. A row
 * without an ending therefore leads with passing on, if that is allowed.
 */
function RowActions({ row, rights, begin }: RowActionContext & { readonly row: DesignerBoardRow }) {
  const t = useStrings();
  const ending = finishKindOf(row, rights);
  const number = formatGarmentNumber(row);
  // The same label stands on many rows, so the accessible name adds the garment's number, as in "…
  // T1-0001-2".
  const button = (label: string, act: StationAction, variant?: ButtonProps["variant"]) => (
    <Button size="sm" variant={variant} aria-label={`${label} ${number}`} onClick={() => begin(act)}>
      {label}
    </Button>
  );
  // A shelved row starts a batch of one, the same action that the order's header starts with
  // several. The endings "trial" and "cut" both start "finish", and the dialog for that action
  // works out again which of the two it is.
  return (
    <ActionsCell>
      {ending &&
        button(
          t[FINISH_LABELS[ending]],
          ending === "shelve" ? { kind: "shelve", rows: [row] } : { kind: "finish", row },
        )}
      {mayPassOn(row, rights) && button(t.designReassign, { kind: "reassign", row }, "ghost")}
      {rights.mayAssign && button(t.designTakeBack, { kind: "take_back", row }, "destructive")}
    </ActionsCell>
  );
}
