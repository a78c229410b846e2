import PackageCheck from "lucide-react/icons/package-check";
import { Fragment, type MouseEvent, type ReactNode } from "react";
import { pieceCountOf } from "#shared/business/orders/order-rules.ts";
import { orderStatusOf } from "#shared/business/orders/order-status.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import { promisedDateFor } from "#shared/business/workshop/trials.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { otherOpenOrders$ } from "#ui/db/shelves/other-open-orders.ts";
import {
  GarmentStateBadge,
  OrderNumber,
  OrderStatusBadge,
  PaymentStatusBadge,
} from "#ui/features/order-actions/order-pieces.tsx";
import { ticketHref } from "#ui/features/ticket-lookup/garment-mark.ts";
import { DueDay, GarmentCountText } from "#ui/features/workshop/lane-pieces.tsx";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useBranch } from "#ui/hooks/workshop.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface OtherOrdersProps {
  readonly order: Order;
  readonly brand: Brand | undefined;
  /** What is said of each order: what is owed, or the days on which its garments are promised. */
  readonly shows: "balance" | "days";
  /** Absent where following a link would lose what was typed. */
  readonly onOpen?: (event: MouseEvent) => void;
}

/** The customer's other open orders. Whoever collects or moves one of them often means the others too. */
export function OtherOrders({ order: { id: orderId, customerId }, brand, shows, onOpen }: OtherOrdersProps) {
  const t = useStrings();
  const branch = useBranch();
  const others = useTolerantStream(
    "other orders",
    otherOpenOrders$,
    branch && brand && { ...branch, customerId, orderId, currencyCode: brand.currencyCode },
  );
  if (!brand || !others?.views.length) return null;
  return (
    <Alert variant="info">
      <PackageCheck />
      <p>{t.shelvesOtherOrders}</p>
      <ul className="grid gap-tight">
        {others.views.map((view) => (
          <OtherOrder key={view.order.id} view={view} onOpen={onOpen}>
            {shows === "days" ? <PromisedDays view={view} brand={brand} /> : <Balance view={view} />}
          </OtherOrder>
        ))}
      </ul>
      {others.more > 0 && <p>{fill(t.alAndMore, { n: others.more })}</p>}
    </Alert>
  );
}

interface OtherOrderProps {
  readonly view: OrderView;
  readonly onOpen: OtherOrdersProps["onOpen"];
  readonly children: ReactNode;
}

function OtherOrder({ view: { order, garments }, onOpen, children }: OtherOrderProps) {
  const { can } = useSession();
  const status = orderStatusOf(order, garments);
  const ready = garments.filter((garment) => garment.status === "ready_for_delivery");
  const number = <OrderNumber order={order} />;
  return (
    <li className="flex flex-wrap items-center gap-near">
      {onOpen && can("order.view") ? (
        <ButtonLink variant="outline" size="sm" to={ticketHref(order.id)} onClick={onOpen}>
          {number}
        </ButtonLink>
      ) : (
        number
      )}
      <OrderStatusBadge status={status} />
      {ready[0] && status !== "ready_for_delivery" && (
        <>
          <GarmentCountText count={pieceCountOf(ready)} />
          <GarmentStateBadge garment={ready[0]} />
        </>
      )}
      <span className="ms-auto">{children}</span>
    </li>
  );
}

function Balance({ view: { totals } }: { readonly view: OrderView }) {
  const t = useStrings();
  if (totals.computedBalanceDue.amount === 0) return <PaymentStatusBadge totals={totals} />;
  return (
    <>
      {t.orderBalanceDue} <MoneyText money={totals.computedBalanceDue} />
    </>
  );
}

function PromisedDays({ view: { order, garments }, brand }: { readonly view: OrderView; readonly brand: Brand }) {
  const open = garments.filter(({ status }) => isInShop(status));
  const days = new Set(open.map((garment) => promisedDateFor(garment, order)));
  return [...days].map((day, at) => (
    <Fragment key={day ?? ""}>
      {at > 0 && " · "}
      <DueDay day={day} brand={brand} />
    </Fragment>
  ));
}
