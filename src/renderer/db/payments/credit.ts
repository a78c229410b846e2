import { correctionFiscalRecords } from "#shared/business/fiscal/fiscal-records.ts";
import type { TaxedOrder } from "#shared/business/fiscal/order-lines.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { Actor } from "#ui/db/audit.ts";
import type { Tier3Counter } from "#ui/db/fiscal/counter.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { issuerOf, orderRecordsQuery } from "#ui/db/fiscal/records.ts";
import { newId } from "#ui/db/ids.ts";
import { type Books, readEntries } from "#ui/db/payments/books.ts";
import type { Steps } from "#ui/db/store/port.ts";

interface Correction {
  /** The refund that was given, or whatever was voided. Run this after the change. */
  readonly payment: Pick<Payment, "id" | "brandId" | "orderId">;
  readonly order: TaxedOrder;
  readonly counter: Tier3Counter;
  readonly actor: Actor;
  readonly now: string;
}

/** Keeps what is declared equal to what is held. Never throws: the refund or void is kept even if this fails. */
export function* recordFiscalCorrection(books: Books, correction: Correction): Steps<void> {
  const { payment, order, counter, actor, now } = correction;
  const { id: paymentId, brandId, orderId } = payment;
  try {
    const records = yield* books.fiscal_invoices.find(orderRecordsQuery(brandId, orderId));
    const { garments, payments } = yield* readEntries(books, { id: orderId, brandId });
    const issue = { ...issuerOf(counter, actor), newId, now };
    const entries = { paymentId, order: { ...order, garments }, payments, records };
    for (const record of correctionFiscalRecords({ ...issue, ...entries })) yield* books.fiscal_invoices.insert(record);
  } catch (error) {
    logFiscalFailure("fiscal record not written for a Tier-3 correction", error, { paymentId });
  }
}
