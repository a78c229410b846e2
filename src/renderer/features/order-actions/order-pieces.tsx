import CircleCheck from "lucide-react/icons/circle-check";
import ReceiptText from "lucide-react/icons/receipt-text";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { listPricesOf } from "#shared/business/orders/order-bill.ts";
import { isAllReturned } from "#shared/business/orders/order-figures.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { OrderStatus } from "#shared/business/orders/order-status.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { addMoney, type Money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { storedClothRailEntry } from "#ui/features/cloth/cloth-text.tsx";
import { garmentFound, useDetailsReady } from "#ui/features/ticket-lookup/garment-mark.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import {
  garmentStateLabel,
  garmentStatusTone,
  orderStatusLabel,
  orderStatusTone,
  paymentStatusLabel,
  paymentStatusTone,
} from "#ui/strings/statuses.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatMoney } from "#ui/utils/amounts.ts";
import { summariseGarment } from "#ui/utils/garment-description.ts";

/* The small pieces that every view of a committed order shows in the same way. */

interface OrderNumberProps {
  readonly order: Pick<Order, "deviceCode" | "orderNumber">;
  readonly garment?: Pick<OrderDetail, "detailNumber"> | undefined;
  readonly className?: string;
}

export const OrderNumber = ({ order, garment, className }: OrderNumberProps) => (
  <Latin className={cn("font-mono whitespace-nowrap", className)}>
    {formatOrderNumber({ ...order, detailNumber: garment?.detailNumber })}
  </Latin>
);

/** Tells apart garments that were ordered alike. A note often says whose each one is. */
export const GarmentText = ({ garment }: { readonly garment: OrderDetail }) => (
  <>
    <bdi className="name-fit">{summariseGarment(garment)}</bdi>
    <GarmentNote notes={garment.notes} />
  </>
);

/** As much of a garment's note as fits on one line. */
export const GarmentNote = ({ notes }: Pick<OrderDetail, "notes">) =>
  notes && <bdi className="name-fit text-xs text-muted-foreground">{notes}</bdi>;

export const OrderStatusBadge = ({ status }: { readonly status: OrderStatus }) => (
  <Badge variant={orderStatusTone(status)}>{orderStatusLabel(status, useStrings())}</Badge>
);

/** "Paid" would hide that money must be given back. A cancelled order that holds none gets no badge. */
export function PaymentStatusBadge({ totals }: { readonly totals: OrderTotals }) {
  const t = useStrings();
  const { computedPaymentStatus: status, computedDetailCount, computedOverpaidAmount: overpaid } = totals;
  if (overpaid.amount > 0) return <Badge variant="warning">{t.orderOverpaid}</Badge>;
  if (computedDetailCount === 0) return null;
  return <Badge variant={paymentStatusTone(status)}>{paymentStatusLabel(status, t)}</Badge>;
}

/** What is still to pay or, with a minus, what must be given back. */
export const OrderBalance = ({ totals }: { readonly totals: OrderTotals }) => {
  const { computedBalanceDue: due, computedOverpaidAmount: overpaid } = totals;
  if (overpaid.amount === 0) return <MoneyText money={due} />;
  return <MoneyText money={overpaid} sign="−" className="text-warning" />;
};

export const GarmentStateBadge = ({ garment }: { readonly garment: OrderDetail }) => (
  <Badge variant={garmentStatusTone(garment.status)}>{garmentStateLabel(garment, useStrings())}</Badge>
);

export const ShelfBadge = ({ label }: { readonly label: string | undefined }) =>
  label && (
    <Badge variant="secondary">
      <Latin className="font-mono">{label}</Latin>
    </Badge>
  );

/** What a garment costs before its discounts, which count under the garments. */
export function GarmentValue({ garment }: { readonly garment: OrderDetail }) {
  const t = useStrings();
  const { unitAmount, quantity, status } = garment;
  const isCancelled = status === "cancelled";
  if (!isCancelled && isAllReturned(garment))
    return <span className="whitespace-nowrap text-muted-foreground">{t.retTicketAllReturned}</span>;
  return (
    <span
      // The amount is on the right in every language, in line with those above and below.
      className={cn(
        "inline-flex items-baseline gap-near rtl:flex-row-reverse",
        isCancelled && "text-muted-foreground line-through",
      )}
    >
      <PiecePrice unitAmount={unitAmount} quantity={quantity} />
      <MoneyText money={listPricesOf(garment).own} />
    </span>
  );
}

interface PiecePriceProps {
  readonly unitAmount: Money;
  readonly quantity: number;
}

/** Explains the amount beside it. Nothing for a single piece. */
export const PiecePrice = ({ unitAmount, quantity }: PiecePriceProps) =>
  quantity > 1 && (
    <Latin className="text-xs whitespace-nowrap text-muted-foreground">
      {formatMoney(unitAmount, { symbol: false })} × {quantity}
    </Latin>
  );

interface PricedLineProps {
  readonly amount: ReactNode;
  readonly className?: string;
  readonly children: ReactNode;
}

/**
 * A line of a garment, with its amount. The list of garments is the grid, and its garments are subgrids: so all amounts
 * share one column, and their digits line up.
 */
export const PricedLine = ({ amount, className, children }: PricedLineProps) => (
  <div className={cn("col-span-2 col-start-1 grid grid-cols-subgrid items-baseline", className)}>
    {children}
    <span className="text-right">{amount}</span>
  </div>
);

/** A garment's cloth. The customer pays stock cloth beside the garment's price. */
export function GarmentCloth({ garment }: { readonly garment: OrderDetail }) {
  const t = useStrings();
  const { cloth, quantity, status } = garment;
  if (!cloth) return null;
  const isCancelled = status === "cancelled";
  const { label, amount, discount } = storedClothRailEntry(cloth, t);
  const { own } = listPricesOf(garment);
  return (
    <>
      <PricedLine
        className="text-muted-foreground"
        amount={amount && <MoneyText money={amount} className={isCancelled ? "line-through" : "text-foreground"} />}
      >
        <p className="wrap-anywhere">
          {label}
          {cloth.kind === "stock" && quantity > 1 && <> · {fill(t.clothForPieces, { n: quantity })}</>}
          {discount && <> · {discount}</>}
        </p>
      </PricedLine>
      {amount && !isCancelled && (
        <PricedLine className="*:last:border-t" amount={<MoneyText money={addMoney(own, amount)} />}>
          <p className="text-end text-muted-foreground">{t.clothTogether}</p>
        </PricedLine>
      )}
    </>
  );
}

/** The heading over an order's lines. */
export const linesHeading = (lines: readonly Pick<OrderDetail, "goodsLine">[], t: Strings): string =>
  lines.length > 0 && lines.every(({ goodsLine }) => goodsLine) ? t.orderGoods : t.orderGarments;

interface GarmentsAwaitedProps {
  readonly view: OrderView;
  /** The garment number that a link or a search term named. */
  readonly wanted: number | undefined;
}

/** Shows a notice while the order's garments, or the one that was asked for, have not arrived. */
export function GarmentsAwaited({ view: { order, garments }, wanted }: GarmentsAwaitedProps) {
  const t = useStrings();
  const found = garmentFound(wanted, garments, useDetailsReady());
  if (found === "arriving" && wanted !== undefined) {
    return (
      <p role="status" className="text-muted-foreground">
        <OrderNumber order={order} garment={{ detailNumber: wanted }} /> — {t.ticketGarmentArriving}
      </p>
    );
  }
  return garments.length === 0 && <p className="text-muted-foreground">{t.ticketNoGarmentsYet}</p>;
}

/** A label over an amount, within a description list. */
export const MoneyFigure = ({
  label,
  value,
  emphasis,
}: {
  readonly label: string;
  readonly value: Money;
  readonly emphasis?: true;
}) => (
  <div>
    <dt className="text-xs text-muted-foreground">{label}</dt>
    <dd>
      <MoneyText money={value} className={emphasis ? "text-xl *:first:font-figure" : "text-lg"} />
    </dd>
  </div>
);

export const NoOrders = ({ title, hint }: { readonly title: string; readonly hint: string }) => (
  <EmptyNotice icon={ReceiptText} title={title} hint={hint} />
);

/** Belongs in a live region. */
export const Notice = ({
  tone,
  id,
  children,
}: {
  readonly tone: "success" | "warning";
  readonly id?: string;
  readonly children: ReactNode;
}) => (
  <Alert variant={tone} role="presentation" id={id}>
    {tone === "success" ? <CircleCheck /> : <TriangleAlert />}
    <p>{children}</p>
  </Alert>
);
