import { useEffect, useState } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import { NO_FILTERS } from "#ui/db/orders/order-candidates.ts";
import { byName, counterStaff$, type Person } from "#ui/db/orders/order-list.ts";
import { prepareUnfinishedOrders } from "#ui/db/orders/unfinished-orders.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useOrderList } from "#ui/hooks/orders.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useListFilters } from "#ui/hooks/useListFilters.ts";
import { useSession } from "#ui/session/session-value.ts";

export type OrdersModel = ReturnType<typeof useOrdersScreen>;

export function useOrdersScreen() {
  const { session, roleConfigs } = useSession();
  const { database } = useBoot();
  const brand = useBrand();
  const filtering = useListFilters(NO_FILTERS);
  const { search, filters, filter } = filtering;
  const list = useOrderList(search.settled, filters);
  const storeId = session?.activeStoreId;
  const store = brand && storeId && { id: storeId, brandId: brand.id, roleConfigs };
  const staff = useTolerantStreamState("counter staff for the taken-by filter", counterStaff$, store);
  // The other filters can leave out all orders of the chosen person, who must still be named.
  const [taker, setTaker] = useState<Person>();
  const chosen = taker && filters.takenByIds.includes(taker.id) ? [taker] : [];
  const people = new Map<string, Person>(
    [...chosen, ...(list?.takers ?? []), ...(staff.value ?? [])].map((person) => [person.id, person]),
  );

  // Only once the first list is there, which this read would slow down.
  const brandId = list && brand?.id;
  useEffect(() => {
    if (brandId && storeId) prepareUnfinishedOrders(database, { brandId, storeId });
  }, [database, brandId, storeId]);

  return {
    ...filtering,
    brand,
    zone: useStoreZone(),
    list,
    /** `undefined` at first, while it is not known whether there are several. */
    takers: staff.status === "loading" && !staff.value ? undefined : [...people.values()].sort(byName),
    /** An empty id means everyone. */
    filterByTaker(id: string) {
      setTaker(people.get(id));
      filter({ takenByIds: id ? [id] : [] });
    },
  };
}
