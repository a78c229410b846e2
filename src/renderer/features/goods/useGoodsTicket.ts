import { useMemo, useSyncExternalStore } from "react";
import { isGoodsGarment } from "#shared/business/stock/draft-stock.ts";
import { isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { type GoodsCatalogue, goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { isSyncOnline, subscribeToReplicationStatus } from "#ui/db/replication/replication.ts";
import { type OnHandByVariant, onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import {
  type GoodsTicketLine,
  goodsTicketLines,
  lineNeedsApproval,
  lineStopsOrder,
} from "#ui/features/goods/goods-ticket.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";

export interface GoodsTicket {
  /** The brand keeps stock. */
  readonly enabled: boolean;
  /** Absent while loading, and on a ticket that neither has goods nor can take any. So is `onHand`. */
  readonly catalogue: GoodsCatalogue | undefined;
  readonly onHand: OnHandByVariant | undefined;
  readonly lines: readonly GoodsTicketLine[];
  /** The draft has goods that cannot be priced yet. */
  readonly loading: boolean;
  readonly amount: number;
  /** How many lines wait for an approval, and how many stop the order for any reason. */
  readonly needsApproval: number;
  readonly stopping: number;
}

const NO_LINES: readonly GoodsTicketLine[] = [];

/** Renders again when the connection comes or goes, and not for every document that replication moves. */
export const useIsOnline = (): boolean => useSyncExternalStore(subscribeToReplicationStatus, isSyncOnline);

/** The draft's goods lines, checked live against the catalogue and the branch's stock. */
export function useGoodsTicket({
  draft,
  brand,
  storeId,
}: {
  readonly draft: OrderDraft | null | undefined;
  readonly brand: Brand | undefined;
  readonly storeId: string | undefined;
}): GoodsTicket {
  const enabled = isInventoryEnabled(brand);
  const garments = draft?.garments;
  const hasGoods = garments?.some(isGoodsGarment) ?? false;
  const isWanted = hasGoods || (enabled && draft?.businessLine === "retail");
  const branch = isWanted && brand && storeId && { brandId: brand.id, storeId };
  const catalogue = useFreshStream(goodsCatalogue$, branch);
  const onHand = useFreshStream(onHandByVariant$, branch);
  const online = useIsOnline();
  const currencyCode = brand?.currencyCode;

  return useMemo(() => {
    const canPrice = garments && hasGoods && catalogue && currencyCode;
    const lines = canPrice ? goodsTicketLines(garments, { catalogue, onHand, currencyCode, online }) : NO_LINES;
    return {
      enabled,
      catalogue,
      onHand,
      lines,
      loading: hasGoods && !canPrice,
      amount: sumOf(lines.map(({ amount }) => amount)),
      needsApproval: lines.filter(lineNeedsApproval).length,
      stopping: lines.filter(lineStopsOrder).length,
    };
  }, [enabled, garments, hasGoods, catalogue, onHand, currencyCode, online]);
}
