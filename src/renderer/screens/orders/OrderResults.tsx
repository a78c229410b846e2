import ReceiptText from "lucide-react/icons/receipt-text";
import { memo } from "react";
import { Link } from "react-router";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { Figure, Figures } from "#ui/components/FilterBar.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { type AmountSign, MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { longestOf, PageTable, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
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
import { useRowsInSteps } from "#ui/hooks/useRowsInSteps.ts";
import type { OrdersModel } from "#ui/screens/orders/useOrdersScreen.ts";
import { WorkBreakdown, type WorkBreakdownProps } from "#ui/screens/orders/WorkBreakdown.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { orderStatusLabel, paymentStatusLabel } from "#ui/strings/statuses.ts";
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
  const widest = (textOf: (row: OrderListRow) => string) => longestOf(rows.map(textOf));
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
              <TableHead
                widest={
                  <span className="text-xs font-text">
                    {widest(({ totals: { computedCancelledDetailCount: n } }) =>
                      n > 0 ? `${n} ${t.ordersGarmentsCancelled}` : "",
                    )}
                  </span>
                }
              >
                {t.ordersColumnGarments}
              </TableHead>
              <TableHead widest={<Badge>{widest(({ status }) => orderStatusLabel(status, t))}</Badge>}>
                {t.ordersColumnWork}
              </TableHead>
              <TableHead
                widest={<Badge>{widest(({ totals }) => paymentStatusLabel(totals.computedPaymentStatus, t))}</Badge>}
              >
                {t.ordersColumnPayment}
              </TableHead>
              <TableHead className={NOT_NARROW} widest={widest(({ totals }) => amountText(totals.computedGrossTotal))}>
                {t.ordersColumnSubtotal}
              </TableHead>
              <TableHead
                className={WIDE_ONLY}
                widest={widest(({ totals }) => amountText(totals.computedDiscountTotal))}
              >
                {t.ordersColumnDiscount}
              </TableHead>
              <TableHead className={NOT_NARROW} widest={widest(({ totals }) => amountText(totals.computedAmountPaid))}>
                {t.ordersColumnPaid}
              </TableHead>
              <TableHead className="text-right" widest={widest(({ totals }) => amountText(totals.computedBalanceDue))}>
                {t.ordersColumnBalance}
              </TableHead>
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
  return useRowsInSteps(rows, idOf, ROWS_PER_FRAME).map((row) => <OrderRow key={row.id} row={row} {...dating} />);
}

const OrderRow = memo(function OrderRow({
  row: { order, status, totals },
  brand,
  zone,
}: DateContext & { readonly row: OrderListRow }) {
  const t = useStrings();
  const {
    computedDetailCount: active,
    computedCancelledDetailCount: cancelled,
    computedDiscountTotal: discount,
    computedOverpaidAmount: overpaid,
  } = totals;
  return (
    <TableRow className={cn("relative focus-within:bg-selected", status === "cancelled" && "text-muted-foreground")}>
      <TableCell>
        <Link to={ticketHref(order.id)} className="scroll-my-12 font-title after:absolute after:inset-0">
          <OrderNumber order={order} />
        </Link>
      </TableCell>
      <TableCell className="w-full max-w-0 min-w-28 *:truncate">
        <p>
          <bdi>{order.customerName}</bdi>
        </p>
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
    </TableRow>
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
