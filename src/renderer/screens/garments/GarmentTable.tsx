import { memo } from "react";
import { measurementStyleFor } from "#shared/business/customers/measurements.ts";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import { isFaultFix } from "#shared/business/workshop/assignment.ts";
import { canSizeOrderDetail } from "#shared/business/workshop/garment-status.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { LinkedRow } from "#ui/components/LinkedRow.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { PageTable, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import type { DeclineFacts } from "#ui/db/workshop/declines.ts";
import type { GarmentListRow } from "#ui/db/workshop/garment-list.ts";
import { GarmentStateBadge } from "#ui/features/order-actions/order-pieces.tsx";
import { GarmentName, textOfName } from "#ui/features/workshop/GarmentName.tsx";
import {
  DueDay,
  HandBackReasons,
  HandedBackBadge,
  ROWS_PER_FRAME,
  RushBadge,
} from "#ui/features/workshop/lane-pieces.tsx";
import { isRushPossible } from "#ui/features/workshop/LineAndTierChips.tsx";
import { useRowsInSteps, widestRows } from "#ui/hooks/useRowsInSteps.ts";
import { isInPool, isRoutable, nextRolesOf, offersRecut } from "#ui/screens/garments/garment-offers.ts";
import type { RowActions } from "#ui/screens/garments/useGarmentActions.ts";
import { useSession } from "#ui/session/session-value.ts";
import { businessLineLabel, giveActionLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { garmentStateLabel } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatMoney } from "#ui/utils/amounts.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";
import { fieldValues } from "#ui/utils/garment-description.ts";

interface TableTerms {
  readonly brand: Brand;
  readonly zone: TradingZone | undefined;
  readonly isPulling: boolean;
  readonly isPoolUnattended: boolean;
  readonly actions: RowActions;
}

interface Rights {
  readonly mayAssign: boolean;
  /** To measure a garment, and to take it out of the pool. */
  readonly mayUpdate: boolean;
}

interface GarmentTableProps extends TableTerms {
  readonly rows: readonly GarmentListRow[];
  readonly declines: ReadonlyMap<string, DeclineFacts> | undefined;
  readonly selection: ReadonlySet<string>;
}

// By the width of the table, not of the window: the navigation beside it can be open or closed.
const WIDE_ONLY = "@max-[88rem]:hidden";
const NARROW_ONLY = "@min-[88rem]:hidden";
const LARGE_ONLY = "@max-[66rem]:hidden";

const idOf = ({ id }: GarmentListRow) => id;

export const GarmentTable = memo(function GarmentTable({ rows, declines, selection, ...terms }: GarmentTableProps) {
  const t = useStrings();
  const { can } = useSession();
  const shared = { ...terms, mayAssign: can("work.assign"), mayUpdate: can("order.update") };
  const shown = new Set(useRowsInSteps(rows, idOf, ROWS_PER_FRAME));
  const widest = widestRows(rows, (row) => textsOf(row, { facts: declines?.get(row.id), ...shared }, t));
  const screenReaderHead = (label: string) => (
    <TableHead>
      <span className="sr-only">{label}</span>
    </TableHead>
  );
  return (
    <div className="overflow-clip rounded-card border bg-card *:pb-tight [&_:is(td,th)]:px-near">
      <PageTable>
        <TableHeader>
          <TableRow>
            {shared.mayAssign && screenReaderHead(t.designGiveAll)}
            <TableHead>{t.garmentsColumnTicket}</TableHead>
            <TableHead>{t.garmentsColumnCustomer}</TableHead>
            <TableHead className={WIDE_ONLY}>{t.garmentsColumnGarment}</TableHead>
            <TableHead>{t.ordersColumnWork}</TableHead>
            <TableHead className={WIDE_ONLY}>{t.garmentsColumnDesigner}</TableHead>
            <TableHead className={WIDE_ONLY}>{t.garmentsColumnShelf}</TableHead>
            <TableHead className={LARGE_ONLY}>{t.garmentsColumnDue}</TableHead>
            <TableHead className={LARGE_ONLY}>{t.garmentsColumnTaken}</TableHead>
            <TableHead className="text-right">{t.garmentsColumnPrice}</TableHead>
            {screenReaderHead(t.garmentsSize)}
          </TableRow>
        </TableHeader>
        <TableBody>
          {rows.map(
            (row) =>
              (shown.has(row) || widest.has(row)) && (
                <GarmentRow
                  key={row.id}
                  row={row}
                  facts={declines?.get(row.id)}
                  isTicked={selection.has(row.id)}
                  isAhead={!shown.has(row)}
                  {...shared}
                />
              ),
          )}
        </TableBody>
      </PageTable>
    </div>
  );
});

interface GarmentRowProps extends TableTerms, Rights {
  readonly row: GarmentListRow;
  readonly facts: DeclineFacts | undefined;
  readonly isTicked: boolean;
  readonly isAhead: boolean;
}

function textsOf(
  row: GarmentListRow,
  { facts, brand, ...rights }: Pick<GarmentRowProps, "facts" | "brand" | keyof Rights>,
  t: Strings,
): readonly string[] {
  const { size, ...others } = buttonLabels(row, brand, rights, t);
  return [
    textOfName(row, [
      row.tier === "rush" && isRushPossible(brand) && t.orderTierRush,
      facts && facts.decliners > 0 && t.designHandedBack,
    ]),
    garmentStateLabel(row.garment, t),
    row.garment.designerName ?? "",
    formatMoney(row.lineTotal),
    `${size ?? ""}${longestOf(Object.values(others).map((label) => label ?? ""))}`,
  ];
}

const longestOf = (texts: readonly string[]): string =>
  texts.reduce((longest, text) => (text.length > longest.length ? text : longest), "");

/** Absent where the row has no such button. */
function buttonLabels(row: GarmentListRow, brand: Brand, { mayAssign, mayUpdate }: Rights, t: Strings) {
  const { garment } = row;
  return {
    size: mayUpdate && canSizeOrderDetail(garment.status) ? t.garmentsSize : undefined,
    takeOut: mayUpdate && isInPool(garment) ? t.garmentsTakeOutOfPool : undefined,
    give:
      mayAssign && isRoutable(row, brand)
        ? giveActionLabel(nextRolesOf(row, brand), isFaultFix(garment), t)
        : undefined,
    recut: mayAssign && offersRecut(garment) ? t.faultRecutAction : undefined,
  };
}

const GarmentRow = memo(function GarmentRow(props: GarmentRowProps) {
  const t = useStrings();
  const { row, facts, isTicked, isAhead, brand, zone, mayAssign, isPoolUnattended, actions } = props;
  const { garment, order } = row;
  const stuckText =
    isPoolUnattended && isInPool(garment) ? t.designPoolUnattended : facts?.quarantined && t.designQuarantined;
  const dueDay = <DueDay day={row.dueDate} brand={brand} />;
  return (
    <LinkedRow isAhead={isAhead} data-state={isTicked ? "selected" : undefined}>
      {mayAssign && (
        <TableCell className="w-0">
          <Checkbox
            className="z-1 mx-tight scroll-my-12 align-middle"
            aria-label={`${t.designGive} ${formatGarmentNumber(row)}`}
            checked={isTicked}
            onCheckedChange={() => actions.toggle(garment.id)}
          />
        </TableCell>
      )}
      <TableCell className="w-1/2 @min-[88rem]:w-1/3">
        <GarmentName
          garment={garment}
          order={order}
          due={row.dueDate && <span className="@min-[66rem]:hidden">{dueDay}</span>}
        >
          {row.tier === "rush" && isRushPossible(brand) && <RushBadge />}
          {facts && facts.decliners > 0 && <HandedBackBadge decliners={facts.decliners} />}
        </GarmentName>
        {stuckText && <p className="min-w-36 text-xs font-label text-warning">{stuckText}</p>}
        <HandBackReasons reasons={facts?.reasons} />
      </TableCell>
      <TableCell className="w-1/2 max-w-0 min-w-28 *:truncate @min-[88rem]:w-1/6">
        <bdi className="name-fit">{order.customerName}</bdi>
        <p className={cn("text-xs text-muted-foreground", NARROW_ONLY)}>{businessLineLabel(order.businessLine, t)}</p>
      </TableCell>
      <TableCell className={cn("w-1/2 max-w-0 min-w-40 text-xs text-muted-foreground", WIDE_ONLY)}>
        <bdi className="name-fit">{specificationOf(garment, brand)}</bdi>
      </TableCell>
      <TableCell>
        <GarmentStateBadge garment={garment} />
        <Whereabouts row={row} />
      </TableCell>
      <TableCell className={cn("max-w-48", WIDE_ONLY)}>
        <bdi className="name-fit">{garment.designerName || "—"}</bdi>
      </TableCell>
      <TableCell className={WIDE_ONLY}>
        <Latin className="font-mono">{row.shelfLabel ?? "—"}</Latin>
      </TableCell>
      <TableCell className={LARGE_ONLY}>{dueDay}</TableCell>
      <TableCell className={cn("whitespace-nowrap text-muted-foreground", LARGE_ONLY)}>
        <Latin>{dayIn(brand, zone, garment.createdAt)}</Latin>
      </TableCell>
      <TableCell className="text-right">
        <MoneyText money={row.lineTotal} className={cn(garment.status === "cancelled" && "line-through")} />
        {garment.quantity > 1 && (
          <p className="text-xs whitespace-nowrap text-muted-foreground">
            <Latin>
              {formatNumber(garment.quantity)} × {formatMoney(garment.unitAmount, { symbol: false })}
            </Latin>
          </p>
        )}
      </TableCell>
      <RowButtons {...props} />
    </LinkedRow>
  );
});

/** Replaces the artisan and shelf columns where they do not fit. */
function Whereabouts({ row: { garment, shelfLabel } }: Pick<GarmentRowProps, "row">) {
  const place = shelfLabel ?? (garment.status === "with_designer" && garment.designerName);
  return (
    place && (
      <p className={cn("max-w-32 text-xs text-muted-foreground @min-[60rem]:w-max", NARROW_ONLY)}>
        <bdi>{place}</bdi>
      </p>
    )
  );
}

function RowButtons({ row, brand, isPulling, actions, ...rights }: GarmentRowProps) {
  const t = useStrings();
  const { garment } = row;
  const button = (
    label: string,
    onClick: () => void,
    props: Pick<ButtonProps, "variant" | "size" | "disabled" | "className">,
  ) => (
    <Button size="sm" aria-label={`${label} ${formatGarmentNumber(row)}`} onClick={onClick} {...props}>
      {label}
    </Button>
  );
  const { size, takeOut, give, recut } = buttonLabels(row, brand, rights, t);
  return (
    <TableCell className="w-0">
      <div className="flex items-center gap-near *:scroll-my-12 @max-[54rem]:flex-col @max-[54rem]:items-stretch">
        {size && button(size, () => actions.size(row), { variant: "outline" })}
        {/* The rarer action is under the usual one, because three would not fit side by side on a counter's screen. */}
        <div className="grid flex-1 justify-items-center gap-tight *:first:w-full *:nth-2:after:inset-0 empty:hidden">
          {takeOut &&
            button(takeOut, () => void actions.takeOut(row), {
              ...SECONDARY_BUTTON,
              disabled: isPulling,
            })}
          {give && button(give, () => actions.give([row]), { variant: isFaultFix(garment) ? "outline" : "default" })}
          {recut && button(recut, () => actions.give([row], true), SECONDARY_BUTTON)}
        </div>
      </div>
    </TableCell>
  );
}

const SECONDARY_BUTTON = { variant: "link", size: "xs", className: "text-muted-foreground" } as const;

/** The garment's answers on one line, without their labels. */
const specificationOf = ({ appliedAttributes }: OrderDetail, { countryCode }: Pick<Brand, "countryCode">): string =>
  appliedAttributes
    .map(({ fields }) =>
      fields.map((field) => fieldValues(field, measurementStyleFor(countryCode)).join(" + ")).join(" "),
    )
    .filter(Boolean)
    .join(" · ");
