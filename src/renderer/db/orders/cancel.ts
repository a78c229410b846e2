/*
 * Cancels one garment or a whole order, and opens a cancelled order again when a part of it turns
 * out to have been handed over. Both cancellations check the capability and the reason first, then
 * read the records, look for an obstacle and work out the stock sales to reverse and the discount
 * that remains. Cancelling a garment passes to the order's cancellation when `cancelTargetOf` says
 * so. Changes that move stock run as a plan through `runOrderChange`, which may return a failure,
 * while a garment without stock to put back is cancelled in a single write on the books.
 */
import { log } from "#bridge/page/client.ts";
import {
  cancelTargetOf,
  defaultClothRestock,
  discountAfterCancelling,
  type GarmentCancelObstacle,
  garmentCancelObstacle,
  isCancellable,
  type OrderCancelObstacle,
  orderCancelObstacle,
  totalsAfterCancelling,
} from "#shared/business/orders/cancelling.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { type Acting, garmentOf, orderOf, requireGarment, requireCapability } from "#ui/db/acting.ts";
import { amendedBy, patchWithAudit } from "#ui/db/audit.ts";
import { prepareFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { changeBy, runOrderChange, settleOrder } from "#ui/db/orders/change-order.ts";
import { type GarmentToCancel, planCancelGarment, planCancelOrder } from "#ui/db/orders/change-plans.ts";
import { paymentsOf, readGarments } from "#ui/db/orders/order-view.ts";
import { BOOKS, readEntries } from "#ui/db/payments/books.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { FailedRun } from "#ui/db/sagas/run-at-once.ts";
import { goodsSalesToReverse } from "#ui/db/stock/order-stock.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

type CancelOutcome =
  | FailedRun
  | {
      readonly kind: "cancelled";
      /** The whole order was to be cancelled, but it stays open for the garments that were handed over. */
      readonly orderLeftOpen?: true;
    };

/** Cancels the order if that is the garment's `cancelTargetOf`. */
export async function cancelGarment(
  database: TillDatabase,
  garmentId: string,
  reason: string,
  context: Acting,
  options: { readonly clothBackInStock?: boolean | undefined } = {},
): Promise<CancelOutcome> {
  requireCapability(context, "order.cancel", "Cancelling a garment");
  // A refusal is thrown, so these checks stand before the first read and nothing has been changed
  // when one of them fails.
  requireReason(reason);
  const garment = await garmentOf(database, garmentId);
  refuseGarmentCancel(garment);
  const { orderId } = garment;
  const order = await orderOf(database, orderId);
  const restocks = options.clothBackInStock ?? defaultClothRestock(garment);
  const garments = await readGarments(database, order);
  // The choice about the cloth is passed on as a list. An empty list tells `cancelOrder` to put no
  // cut cloth back, whereas leaving it out would make it decide by the default again.
  if (cancelTargetOf(order, garments, garment) === "order") {
    return cancelOrder(database, orderId, reason, context, { clothBackInStock: restocks ? [garmentId] : [] });
  }

  const salesToReverse = restocks ? await goodsSalesToReverse(database, order, [garment]) : [];
  // This is awaited here because the write below runs a plain generator, which cannot await. The
  // writer it returns is handed to whichever path is taken.
  const writeFinal = await prepareFinalInvoice(database, orderId, context);
  const discount = discountAfterCancelling(order, garments, garment);
  // With stock to put back, the garment and the stock change as steps of one plan. Without it, the
  // code below needs no plan.
  if (salesToReverse.length > 0) {
    const cancellation = { ...changeBy(context), orderId, reason, salesToReverse, discount };
    const plan = planCancelGarment({ ...cancellation, garment: toCancel(garment) });
    return (await runOrderChange(database, orderId, plan, context, writeFinal)) ?? { kind: "cancelled" };
  }

  const { actor } = context;
  await database.write(BOOKS, function* (books) {
    // The garment is read and checked again inside the write, since it may have been handed over
    // or cancelled after the first check.
    refuseGarmentCancel(requireGarment(yield* books.order_details.get(garmentId), garmentId));
    const cancelled = { status: "cancelled", cancelledAt: nowAsDateString(), cancellationReason: reason } as const;
    // The bin is cleared together with the status, so a cancelled garment no longer occupies a
    // shelf.
    yield* patchWithAudit(
      books.order_details,
      garmentId,
      { ...cancelled, shelfId: undefined, ...amendedBy(actor) },
      actor,
    );
    if (discount) yield* patchWithAudit(books.orders, orderId, { discount: discount.after }, actor);
    // Settling belongs to the same write, so the garment cannot be stored as cancelled without the
    // order being settled for it.
    yield* settleOrder(books, orderId, context, writeFinal);
  });
  return { kind: "cancelled" };
}

/** `clothBackInStock` lists the garments whose cloth goes back; without it, `defaultClothRestock` decides. */
export async function cancelOrder(
  database: TillDatabase,
  orderId: string,
  reason: string,
  context: Acting,
  { clothBackInStock }: { readonly clothBackInStock?: readonly string[] | undefined } = {},
): Promise<CancelOutcome> {
  requireCapability(context, "order.cancel", "Cancelling an order");
  requireReason(reason);
  const order = await orderOf(database, orderId);
  const [garments, payments] = await Promise.all([readGarments(database, order), paymentsOf(database, order).exec()]);
  const obstacle = orderCancelObstacle(order, garments);
  if (obstacle) refuse(FIELD_OF[obstacle] ?? "status", obstacle, ORDER_REFUSALS[obstacle]);

  // An empty list means that no cloth goes back, because `includes` then gives false and `??` does
  // not replace false. Only a missing list falls through to the default.
  const restocks = (garment: OrderDetail) => clothBackInStock?.includes(garment.id) ?? defaultClothRestock(garment);
  // A line without cloth is passed on whatever its status, because the lines of a goods sale are
  // already delivered when the sale is cancelled. Cloth goes back only from a garment that can
  // itself still be cancelled.
  const goingBack = garments.filter((garment) => !garment.cloth || (isCancellable(garment) && restocks(garment)));
  const salesToReverse = await goodsSalesToReverse(database, order, goingBack);
  const after = totalsAfterCancelling({ order, garments, payments }, context.currencyCode);
  // If a garment of 1000 was handed over and another is cancelled, 1000 is still owed for the
  // first, so the order has to stay open.
  const leavesOrderOpen = after.computedTotal.amount > 0;
  const writeFinal = await prepareFinalInvoice(database, orderId, context);
  const plan = planCancelOrder({
    ...changeBy(context),
    orderId,
    reason,
    garments: garments.filter(isCancellable).map(toCancel),
    salesToReverse,
    discount: discountAfterCancelling(order, garments, "order"),
    leavesOrderOpen,
  });
  const failure = await runOrderChange(database, orderId, plan, context, writeFinal);
  return failure ?? { kind: "cancelled", ...(leavesOrderOpen && { orderLeftOpen: true }) };
}

/**
 * Another till, unaware of the cancellation, has handed over a part of the order. Leaves the order open for it, as
 * `cancelOrder` would have done, or nobody could take the money for that part. Never rejects.
 */
export const reopenForHandOver = (database: TillDatabase, orderId: string, context: Acting): Promise<void> =>
  database
    .write(BOOKS, function* (books) {
      const order = yield* books.orders.get(orderId);
      if (!order?.cancelledAt) return;
      const { garments, payments } = yield* readEntries(books, order);
      // Rebuilds the garments as they stood before the cancellation, for the sums only; none of
      // them is written. A garment cancelled earlier has another `cancelledAt` and stays
      // cancelled, and one that was handed over keeps its status.
      const before = garments.map((garment): OrderDetail => {
        const wasCancelledWithIt = garment.cancelledAt === order.cancelledAt;
        return wasCancelledWithIt ? { ...garment, status: "pending" } : garment;
      });
      const after = totalsAfterCancelling({ order, garments: before, payments }, context.currencyCode);
      // With nothing left to charge, the order stays cancelled.
      if (after.computedTotal.amount === 0) return;
      // The discount is worked out from the rebuilt garments, so it shrinks to the share of what
      // was handed over. If there is no change to make, the stored discount is kept.
      const discount = discountAfterCancelling(order, before, "order")?.after ?? order.discount;
      const open = { cancelledAt: undefined, cancellationReason: undefined, discount };
      yield* patchWithAudit(books.orders, orderId, open, context.actor);
    })
    .catch((error: unknown) => {
      log.warn("orders", "a cancelled order was not opened again", { orderId, code: toAppError(error).code });
    });

function requireReason(reason: string): void {
  if (!reason.trim()) refuse("reason", "required", "Say why it is being cancelled.");
}

function refuseGarmentCancel(garment: OrderDetail): void {
  const obstacle = garmentCancelObstacle(garment);
  if (!obstacle) return;
  // For a handed-over garment the refusal names its actual status, such as "delivered", and
  // otherwise the obstacle itself.
  const constraint = obstacle === "handed_over" ? garment.status : obstacle;
  refuse(FIELD_OF[obstacle] ?? "status", constraint, GARMENT_REFUSALS[obstacle]);
}

/**
 * Keeps the earlier status and bin, from which a failed plan can put the garment back.
 */
const toCancel = ({ id, status, shelfId, version }: OrderDetail): GarmentToCancel => ({
  id,
  previousStatus: status,
  previousShelfId: shelfId,
  version,
});

/**
 * Obstacles that are not listed here are reported on the "status" field.
 */
const FIELD_OF: Partial<Record<GarmentCancelObstacle | OrderCancelObstacle, string>> = {
  already: "cancelledAt",
  order_has_returns: "returns",
};

const HAS_RETURNS = "This order has a customer return, so it cannot be cancelled. Record another return instead.";

const GARMENT_REFUSALS: Readonly<Record<GarmentCancelObstacle, string>> = {
  cancelled: "That garment is already cancelled.",
  handed_over: "That garment has already been handed over, so it cannot be cancelled.",
  with_designer: "A designer is holding this garment. Take it back from them first, then cancel it.",
  order_has_returns: HAS_RETURNS,
};

const ORDER_REFUSALS: Readonly<Record<OrderCancelObstacle, string>> = {
  already: "That order is already cancelled.",
  nothing_cancellable:
    "Every garment on this order has already been collected or cancelled, so there is nothing left to cancel.",
  with_designer: "A designer is holding a garment on this order. Take it back from them first, then cancel the order.",
  order_has_returns: HAS_RETURNS,
};
