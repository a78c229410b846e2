import { useMemo } from "react";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { garmentDesigns$ } from "#ui/db/tappe/garment-designs.ts";
import { useDesignWarnings } from "#ui/features/tappe/useDesignWarnings.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";
import type { AmendRow } from "#ui/screens/amend-order/useAmendRows.ts";

/** The order's designs, and what should be known about those that the present answers give. */
export function useAmendDesigns({ order, garments }: OrderView, rows: readonly AmendRow[], chain: AttributeChain) {
  const { brandId, id: orderId, businessLine } = order;
  const designs = useFreshStream(garmentDesigns$, { brandId, orderId });
  const warned = useMemo(() => {
    // Until the designs are read, an ordered garment would be taken for one that has none.
    if (!designs) return [];
    return rows.map(({ garment }) => {
      const stored = garments.find(({ id }) => id === garment.orderDetailId);
      return { ...garment, ordered: stored && { design: designs.get(stored.id)?.[0], garment: stored } };
    });
  }, [designs, rows, garments]);
  return { designs, designWarnings: useDesignWarnings({ businessLine, garments: warned }, chain) };
}
