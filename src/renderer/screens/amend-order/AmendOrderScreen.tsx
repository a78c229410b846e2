import { ScreenLoading } from "#ui/components/Screen.tsx";
import { OrderNotFound } from "#ui/features/order-actions/OrderNotFound.tsx";
import { useBrand } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { useOrderView } from "#ui/hooks/orders.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { AmendOrderView } from "#ui/screens/amend-order/AmendOrderView.tsx";
import { type AmendSources, useAmendOrder } from "#ui/screens/amend-order/useAmendOrder.ts";

export function AmendOrderScreen({ orderId }: { readonly orderId: string }) {
  const brand = useBrand();
  const context = useActing();
  const view = useOrderView(orderId);
  const chain = useAttributeChain(view?.order.businessLine);
  if (view === null) return <OrderNotFound />;
  if (!brand || !context || !view || !chain) return <ScreenLoading />;
  return <WithOrder key={orderId} view={view} brand={brand} chain={chain} context={context} />;
}

function WithOrder(sources: AmendSources) {
  return <AmendOrderView model={useAmendOrder(sources)} />;
}
