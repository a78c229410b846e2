import PackageCheck from "lucide-react/icons/package-check";
import { type ReactNode, useState } from "react";
import { Link } from "react-router";
import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { ORDER_PAYMENT_STATUSES } from "#shared/constants/catalogue.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterChips } from "#ui/components/FilterChips.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { CustomerRecord } from "#ui/db/customers/record.ts";
import {
  GarmentStateBadge,
  OrderStatusBadge,
  ShelfBadge,
  OrderNumber,
} from "#ui/features/order-actions/order-pieces.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { type Column, PagedSection } from "#ui/screens/customers/PagedSection.tsx";
import type { CustomerHistoryModel } from "#ui/screens/customers/useCustomerRecord.ts";
import { businessLineLabel, paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { paymentStatusLabel } from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { dayIn, dayText } from "#ui/utils/brand-dates.ts";

/** The customer's standing, garments in the shop, orders and payments at this branch. */
export function CustomerHistory({ record, readFailure, brand, zone, range, setRange }: CustomerHistoryModel) {
  const t = useStrings();
  const [statuses, setStatuses] = useState<readonly string[]>([]);
  const day = (instant: string) => <Latin>{dayIn(brand, zone, instant)}</Latin>;
  const orders = record?.history.filter(
    ({ totals }) => statuses.length === 0 || statuses.includes(totals.computedPaymentStatus),
  );
  const period = `${range?.from} ${range?.to}`;

  function clear() {
    setRange(undefined);
    setStatuses([]);
  }

  return (
    <>
      <Figures record={record} day={day} />
      <ErrorRegion error={readFailure} />
      {!readFailure && (
        <PagedSection
          title={t.customerInShopHeading}
          hint={t.customerInShopLive}
          empty={t.customerInShopEmpty}
          emptyIcon={<PackageCheck className="size-4" />}
          rows={record?.inShop}
          idOf={({ garment }) => garment.id}
          columns={inShopColumns(t, brand)}
        />
      )}
      <FilterBar appliedCount={Number(range !== undefined) + Number(statuses.length > 0)} onClear={clear}>
        <div className="self-center">
          <FilterDateRange
            label={t.customerRecordRange}
            value={range}
            onChange={setRange}
            calendarSystem={brand.calendarSystem}
            countryCode={brand.countryCode}
            zone={zone}
          />
        </div>
        <FilterChips
          label={t.ordersColumnPayment}
          options={ORDER_PAYMENT_STATUSES.map((value) => ({ value, label: paymentStatusLabel(value, t) }))}
          value={statuses}
          onChange={setStatuses}
        />
      </FilterBar>
      {!readFailure && (
        <>
          <PagedSection
            key={`orders ${period} ${statuses.join()}`}
            title={t.customerOrdersHeading}
            empty={statuses.length > 0 ? t.customerOrdersNoMatch : t.customerOrdersEmpty}
            rows={orders}
            idOf={({ order }) => order.id}
            columns={historyColumns(t, day)}
          />
          <PagedSection
            key={`payments ${period}`}
            title={t.customerReceiptsHeading}
            empty={t.customerReceiptsEmpty}
            rows={record?.receipts}
            idOf={({ payment }) => payment.id}
            columns={receiptColumns(t, day)}
          />
        </>
      )}
    </>
  );
}

type Day = (instant: string) => ReactNode;
type ColumnsOf<List extends "inShop" | "history" | "receipts"> = readonly Column<CustomerRecord[List][number]>[];

const NOT_NARROW = "max-md:hidden";

function Figures({ record, day }: { readonly record: CustomerRecord | undefined; readonly day: Day }) {
  const t = useStrings();
  const standing = record?.standing;
  return (
    <section className="grid gap-near">
      <div className="grid grid-cols-3 gap-field">
        <Fact label={t.customerVisits} value={standing ? <Latin>{formatNumber(standing.orderCount)}</Latin> : "—"} />
        <Fact label={t.customerStillOwed} value={standing ? <MoneyText money={standing.balanceDue} /> : "—"} />
        <Fact label={t.customerLastVisit} value={standing?.lastOrderDate ? day(standing.lastOrderDate) : "—"} />
      </div>
      <p className="text-xs text-muted-foreground">
        {t.customerStandingBranchOnly}
        <span aria-hidden> · </span>
        {t.customerBalanceNote}
      </p>
      {record?.atCeiling && <p className="text-xs text-warning">{t.customerHistoryCapped}</p>}
    </section>
  );
}

const Ticket = ({ order, garment }: { readonly order: Order; readonly garment?: OrderDetail }) => (
  <Link to={pathTo(ROUTES.orderSummary, { orderId: order.id })} className="text-primary underline underline-offset-4">
    <OrderNumber order={order} garment={garment} />
  </Link>
);

const inShopColumns = (t: Strings, brand: Brand): ColumnsOf<"inShop"> => [
  { heading: t.garmentsColumnTicket, cell: ({ order, garment }) => <Ticket order={order} garment={garment} /> },
  { heading: t.ordersColumnWork, cell: ({ garment }) => <GarmentStateBadge garment={garment} /> },
  {
    heading: t.garmentsColumnShelf,
    className: NOT_NARROW,
    cell({ garment, shelfLabel }) {
      if (shelfLabel) return <ShelfBadge label={shelfLabel} />;
      if (garment.shelfId) return <span className="text-muted-foreground">{t.customerBinUnknown}</span>;
      return <bdi>{garment.designerName || "—"}</bdi>;
    },
  },
  {
    heading: t.garmentsColumnDue,
    className: NOT_NARROW,
    cell: ({ dueDate }) => <Latin>{dueDate ? dayText(dueDate, brand) : "—"}</Latin>,
  },
];

const historyColumns = (t: Strings, day: Day): ColumnsOf<"history"> => [
  { heading: t.ordersColumnTaken, cell: ({ order }) => day(order.createdAt) },
  {
    heading: t.ordersColumnTicket,
    cell: ({ order }) => (
      <>
        <Ticket order={order} />
        <p className="text-xs text-muted-foreground md:hidden">{businessLineLabel(order.businessLine, t)}</p>
      </>
    ),
  },
  { heading: t.ordersColumnGarments, className: NOT_NARROW, cell: ({ garmentCount }) => <Latin>{garmentCount}</Latin> },
  { heading: t.ordersColumnWork, cell: ({ status }) => <OrderStatusBadge status={status} /> },
  {
    heading: t.ordersColumnTotal,
    className: "text-right max-lg:hidden",
    cell: ({ totals }) => <MoneyText money={totals.computedTotal} />,
  },
  {
    heading: t.ordersColumnBalance,
    className: "text-right",
    cell: ({ totals }) => <MoneyText money={totals.computedBalanceDue} />,
  },
];

const receiptColumns = (t: Strings, day: Day): ColumnsOf<"receipts"> => [
  { heading: t.ordersColumnTaken, cell: ({ payment }) => day(payment.paidAt) },
  {
    heading: t.customerColumnReceipt,
    cell: ({ payment }) => (
      <>
        <Latin className="font-mono">{formatReceiptNumber(payment)}</Latin>{" "}
        {payment.cancelledAt && <Badge variant="destructive">{t.paymentVoidedBadge}</Badge>}
      </>
    ),
  },
  {
    heading: t.ordersColumnTicket,
    className: NOT_NARROW,
    cell: ({ order }) => (order ? <Ticket order={order} /> : "—"),
  },
  {
    heading: t.customerColumnMethod,
    className: NOT_NARROW,
    cell: ({ payment }) => paymentMethodLabel(payment.method, t),
  },
  {
    heading: t.customerColumnAmount,
    className: "text-right",
    cell: ({ payment }) => (
      <>
        <MoneyText money={payment.amount} />{" "}
        {payment.type === "refund" && <Badge variant="warning">{t.paymentRefundAction}</Badge>}
      </>
    ),
  },
];
