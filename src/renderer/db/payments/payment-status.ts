import { log } from "#bridge/page/client.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { toAppError } from "#shared/errors.ts";
import type { Acting } from "#ui/db/acting.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { BOOKS, type Books, readEntries } from "#ui/db/payments/books.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type StatusContext = Pick<Acting, "actor" | "currencyCode">;

/** Updates the stored payment status that lists filter by. Call it after changing an order's total. Never rejects. */
export const syncPaymentStatus = (database: TillDatabase, orderId: string, context: StatusContext): Promise<void> =>
  database
    .write(BOOKS, (books) => mirrorPaymentStatus(books, orderId, context))
    .catch((error: unknown) => logNotUpdated(orderId, error));

/** `syncPaymentStatus` as a step of a transaction. */
export function* mirrorPaymentStatus(books: Books, orderId: string, context: StatusContext): Steps<void> {
  try {
    const order = yield* books.orders.get(orderId);
    if (!order) {
      log.warn("payments", "the payment-status mirror has no order to patch", { orderId });
      return;
    }
    const { garments, payments } = yield* readEntries(books, order);
    const totals = orderTotals(order, garments, payments, context.currencyCode);
    const status = totals.computedPaymentStatus;
    if (status !== order.paymentStatus) {
      yield* patchWithAudit(books.orders, orderId, { paymentStatus: status }, context.actor);
      return;
    }
    const figures = { amountPaid: totals.computedAmountPaid.amount, total: totals.computedTotal.amount };
    const details = { orderId, status, payments: payments.length, ...figures };
    if (status === "unpaid") log.info("payments", "the payment-status mirror settled on unpaid", details);
    else log.debug("payments", "the payment-status mirror was already in line", details);
  } catch (error) {
    logNotUpdated(orderId, error);
  }
}

const logNotUpdated = (orderId: string, error: unknown) =>
  log.warn("payments", "the payment-status mirror was not updated", { orderId, code: toAppError(error).code });
