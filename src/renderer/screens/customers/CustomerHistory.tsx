import PackageCheck from "lucide-react/icons/package-check";
import type { ReactNode } from "react";
import { Link } from "react-router";
import type { CustomerStanding } from "#shared/business/customers/standing.ts";
import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { ORDER_PAYMENT_STATUSES } from "#shared/constants/catalogue.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { ChipGroup } from "#ui/components/ChipGroup.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { FilterBar } from "#ui/components/FilterBar.tsx";
import { FilterDateRange } from "#ui/components/FilterDateRange.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { CustomerRecord } from "#ui/db/customers/record.ts";
import { MoneyToRefund } from "#ui/features/customers/Standing.tsx";
import {
  GarmentStateBadge,
  GarmentText,
  OrderBalance,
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
export function CustomerHistory(props: CustomerHistoryModel) {
  const { standing, record, readFailure, brand, zone, filter, setFilter, readMore } = props;
  const { range, paymentStatuses } = filter;
  const t = useStrings();
  const day = (instant: string) => <Latin>{dayIn(brand, zone, instant)}</Latin>;
  const period = `${range?.from} ${range?.to}`;
  return (
    <>
      <Figures standing={standing} day={day} />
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
      <FilterBar
        appliedCount={Number(range !== undefined) + Number(paymentStatuses.length > 0)}
        onClear={() => setFilter({ paymentStatuses: [] })}
      >
        <div className="self-center">
          <FilterDateRange
            label={t.customerRecordRange}
            value={range}
            onChange={(days) => setFilter({ ...filter, range: days })}
            calendarSystem={brand.calendarSystem}
            countryCode={brand.countryCode}
            zone={zone}
          />
        </div>
        <ChipGroup
          label={t.ordersColumnPayment}
          all={ORDER_PAYMENT_STATUSES}
          labelOf={paymentStatusLabel}
          value={paymentStatuses}
          onChange={(chosen) => setFilter({ ...filter, paymentStatuses: chosen })}
        />
      </FilterBar>
      {!readFailure && (
        <>
          <PagedSection
            key={`orders ${period} ${paymentStatuses.join()}`}
            title={t.customerOrdersHeading}
            empty={paymentStatuses.length > 0 ? t.customerOrdersNoMatch : t.customerOrdersEmpty}
            rows={record?.history.rows}
            hasMore={record?.history.hasMore}
            onReadMore={() => readMore("history")}
            idOf={({ order }) => order.id}
            columns={historyColumns(t, day)}
          />
          <PagedSection
            key={`payments ${period}`}
            title={t.customerReceiptsHeading}
            empty={t.customerReceiptsEmpty}
            rows={record?.receipts.rows}
            hasMore={record?.receipts.hasMore}
            onReadMore={() => readMore("receipts")}
            idOf={({ payment }) => payment.id}
            columns={receiptColumns(t, day)}
          />
        </>
      )}
    </>
  );
}

type Day = (instant: string) => ReactNode;
type ColumnsOf<Rows extends readonly unknown[]> = readonly Column<Rows[number]>[];

const NOT_NARROW = "@max-xl:hidden";

function Figures({ standing, day }: { readonly standing: CustomerStanding | undefined; readonly day: Day }) {
  const t = useStrings();
  return (
    <section className="grid gap-near">
      <div className="grid grid-cols-3 gap-field">
        <Fact label={t.customerVisits} value={standing ? <Latin>{formatNumber(standing.orderCount)}</Latin> : "—"} />
        <Fact label={t.customerStillOwed} value={standing ? <MoneyText money={standing.balanceDue} /> : "—"} />
        <Fact label={t.customerLastVisit} value={standing?.lastOrderDate ? day(standing.lastOrderDate) : "—"} />
      </div>
      <MoneyToRefund standing={standing} />
      <p className="text-xs text-muted-foreground">
        {t.customerStandingBranchOnly}
        {standing?.toRefund.length === 0 && (
          <>
            <span aria-hidden> · </span>
            {t.customerBalanceNote}
          </>
        )}
      </p>
    </section>
  );
}

const Ticket = ({ order, garment }: { readonly order: Order; readonly garment?: OrderDetail }) => (
  <Link to={pathTo(ROUTES.orderSummary, { orderId: order.id })} className="text-primary underline underline-offset-4">
    <OrderNumber order={order} garment={garment} />
  </Link>
);

const inShopColumns = (t: Strings, brand: Brand): ColumnsOf<CustomerRecord["inShop"]> => [
  {
    heading: t.garmentsColumnTicket,
    className: "w-1/2",
    cell: ({ order, garment }) => (
      <>
        <Ticket order={order} garment={garment} />
        <div className="w-0 min-w-full text-xs text-muted-foreground">
          <GarmentText garment={garment} />
        </div>
      </>
    ),
  },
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

const historyColumns = (t: Strings, day: Day): ColumnsOf<CustomerRecord["history"]["rows"]> => [
  { heading: t.ordersColumnTaken, cell: ({ order }) => day(order.createdAt) },
  {
    heading: t.ordersColumnTicket,
    cell: ({ order }) => (
      <>
        <Ticket order={order} />
        <p className="text-xs text-muted-foreground @xl:hidden">{businessLineLabel(order.businessLine, t)}</p>
      </>
    ),
  },
  { heading: t.ordersColumnGarments, className: NOT_NARROW, cell: ({ garmentCount }) => <Latin>{garmentCount}</Latin> },
  { heading: t.ordersColumnWork, cell: ({ status }) => <OrderStatusBadge status={status} /> },
  {
    heading: t.ordersColumnTotal,
    className: "text-right @max-3xl:hidden",
    cell: ({ totals }) => <MoneyText money={totals.computedTotal} />,
  },
  {
    heading: t.ordersColumnBalance,
    className: "text-right",
    cell: ({ totals }) => <OrderBalance totals={totals} />,
  },
];

const receiptColumns = (t: Strings, day: Day): ColumnsOf<CustomerRecord["receipts"]["rows"]> => [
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
