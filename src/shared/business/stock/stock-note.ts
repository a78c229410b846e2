import { computeOnHandByVariant, outstandingGoodsSales } from "#shared/business/stock/ledger.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";

/** `none`: the goods are tracked, but the ledger holds no sale of them. */
type GoodsStockState = "untracked" | "sold" | "put_back" | "none";

export interface GoodsStockNoteLine extends Pick<
  GoodsLine,
  "variantId" | "title" | "variantLabel" | "sku" | "unit" | "quantity"
> {
  readonly orderDetailId: string;
  readonly state: GoodsStockState;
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

export function deriveGoodsStockNote(order: {
  readonly garments: readonly Pick<OrderDetail, "id" | "goodsLine">[];
  /** The store's rows of the variants concerned. */
  readonly ledger: readonly StockMovement[];
  /** The movements that are still in the outbox. */
  readonly pendingIds: ReadonlySet<string>;
}): GoodsStockNote {
  const { garments, ledger, pendingIds } = order;
  const goods = garments.flatMap(({ id, goodsLine }) => (goodsLine ? [{ id, goodsLine }] : []));
  const ids = goods.map(({ id }) => id);
  const ownRows = ledger.filter(({ sourceId }) => sourceId !== undefined && ids.includes(sourceId));
  const standing = new Set(outstandingGoodsSales(ledger, ids).map(({ sourceId }) => sourceId));
  const soldEver = new Set(ownRows.filter(({ reason }) => reason === "sale").map(({ sourceId }) => sourceId));
  // Head office writes these, and only the order line says which one is its own.
  const exchanges = new Set<string | undefined>(
    ledger.filter(({ reason }) => reason === "exchange_out").map(({ id }) => id),
  );

  function stateOf(id: string, { tracked, saleMovementId }: GoodsLine): GoodsStockState {
    if (!tracked) return "untracked";
    if (standing.has(id) || exchanges.has(saleMovementId)) return "sold";
    return soldEver.has(id) ? "put_back" : "none";
  }

  const lines = goods.map(({ id, goodsLine }) => noteLine(id, goodsLine, stateOf(id, goodsLine)));
  const sold = lines.filter(({ state }) => state === "sold");
  const onHand = computeOnHandByVariant(ledger);
  return {
    lines,
    belowZero: sold.some(({ variantId }) => (onHand.get(variantId) ?? 0) < 0),
    unsent: ownRows.some(({ id }) => pendingIds.has(id)),
    standing: sold.length > 0,
  };
}

function noteLine(orderDetailId: string, goodsLine: GoodsLine, state: GoodsStockState): GoodsStockNoteLine {
  const { variantId, title, variantLabel, sku, unit, quantity, overrideApprovedByName } = goodsLine;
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
