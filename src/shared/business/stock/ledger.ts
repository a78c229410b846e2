import { stockDirection } from "#shared/business/stock/stock-quantity.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { compareInstants, isAfter } from "#shared/utils/instants.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";

/** The fields of a stock movement that the quantity on hand depends on. */
export type LedgerRow = Pick<
  StockMovement,
  "id" | "storeId" | "variantId" | "reason" | "quantity" | "countedQuantity" | "occurredAt"
>;

export const isStockAnchor = ({ reason }: Pick<LedgerRow, "reason">): boolean => stockDirection(reason) === "anchor";

/** Positive into stock, negative out of it. A count moves nothing. */
export function signedStockQuantity({ reason, quantity = 0 }: Pick<LedgerRow, "reason" | "quantity">): number {
  return { in: quantity, out: -quantity, anchor: 0 }[stockDirection(reason)];
}

/**
 * Returns one variant's stock at one store, which may be negative. The latest count sets the figure, and rows at or
 * before its time are ignored. The order of the rows does not matter, so all terminals agree.
 */
export function computeOnHand(rows: readonly LedgerRow[]): number {
  const count = rows
    .filter(isStockAnchor)
    .sort((a, b) => compareInstants(a.occurredAt, b.occurredAt) || (a.id < b.id ? -1 : 1))
    .at(-1);
  const later = count ? rows.filter((row) => isAfter(row.occurredAt, count.occurredAt)) : rows;
  return sumStockQuantities([count?.countedQuantity ?? 0, ...later.map(signedStockQuantity)]);
}

/** Pass the rows of one store. A variant without rows has no entry. */
export const computeOnHandByVariant = (rows: readonly LedgerRow[]): Map<string, number> =>
  new Map([...byVariant(rows)].map(([variantId, ledger]) => [variantId, computeOnHand(ledger)]));

/** What the store's unacknowledged movements take out of stock, for each variant where that is more than 0. */
export function unsentStockOf(unsent: readonly LedgerRow[], storeId: string): Map<string, number> {
  const taken = [...byVariant(unsent.filter((row) => row.storeId === storeId))].map(
    ([variantId, rows]) => [variantId, -sumStockQuantities(rows.map(signedStockQuantity))] as const,
  );
  return new Map(taken.filter(([, quantity]) => quantity > 0));
}

/** The sales of these garments that no cancellation has undone. */
export function outstandingGoodsSales<
  Row extends Pick<StockMovement, "id" | "reason" | "sourceId" | "cancelsMovementId">,
>(ledger: readonly Row[], garmentIds: Iterable<string>): Row[] {
  const garments = new Set<string | undefined>(garmentIds);
  const undone = new Set(ledger.filter((row) => row.reason === "sale_cancelled").map((row) => row.cancelsMovementId));
  return ledger.filter((row) => row.reason === "sale" && garments.has(row.sourceId) && !undone.has(row.id));
}

/** The goods or the stock cloth of a stored garment, when selling it moved stock. */
export function trackedStockLineOf({
  goodsLine,
  cloth,
}: Pick<OrderDetail, "goodsLine" | "cloth">): (Partial<GoodsLine> & Pick<GoodsLine, "variantId">) | undefined {
  const line = goodsLine ?? (cloth?.kind === "stock" ? cloth : undefined);
  return line?.tracked && line.variantId !== undefined ? { ...line, variantId: line.variantId } : undefined;
}

const byVariant = (rows: readonly LedgerRow[]) => groupBy(rows, ({ variantId }) => variantId);
