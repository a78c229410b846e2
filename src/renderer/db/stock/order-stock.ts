import { combineLatest, distinctUntilChanged, map, type Observable, of, switchMap } from "rxjs";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { outstandingGoodsSales, trackedStockLineOf } from "#shared/business/stock/ledger.ts";
import { deriveGoodsStockNote, type GoodsStockNote } from "#shared/business/stock/stock-note.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { appError } from "#shared/errors.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { newId } from "#ui/db/ids.ts";
import { garmentsOf$ } from "#ui/db/orders/order-view.ts";
import type { StockSale } from "#ui/db/sagas/stock-steps.ts";
import { unsentMovementIds$ } from "#ui/db/stock/unsent-stock.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const LEDGER_INDEX = ["brandId", "storeId", "variantId", "occurredAt"] as const;

/** What `saleReversalStep` takes. */
export type SaleToReverse = StockSale & { readonly resaleMovementId: string };

/** Returns the garments' sales that have not been reversed, for a cancellation or a change of cloth. */
export async function goodsSalesToReverse(
  database: TillDatabase,
  order: Pick<Order, "brandId" | "storeId" | "deviceCode" | "orderNumber">,
  garments: readonly OrderDetail[],
): Promise<readonly SaleToReverse[]> {
  const tracked = garments.filter((garment) => trackedStockLineOf(garment));
  if (tracked.length === 0) return [];
  const ledger = await ledgerOf(database, order, tracked).exec();
  const garmentIds = tracked.map(({ id }) => id);
  const known = new Set(ledger.map(({ id }) => id));
  const notYetReceived = tracked.flatMap(saleNamedBy).filter(({ id }) => !known.has(id));
  return outstandingGoodsSales([...ledger, ...notYetReceived], garmentIds).map((sale) => {
    const { id, brandId, storeId, productId, variantId, sourceId, quantity, referenceNumber } = sale;
    if (quantity === undefined || !sourceId) {
      throw appError("INTERNAL_ERROR", "A stock sale on the ledger carries no quantity or source.", {
        reason: `sale ${id}`,
      });
    }
    return {
      saleMovementId: id,
      cancelMovementId: newId(),
      resaleMovementId: newId(),
      brandId,
      storeId,
      productId,
      variantId,
      orderDetailId: sourceId,
      quantity,
      referenceNumber: referenceNumber ?? formatOrderNumber(order),
    };
  });
}

/** A garment can arrive from head office before its sale does, and its stock must still be put back. */
function saleNamedBy(garment: OrderDetail) {
  const { saleMovementId: id, productId, variantId, quantity } = trackedStockLineOf(garment) ?? {};
  if (!id || !productId || !variantId) return [];
  const { brandId, storeId, id: sourceId } = garment;
  return [
    {
      id,
      reason: "sale" as const,
      brandId,
      storeId,
      productId,
      variantId,
      quantity,
      sourceId,
      referenceNumber: undefined,
    },
  ];
}

/** What the order's goods did to the stock; `null` for an order without goods. */
export const goodsStockNote$ = (database: TillDatabase, orderId: string): Observable<GoodsStockNote | null> =>
  garmentsOf$(database, { id: orderId }).pipe(
    switchMap((allGarments) => {
      const garments = allGarments.filter(({ goodsLine }) => goodsLine);
      const [first] = garments;
      if (!first) return of(null);
      return combineLatest([ledgerOf(database, first, garments).$, unsentMovementIds$(database)]).pipe(
        map(([ledger, unsent]) => deriveGoodsStockNote({ garments, ledger, pendingIds: new Set(unsent) })),
      );
    }),
    distinctUntilChanged((before, after) => sameJson(before, after)),
  );

/** The branch's movements of the tracked variants that the garments sell. */
function ledgerOf(database: TillDatabase, { brandId, storeId }: Branch, garments: readonly OrderDetail[]) {
  const variantIds = garments.flatMap((garment) => trackedStockLineOf(garment)?.variantId ?? []);
  return database.stock_movements.find({
    selector: { brandId, storeId, variantId: { $in: variantIds } },
    index: LEDGER_INDEX,
  });
}
