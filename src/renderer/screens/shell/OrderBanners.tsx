import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Link } from "react-router";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ordersWithLeftovers$ } from "#ui/db/orders/leftover-garments.ts";
import { ordersWithUnfinishedReturn$ } from "#ui/db/returns/unfinished.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { pathTo, returnPathOf, ROUTES } from "#ui/routes/route-table.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Names the cancelled orders that still have a garment in the shop, until that is cancelled too. */
export function LeftoverBanner() {
  const t = useStrings();
  const { brandId, storeId } = useBoot().terminal;
  const branch = useSession().can("order.update") && brandId && storeId && { brandId, storeId };
  const orders = useTolerantStream("the garments of cancelled orders", ordersWithLeftovers$, branch);
  return <OrderBanner text={t.orderLeftoverGarment} orders={orders} pathOf={summaryPathOf} />;
}

/** Names the orders with a return whose money is still to be settled, also after the till was killed. */
export function UnfinishedReturnBanner() {
  const t = useStrings();
  const mayReturn = isOpenTo(ROUTES.returns, useRouteAccess());
  const orders = useTolerantStream("the unfinished returns", ordersWithUnfinishedReturn$, mayReturn);
  return <OrderBanner text={t.retUnfinishedBanner} orders={orders} pathOf={returnPathOf} />;
}

const summaryPathOf = (orderId: string) => pathTo(ROUTES.orderSummary, { orderId });

interface OrderBannerProps {
  readonly text: string;
  readonly orders: readonly Order[] | undefined;
  readonly pathOf: (orderId: string) => string;
}

function OrderBanner({ text, orders, pathOf }: OrderBannerProps) {
  if (!orders?.length) return null;
  return (
    <Alert variant="warning" className="shrink-0 rounded-none border-x-0 border-b-0 px-screen py-near">
      <TriangleAlert />
      <p>
        {text}{" "}
        {orders.map((order) => (
          <Link key={order.id} to={pathOf(order.id)} className="me-2 inline-block underline underline-offset-4">
            <Latin className="font-mono">{formatOrderNumber(order)}</Latin>
          </Link>
        ))}
      </p>
    </Alert>
  );
}
