import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { OrderFilters } from "#ui/db/orders/order-candidates.ts";
import { type OrderList, orderList$ } from "#ui/db/orders/order-list.ts";
import { shelfLabels$ } from "#ui/db/shelves/shelf-labels.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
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

/** Returns a function that gives the label of the bin that one of the garments lies in. */
export function useShelfLabels(garments: readonly OrderDetail[]): (garment: OrderDetail) => string | undefined {
  const storeId = useSession().session?.activeStoreId;
  const ids = garments.flatMap(({ shelfId }) => shelfId || []).sort();
  const labels = useStream(shelfLabels$, storeId && ids.length > 0 && { storeId, ids });
  return ({ shelfId }) => (shelfId ? labels?.get(shelfId) : undefined);
}
