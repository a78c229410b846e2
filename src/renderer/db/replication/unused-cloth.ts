import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { OUTBOX_HOOK } from "#ui/db/outbox/outbox-hook.ts";
import type { ReceiveResult } from "#ui/db/replication/reconcile.ts";
import { cancellationOf, movementRow, stockMovementAudit } from "#ui/db/sagas/stock-steps.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { getRecord } from "#ui/db/store/requests.ts";
import type { WriteScope } from "#ui/db/store/write-scope.ts";

/**
 * Cancels the sale of cloth that a merge has dropped, in the name of the user who chose it. This must run in the
 * merge's transaction: afterwards no garment refers to the sale, so it could never be reversed.
 */
export function* putBackUnusedCloth(scope: WriteScope, received: ReceiveResult | undefined): Steps<void> {
  for (const garment of received?.withUnusedCloth ?? []) {
    const { id: orderDetailId, brandId, storeId, amendedById, amendedByName } = garment;
    const { saleMovementId, productId, variantId, quantity } = garment.cloth ?? {};
    if (!saleMovementId || !productId || !variantId || !quantity || !amendedById) continue;
    // The other till's sale may not have arrived yet.
    const stored = (yield* getRecord("stock_movements", saleMovementId)) as StockMovement | undefined;
    const reference = stored?.referenceNumber && { referenceNumber: stored.referenceNumber };
    const sold = { brandId, storeId, orderDetailId, productId, variantId, quantity, ...reference };
    const sale = { ...sold, saleMovementId, cancelMovementId: newId() };
    const now = nowAsDateString();
    const after = cancellationOf(sale, movementRow(sale, stockMovementAudit(amendedById, amendedByName, now), now));
    yield* OUTBOX_HOOK.write(scope, { collection: "stock_movements", id: after.id, after }, undefined);
  }
}
