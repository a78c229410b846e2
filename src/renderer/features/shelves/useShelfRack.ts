import type { ShelfRack } from "#shared/business/workshop/rack.ts";
import { shelfRack$ } from "#ui/db/shelves/rack.ts";
import { useActiveStore } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";

/** The active store's bins. `undefined` while they load. */
export function useShelfRack(): ShelfRack | undefined {
  const store = useActiveStore();
  return useStream(shelfRack$, store && { brandId: store.brandId, storeId: store.id, layout: store.shelfLayout });
}
