import { computeOnHandByVariant, outstandingGoodsSales } from "#shared/business/stock/ledger.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { subtractStockQuantities, sumStockQuantities } from "#shared/utils/quantities.ts";

/** `none`: the goods are tracked, but the ledger holds no sale of them. */
type GoodsStockState = "untracked" | "sold" | "put_back" | "none";

export interface GoodsStockNoteLine extends Pick<GoodsLine, "variantId" | "title" | "variantLabel" | "sku" | "unit"> {
  readonly orderDetailId: string;
  readonly state: GoodsStockState;
  /** Of a sold line, what is still out of stock. */
  readonly quantity: number;
  readonly approvedByName?: string;
}

/** What an order's goods did to the store's stock. */
export interface GoodsStockNote {
  readonly lines: readonly GoodsStockNoteLine[];
  /** The stock of a sold variant is now negative. */
  readonly belowZero: boolean;
  /** One of the movements has not reached head office yet. */
  readonly unsent: boolean;
  /** At least one sale has not been undone. */
  readonly standing: boolean;
}

type SoldGarment = Pick<OrderDetail, "id" | "storeId" | "goodsLine" | "returns">;

export function deriveGoodsStockNote(order: {
  readonly garments: readonly SoldGarment[];
  /** The store's rows of the variants concerned. */
  readonly ledger: readonly StockMovement[];
  /** The movements that are still in the outbox. */
  readonly pendingIds: ReadonlySet<string>;
}): GoodsStockNote {
  const { garments, ledger, pendingIds } = order;
  const goods = garments.flatMap(({ goodsLine, ...rest }) => (goodsLine ? [{ ...rest, goodsLine }] : []));
  const ids = goods.map(({ id }) => id);
  const ownRows = ledger.filter(({ sourceId }) => sourceId !== undefined && ids.includes(sourceId));
  const standing = new Set(outstandingGoodsSales(ledger, ids).map(({ sourceId }) => sourceId));
  const soldEver = new Set(ownRows.filter(({ reason }) => reason === "sale").map(({ sourceId }) => sourceId));
  // Head office writes these, and only the goods line tells whose they are.
  const exchanged = new Set(ledger.filter(({ reason }) => reason === "exchange_out").map(({ id }) => id));

  const lines = goods.map((garment) => {
    const { id, goodsLine } = garment;
    const { tracked, quantity, saleMovementId = "" } = goodsLine;
    const isOut = standing.has(id) || exchanged.has(saleMovementId);
    const left = isOut ? subtractStockQuantities(quantity, restockedHere(garment)) : 0;
    if (!tracked) return noteLine(id, goodsLine, "untracked", quantity);
    if (left > 0) return noteLine(id, goodsLine, "sold", left);
    return noteLine(id, goodsLine, isOut || soldEver.has(id) ? "put_back" : "none", quantity);
  });
  const sold = lines.filter(({ state }) => state === "sold");
  const onHand = computeOnHandByVariant(ledger);
  return {
    lines,
    belowZero: sold.some(({ variantId }) => (onHand.get(variantId) ?? 0) < 0),
    unsent: ownRows.some(({ id }) => pendingIds.has(id)),
    standing: sold.length > 0,
  };
}

/** What customers brought back and this branch put on sale again. */
const restockedHere = ({ storeId, returns = [] }: SoldGarment): number =>
  sumStockQuantities(
    returns
      .filter((entry) => entry.disposition === "restock" && entry.storeId === storeId)
      .map(({ quantity }) => quantity),
  );

function noteLine(
  orderDetailId: string,
  goodsLine: GoodsLine,
  state: GoodsStockState,
  quantity: number,
): GoodsStockNoteLine {
  const { variantId, title, variantLabel, sku, unit, overrideApprovedByName } = goodsLine;
  return {
    orderDetailId,
    variantId,
    title,
    ...(variantLabel && { variantLabel }),
    sku,
    unit,
    quantity,
    state,
    ...(state === "sold" && overrideApprovedByName && { approvedByName: overrideApprovedByName }),
  };
}
