import { useMemo } from "react";
import { isStockCloth } from "#shared/business/stock/draft-stock.ts";
import { clothGate } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { type GoodsCatalogue, goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { type ClothItem, type ClothLineView, clothLineViewOf, clothStopped } from "#ui/features/cloth/cloth-lines.ts";
import { lineNeedsApproval } from "#ui/features/goods/goods-ticket.ts";
import { useIsOnline } from "#ui/features/goods/useGoodsTicket.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";

interface ClothLines {
  /** Garments of this line may carry cloth. */
  readonly enabled: boolean;
  readonly catalogue: GoodsCatalogue | undefined;
  /** By garment id, in the order of the items. */
  readonly lines: ReadonlyMap<string, ClothLineView>;
  /** There is cloth that cannot be priced yet. */
  readonly loading: boolean;
  readonly amount: number;
  /** How many lines wait for an approval, and how many stop the ticket for any reason. */
  readonly needsApproval: number;
  readonly stopping: number;
}

interface ClothTicket {
  readonly brand: Brand | undefined;
  readonly storeId: string | undefined;
  readonly businessLine: BusinessLine | undefined;
  readonly items: readonly ClothItem[];
  /** A garment form that could take cloth is open. */
  readonly offered: boolean;
}

const NO_LINES: ClothLines["lines"] = new Map();

/** The cloth of a ticket's garments, checked live against the catalogue and the branch's stock. */
export function useClothLines({ brand, storeId, businessLine, items, offered }: ClothTicket): ClothLines {
  const gate = businessLine ? clothGate(brand, businessLine) : "not_production";
  const enabled = gate === undefined;
  const branch = (items.length > 0 || (offered && enabled)) && brand && storeId && { brandId: brand.id, storeId };
  const catalogue = useFreshStream(goodsCatalogue$, branch);
  const onHand = useFreshStream(onHandByVariant$, items.some(({ cloth }) => isStockCloth(cloth)) && branch);
  const online = useIsOnline();
  const currencyCode = brand?.currencyCode;

  return useMemo(() => {
    const canPrice = catalogue && currencyCode;
    const views = canPrice
      ? items.map((item) => clothLineViewOf({ item, gate, catalogue, onHand, currencyCode, online }))
      : [];
    return {
      enabled,
      catalogue,
      lines: views.length === 0 ? NO_LINES : new Map(views.map((view) => [view.orderDetailId, view])),
      loading: items.length > 0 && !canPrice,
      amount: sumOf(views.map(({ amount }) => amount)),
      needsApproval: views.filter(lineNeedsApproval).length,
      stopping: views.filter(clothStopped).length,
    };
  }, [enabled, gate, items, catalogue, onHand, currencyCode, online]);
}
