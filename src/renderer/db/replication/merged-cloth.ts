import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { OUTBOX_HOOK } from "#ui/db/outbox/outbox-hook.ts";
import type { ReceiveResult } from "#ui/db/replication/reconcile.ts";
import { cancellationOf, movementRow, stockMovementAudit } from "#ui/db/sagas/stock-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { getRecord } from "#ui/db/store/requests.ts";
import type { WriteScope } from "#ui/db/store/write-scope.ts";

/**
 * Writes what a merge changes in stock, in the name of the user who amended the garment, if the merge has kept it. This
 * must run in the merge's transaction: afterwards no garment refers to the sale of dropped cloth, so it could never be
 * reversed.
 */
export function* writeClothChanges(scope: WriteScope, received: ReceiveResult | undefined): Steps<void> {
  const { putBack = [], soldAnew } = received?.cloth ?? {};
  for (const garment of putBack) {
    const sale = yield* saleOf(garment);
    if (sale) yield* record(scope, cancellationOf(sale, sale.row));
  }
  const sale = soldAnew && (yield* saleOf(soldAnew));
  if (sale) yield* record(scope, { ...sale.row, id: sale.saleMovementId, reason: "sale" });
}

function* saleOf(garment: OrderDetail) {
  const { id: orderDetailId, brandId, storeId, amendedById, amendedByName } = garment;
  const { saleMovementId, productId, variantId, quantity } = garment.cloth ?? {};
  if (!saleMovementId || !productId || !variantId || !quantity) return undefined;
  // The other till's sale may not have arrived yet.
  const stored = (yield* getRecord("stock_movements", saleMovementId)) as StockMovement | undefined;
  const reference = stored?.referenceNumber && { referenceNumber: stored.referenceNumber };
  const sold = { brandId, storeId, orderDetailId, productId, variantId, quantity, ...reference };
  const sale = { ...sold, saleMovementId, cancelMovementId: newId() };
  const now = nowAsDateString();
  return { ...sale, row: movementRow(sale, stockMovementAudit(amendedById, amendedByName, now), now) };
}

const record = (scope: WriteScope, after: StockMovement): Steps<void> =>
  OUTBOX_HOOK.write(scope, { collection: "stock_movements", id: after.id, after }, undefined);
