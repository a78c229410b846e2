import type { GoodsStockNote } from "#shared/business/stock/stock-note.ts";
import { goodsStockNote$ } from "#ui/db/stock/order-stock.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";

/** `null` for an order without goods, `undefined` while it is read. */
export const useGoodsStockNote = (orderId: string | undefined): GoodsStockNote | null | undefined =>
  useFreshStream(goodsStockNote$, orderId);
