import ReceiptText from "lucide-react/icons/receipt-text";
import { memo } from "react";
import { Link } from "react-router";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { cn } from "#ui/components/cn.ts";
import { Figure, Figures } from "#ui/components/FilterBar.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { LinkedRow, ROW_LINK } from "#ui/components/LinkedRow.tsx";
import { type AmountSign, MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { PageTable, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import type { OrderList, OrderListRow } from "#ui/db/orders/order-list.ts";
import {
  NoOrders,
  OrderStatusBadge,
  PaymentStatusBadge,
  OrderNumber,
} from "#ui/features/order-actions/order-pieces.tsx";
import { ticketHref } from "#ui/features/ticket-lookup/garment-mark.ts";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { useOrdersListSummaryGroups } from "#ui/hooks/order-form.ts";
import { useRowsInSteps, widestRows } from "#ui/hooks/useRowsInSteps.ts";
import type { OrdersModel } from "#ui/screens/orders/useOrdersScreen.ts";
import { WorkBreakdown, type WorkBreakdownProps } from "#ui/screens/orders/WorkBreakdown.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { orderStatusLabel, paymentStatusLabel } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatMoney } from "#ui/utils/amounts.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";

export function OrderResults({ model }: { readonly model: OrdersModel }) {
  const t = useStrings();
  const { list, brand, zone } = model;
  const summaryGroups = useOrdersListSummaryGroups();
  if (!list || !brand) return <ScreenLoading />;
  if (list.rows.length > 0) return <Listed {...{ list, summaryGroups, brand, zone }} />;
  if (list.ticket.kind !== "not_a_ticket") {
    return (
      <TicketLookupNotice
        lookup={list.ticket}
        level="order"
        icon={ReceiptText}
        framed={false}
        filtered={model.hasOtherFilters}
        onClearOtherFilters={model.clearOthers}
        openTicket={{}}
      />
    );
  }
  if (!list.isFiltered) return <NoOrders title={t.ordersEmpty} hint={t.ordersEmptyHint} />;
  return <NoOrders title={t.ordersNoMatch} hint={list.capped ? t.ordersMayBeMore : t.ordersNoMatchHint} />;
}

interface DateContext {
  readonly brand: Brand;
  readonly zone: TradingZone | undefined;
}

// By the width of the table, not of the window: the navigation beside it can be open or closed.
const WIDE_ONLY = "text-right @max-5xl:hidden";
const NOT_NARROW = "text-right @max-4xl:hidden";

interface ListedProps extends DateContext, Pick<WorkBreakdownProps, "summaryGroups"> {
  readonly list: OrderList;
}

const Listed = memo(function Listed({ list, summaryGroups, brand, zone }: ListedProps) {
  const t = useStrings();
  const { rows, summary, capped } = list;
  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-x-group">
        <Figures note={capped && t.ordersSummaryCapped}>
          <Figure label={t.ordersSummaryOrders} value={formatNumber(summary.orderCount)} />
          <Figure label={t.ordersColumnSubtotal} value={<MoneyText money={summary.total} />} />
          <Figure label={t.ordersColumnDiscount} value={<MoneyText money={summary.discount} />} />
          <Figure label={t.ordersColumnPaid} value={<MoneyText money={summary.paid} />} />
          <Figure label={t.ordersColumnBalance} value={<MoneyText money={summary.due} />} emphasis />
          {summary.toRefund.amount > 0 && (
            <Figure label={t.orderOverpaid} value={<MoneyText money={summary.toRefund} />} />
          )}
        </Figures>
        <WorkBreakdown rows={rows} summaryGroups={summaryGroups} />
      </div>
      <div className="overflow-clip rounded-card border bg-card [&_:is(td,th)]:px-near">
        <PageTable>
          <TableHeader>
            <TableRow>
              <TableHead>{t.ordersColumnTicket}</TableHead>
              <TableHead>{t.ordersColumnCustomer}</TableHead>
              <TableHead>{t.ordersColumnGarments}</TableHead>
              <TableHead>{t.ordersColumnWork}</TableHead>
              <TableHead>{t.ordersColumnPayment}</TableHead>
              <TableHead className={NOT_NARROW}>{t.ordersColumnSubtotal}</TableHead>
              <TableHead className={WIDE_ONLY}>{t.ordersColumnDiscount}</TableHead>
              <TableHead className={NOT_NARROW}>{t.ordersColumnPaid}</TableHead>
              <TableHead className="text-right">{t.ordersColumnBalance}</TableHead>
              <TableHead>{t.ordersColumnTaken}</TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            <OrderRows {...{ rows, brand, zone }} />
          </TableBody>
        </PageTable>
      </div>
      {capped && <p className="text-center text-xs text-muted-foreground">{t.ordersTruncated}</p>}
    </>
  );
});

/** As many as fit under the filters and the sums. */
const ROWS_PER_FRAME = 8;

const idOf = ({ id }: OrderListRow) => id;

function OrderRows({ rows, ...dating }: DateContext & Pick<OrderList, "rows">) {
  const t = useStrings();
  const shown = new Set(useRowsInSteps(rows, idOf, ROWS_PER_FRAME));
  const widest = widestRows(rows, (row) => textsOf(row, t));
  return rows.map(
    (row) =>
      (shown.has(row) || widest.has(row)) && <OrderRow key={row.id} row={row} isAhead={!shown.has(row)} {...dating} />,
  );
}

function textsOf({ status, totals }: OrderListRow, t: Strings): readonly string[] {
  const { computedCancelledDetailCount: cancelled, computedOverpaidAmount: overpaid } = totals;
  return [
    cancelled > 0 ? `${cancelled}` : "",
    orderStatusLabel(status, t),
    overpaid.amount > 0 ? t.orderOverpaid : paymentStatusLabel(totals.computedPaymentStatus, t),
    amountText(totals.computedGrossTotal),
    amountText(totals.computedDiscountTotal),
    amountText(totals.computedAmountPaid),
    overpaid.amount > 0 ? `−${amountText(overpaid)}` : amountText(totals.computedBalanceDue),
  ];
}

const OrderRow = memo(function OrderRow({
  row: { order, status, totals },
  isAhead,
  brand,
  zone,
}: DateContext & { readonly row: OrderListRow; readonly isAhead: boolean }) {
  const t = useStrings();
  const {
    computedDetailCount: active,
    computedCancelledDetailCount: cancelled,
    computedDiscountTotal: discount,
    computedOverpaidAmount: overpaid,
  } = totals;
  return (
    <LinkedRow isAhead={isAhead} className={cn(status === "cancelled" && "text-muted-foreground")}>
      <TableCell>
        <Link to={ticketHref(order.id)} className={ROW_LINK}>
          <OrderNumber order={order} />
        </Link>
      </TableCell>
      <TableCell className="w-full max-w-0 min-w-28 *:truncate">
        <bdi className="name-fit">{order.customerName}</bdi>
        <p className="text-xs text-muted-foreground">
          <Latin>{order.customerPhone}</Latin>
        </p>
      </TableCell>
      <TableCell className="whitespace-nowrap">
        <Latin>{active}</Latin>
        {cancelled > 0 && (
          <>
            {` ${t.ordersGarmentsActive}`}
            <p className="text-xs text-muted-foreground">
              <Latin>{cancelled}</Latin> {t.ordersGarmentsCancelled}
            </p>
          </>
        )}
      </TableCell>
      <TableCell>
        <OrderStatusBadge status={status} />
      </TableCell>
      <TableCell>
        <PaymentStatusBadge totals={totals} />
      </TableCell>
      <TableCell className={NOT_NARROW}>
        <Amount money={totals.computedGrossTotal} />
        {discount.amount > 0 && (
          <p className="text-xs text-muted-foreground @5xl:hidden">
            <Amount money={discount} sign="−" />
          </p>
        )}
      </TableCell>
      <TableCell className={WIDE_ONLY}>{discount.amount === 0 ? "—" : <Amount money={discount} />}</TableCell>
      <TableCell className={NOT_NARROW}>
        <Amount money={totals.computedAmountPaid} />
      </TableCell>
      <TableCell className="text-right font-title">
        {overpaid.amount > 0 ? <Amount money={overpaid} sign="−" /> : <Amount money={totals.computedBalanceDue} />}
      </TableCell>
      <TableCell className="whitespace-nowrap">
        <Latin>{dayIn(brand, zone, order.createdAt)}</Latin>
      </TableCell>
    </LinkedRow>
  );
});

/** Without the currency, which the figures above name: four of them in a row leave no room for the customer. */
const amountText = (money: Money): string => formatMoney(money, { symbol: false });

const Amount = ({ money, sign }: { readonly money: Money; readonly sign?: AmountSign }) => (
  <Latin>
    {sign}
    {amountText(money)}
  </Latin>
);
