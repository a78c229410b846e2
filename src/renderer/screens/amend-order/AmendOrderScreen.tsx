import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { orderView$ } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { usePaymentContext } from "#ui/features/payments/usePaymentContext.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import { AmendOrderView } from "#ui/screens/amend-order/AmendOrderView.tsx";
import { type AmendSources, useAmendOrder } from "#ui/screens/amend-order/useAmendOrder.ts";

const viewOf$ = (database: TillDatabase, of: { readonly orderId: string; readonly currencyCode: CurrencyCode }) =>
  orderView$(database, of.orderId, of.currencyCode);

export function AmendOrderScreen({ orderId }: { readonly orderId: string }) {
  const brand = useBrand();
  const context = usePaymentContext();
  const view = useFreshStream(viewOf$, brand && { orderId, currencyCode: brand.currencyCode });
  const chain = useAttributeChain(view?.order.businessLine);
  if (!brand || !context || !view || !chain) return <ScreenLoading />;
  return <WithOrder key={orderId} view={view} brand={brand} chain={chain} context={context} />;
}

function WithOrder(sources: AmendSources) {
  return <AmendOrderView model={useAmendOrder(sources)} />;
}
