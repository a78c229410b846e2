import WifiOff from "lucide-react/icons/wifi-off";
import { type ReactNode, useState } from "react";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { GoodsSale } from "#shared/business/returns/return-record.ts";
import { returnWindowFor } from "#shared/business/returns/return-window.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { nowAsDateString } from "#ui/db/ids.ts";
import { PHONE_TICKET_LIMIT, type PhoneTickets } from "#ui/db/returns/sales.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import type { TagAnswer } from "#ui/screens/returns/find-sale.ts";
import { Notice, WindowChip } from "#ui/screens/returns/pieces.tsx";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface PhoneResultsProps {
  readonly shop: ReturnsShop;
  readonly result: PhoneTickets;
  readonly onOpen: (orderId: string) => void;
}

export function PhoneResults({ shop: { brand, zone }, result, onOpen }: PhoneResultsProps) {
  const t = useStrings();
  const { name } = result.customer;
  if (result.orders.length === 0) return <Notice>{fill(t.retPhoneNone, { name })}</Notice>;
  return (
    <>
      <Sales heading={fill(t.retPhoneHeading, { name })}>
        {result.orders.map((order) => (
          <SaleRow
            key={order.id}
            orderNumber={formatOrderNumber(order)}
            customerName={order.customerName}
            detail={<Latin>{dayIn(brand, zone, order.createdAt)}</Latin>}
            onOpen={() => onOpen(order.id)}
          />
        ))}
      </Sales>
      {result.capped && (
        <p className="text-xs text-muted-foreground">{fill(t.retPhoneCapped, { n: PHONE_TICKET_LIMIT })}</p>
      )}
    </>
  );
}

interface TagResultsProps {
  readonly shop: ReturnsShop;
  readonly answer: TagAnswer;
  readonly onOpen: (sale: GoodsSale) => void;
}

export function TagResults({
  shop: { brand, zone, settings },
  answer: { piece, unit, read },
  onOpen,
}: TagResultsProps) {
  const t = useStrings();
  const [now] = useState(nowAsDateString);
  if (read.status === "offline") {
    return (
      <Alert variant="warning">
        <WifiOff />
        {t.retTagOffline}
      </Alert>
    );
  }
  if (read.status === "unavailable") return <Notice>{t.retTagUnavailable}</Notice>;
  if (read.value.items.length === 0) return <Notice>{fill(t.retTagNone, { piece })}</Notice>;

  function rowOf(sale: GoodsSale) {
    const q = <QuantityText quantity={sale.keptQuantity} unit={unit} />;
    const sold = <QuantityText quantity={sale.quantity} unit={unit} />;
    const verdict = returnWindowFor({ settings, zone, now, kind: "return", line: { createdAt: sale.soldAt } });
    const isLeft = sale.keptQuantity > 0;
    return (
      <SaleRow
        key={sale.orderDetailId}
        orderNumber={sale.ticket}
        customerName={sale.customerName}
        detail={
          <>
            <Latin>{dayIn(brand, zone, sale.soldAt)}</Latin> · {fillNodes(t.retTagRow, { q, sold })} ·{" "}
            <MoneyText money={sale.unitPrice} />
          </>
        }
        badge={isLeft ? <WindowChip verdict={verdict} /> : <Badge variant="secondary">{t.retTicketAllReturned}</Badge>}
        onOpen={isLeft ? () => onOpen(sale) : undefined}
      />
    );
  }
  return <Sales heading={fill(t.retTagHeading, { piece })}>{read.value.items.map(rowOf)}</Sales>;
}

const Sales = ({ heading, children }: { readonly heading: string; readonly children: ReactNode }) => (
  <section className="grid gap-near">
    <h3 className="font-title">{heading}</h3>
    <ul aria-label={heading} className="max-h-80 divide-y overflow-y-auto rounded-card border bg-card">
      {children}
    </ul>
  </section>
);

interface SaleRowProps {
  readonly orderNumber: string;
  readonly customerName: string;
  readonly detail: ReactNode;
  readonly badge?: ReactNode;
  readonly onOpen: (() => void) | undefined;
}

function SaleRow({ orderNumber, customerName, detail, badge, onOpen }: SaleRowProps) {
  const t = useStrings();
  return (
    <li className="flex items-center gap-field px-group py-near">
      <div className="min-w-0 flex-1">
        <p className="truncate font-label">
          <Latin className="font-title">{orderNumber}</Latin> · <bdi>{customerName}</bdi>
        </p>
        <p className="text-xs text-muted-foreground">{detail}</p>
      </div>
      {badge}
      <Button variant="outline" aria-label={`${t.retOpen} ${orderNumber}`} disabled={!onOpen} onClick={onOpen}>
        {t.retOpen}
      </Button>
    </li>
  );
}
