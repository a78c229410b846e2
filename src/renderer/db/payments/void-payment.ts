import { cancelPaymentSchema } from "#shared/inputs/payments.ts";
import { notOnTill, type Acting, requireCapability, requireOrder } from "#ui/db/acting.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { readTier3Counter } from "#ui/db/fiscal/counter.ts";
import { readTaxedOrder } from "#ui/db/fiscal/records.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { BOOKS, type Books, readEntries } from "#ui/db/payments/books.ts";
import { recordFiscalCorrection } from "#ui/db/payments/credit.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import { mirrorPaymentStatus } from "#ui/db/payments/payment-status.ts";
import { refuseVoid } from "#ui/db/payments/refusals.ts";
import { readFbrStanding } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Takes a receipt or refund that was entered in error out of every total. The row itself stays. */
export async function voidPayment(
  database: TillDatabase,
  paymentId: string,
  reason: string,
  context: Acting,
): Promise<void> {
  requireCapability(context, "payment.void", "Voiding a payment");
  const { version, orderId } = await database.write(BOOKS, (books) => readVoidable(books, paymentId));
  const input = checkedInput(cancelPaymentSchema, { id: paymentId, expectedVersion: version, reason });
  const standing = await readFbrStanding(database, context.brandId, context.storeId);
  const counter = await readTier3Counter(database, standing, context.deviceId);
  const order = await readTaxedOrder(database, await readLedger(database, orderId, context.currencyCode), standing);

  const { actor } = context;
  const now = nowAsDateString();
  const cancellation = {
    cancelledAt: now,
    cancelledById: actor.userId,
    cancelledByName: actor.name,
    cancellationReason: input.reason,
  };
  await database.write(BOOKS, function* (books) {
    // Checked again: a void from another till may have arrived meanwhile, with its own credit.
    const payment = yield* readVoidable(books, paymentId);
    yield* patchWithAudit(books.payments, paymentId, cancellation, actor);
    if (counter) yield* recordFiscalCorrection(books, { payment, order, counter, actor, now });
    yield* mirrorPaymentStatus(books, payment.orderId, context);
  });
}

function* readVoidable(books: Books, id: string) {
  const payment = yield* books.payments.get(id);
  if (!payment) throw notOnTill("That payment", "payments", id);
  const order = requireOrder(yield* books.orders.get(payment.orderId), payment.orderId);
  refuseVoid(payment, { order, ...(yield* readEntries(books, order)) });
  return payment;
}
