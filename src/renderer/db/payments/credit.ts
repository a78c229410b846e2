import { creditFiscalRecord } from "#shared/business/fiscal/fiscal-records.ts";
import { fiscalRecordCovers } from "#shared/business/fiscal/fiscal-standing.ts";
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
  readonly receipt: Payment;
  /** Absent when the receipt is voided. */
  readonly refund?: Payment;
  readonly order: TaxedOrder;
  readonly counter: Tier3Counter;
  readonly actor: Actor;
  readonly now: string;
}

/** Credits whatever was declared for a receipt. Never throws: the refund or void is kept even if this fails. */
export function* recordCreditInvoice(books: Books, correction: Correction): Steps<void> {
  const { receipt, refund, order, counter, actor, now } = correction;
  try {
    const records = yield* recordsOfItsOrder(books, receipt);
    const { garments, payments } = yield* readEntries(books, { id: receipt.orderId, brandId: receipt.brandId });
    const issue = { ...issuerOf(counter, actor), id: newId(), now };
    const credit = creditFiscalRecord({
      ...issue,
      receipt,
      refund,
      order: { ...order, garments },
      payments,
      records,
    });
    if (credit) yield* books.fiscal_invoices.insert(credit);
  } catch (error) {
    const details = { receiptId: receipt.id, refundId: refund?.id ?? "" };
    logFiscalFailure("credit record not written for a Tier-3 correction", error, details);
  }
}

export function* wasCredited(books: Books, refund: Payment): Steps<boolean> {
  const records = yield* recordsOfItsOrder(books, refund);
  return records.some((record) => record.kind === "credit" && fiscalRecordCovers(record, refund.id));
}

const recordsOfItsOrder = (books: Books, { brandId, orderId }: Payment) =>
  books.fiscal_invoices.find(orderRecordsQuery(brandId, orderId));
