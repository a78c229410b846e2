import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { OrderFilters } from "#ui/db/orders/order-candidates.ts";
import { type OrderList, orderList$ } from "#ui/db/orders/order-list.ts";
import { type OrderView, orderView$ } from "#ui/db/orders/order-view.ts";
import { shelfLabels$ } from "#ui/db/shelves/shelf-labels.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The active store's orders. The previous list stays until the next one is read; its `term` tells them apart. */
export function useOrderList(term: string, filters: OrderFilters): OrderList | undefined {
  const thisDeviceId = useBoot().terminal.deviceId;
  const storeId = useSession().session?.activeStoreId;
  const brand = useBrand();
  const zone = useStoreZone();
  const branch = brand && storeId && zone && { brandId: brand.id, storeId, zone, currencyCode: brand.currencyCode };
  return useStream(orderList$, branch && { ...branch, ...filters, term, thisDeviceId });
}

/** `undefined` while it loads, and `null` while the order is not on this terminal. */
export function useOrderView(orderId: string): OrderView | null | undefined {
  const brand = useBrand();
  return useFreshStream(viewOfOrder$, brand && { orderId, currencyCode: brand.currencyCode });
}

const viewOfOrder$ = (database: TillDatabase, of: { readonly orderId: string; readonly currencyCode: CurrencyCode }) =>
  orderView$(database, of.orderId, of.currencyCode);

/** Returns a function that gives the label of the bin that one of the garments lies in. */
export function useShelfLabels(garments: readonly OrderDetail[]): (garment: OrderDetail) => string | undefined {
  const storeId = useSession().session?.activeStoreId;
  const ids = garments.flatMap(({ shelfId }) => shelfId || []).sort();
  const labels = useStream(shelfLabels$, storeId && ids.length > 0 && { storeId, ids });
  return ({ shelfId }) => (shelfId ? labels?.get(shelfId) : undefined);
}
