import { creditFiscalRecord } from "#shared/business/fiscal/fiscal-records.ts";
import { fiscalRecordCovers } from "#shared/business/fiscal/fiscal-standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { appError } from "#shared/errors.ts";
import { addMoney, type Money } from "#shared/utils/money.ts";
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
  readonly counter: Tier3Counter;
  readonly actor: Actor;
  readonly now: string;
}

/** Credits whatever was declared for a receipt. Never throws: the refund or void is kept even if this fails. */
export function* recordCreditInvoice(books: Books, { receipt, refund, counter, actor, now }: Correction): Steps<void> {
  try {
    const records = yield* recordsOfItsOrder(books, receipt);
    const declared = records.find((record) => record.kind !== "credit" && fiscalRecordCovers(record, receipt.id));
    if (!declared) return;
    const { garments, payments } = yield* readEntries(books, { id: receipt.orderId, brandId: receipt.brandId });
    const covered = visitCovered(declared, payments);
    const issue = { ...issuerOf(counter, actor), id: newId(), now };
    const credit = creditFiscalRecord({ ...issue, declared, receipt, refund, covered, garments, records });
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

/** The sum of a record's payments, when it carries several. */
function visitCovered(record: FiscalInvoice, payments: readonly Payment[]): Money | undefined {
  const amountOf = (id: string) => {
    const payment = payments.find((each) => each.id === id);
    if (payment) return payment.amount;
    const message = `payment ${id} of fiscal record ${record.id} is not on this till`;
    throw appError("RECORD_NOT_FOUND", message, { collection: "payments", id });
  };
  return record.paymentIds?.map(amountOf).reduce(addMoney);
}
