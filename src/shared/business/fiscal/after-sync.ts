import {
  missingByLine,
  reversedLines,
  standingLines,
  undeclared,
  unusedByLine,
  withoutLines,
} from "#shared/business/fiscal/declared-lines.ts";
import { hasFinal } from "#shared/business/fiscal/fiscal-records.ts";
import { fiscalRecordCovers } from "#shared/business/fiscal/fiscal-standing.ts";
import type { OrderFiscalLine } from "#shared/business/fiscal/order-lines.ts";
import {
  calculateAmountPaid,
  type PaymentContribution,
  refundableReceipts,
} from "#shared/business/payments/payment-figures.ts";
import type { FiscalLine } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { compareInstants, isAfter } from "#shared/utils/instants.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/*
 * Tills that were out of touch may have declared the same money, or corrected it, more than once. Once a till has all of
 * their records, it writes others that take back what was too much. Every till derives the same ones, with the same ids, so
 * it does not matter which of them stores them. The till of the record that went too far sends them.
 */

/**
 * The id of a record that several tills may write. Of these, only the one that reaches head office first counts, so none
 * is sent to the FBR before head office has it.
 */
export const sharedId = (id: string, mark: string): string => `${id}-${mark}`;

/** No other id has a hyphen. */
export const isSharedId = (id: string): boolean => id.includes("-");

/**
 * When the order was last paid, changed or declared. Corrections bear this time, because every till derives the same one,
 * and what they correct may be from last month.
 */
export const latestChangeOf = (
  { amendedAt }: Pick<Order, "amendedAt">,
  payments: readonly Pick<Payment, "paidAt" | "cancelledAt">[],
  records: readonly FiscalInvoice[],
): string =>
  [amendedAt, ...payments.flatMap((one) => [one.paidAt, one.cancelledAt]), ...records.map(({ issuedAt }) => issuedAt)]
    .filter((instant) => instant !== undefined)
    .reduce((latest, next) => (isAfter(next, latest) ? next : latest));

/**
 * Two tills may both have voided a payment, or one refunded what the other voided. Then the same sale was credited twice,
 * or a voided refund declared again twice. Takes back whatever the later correction took too much.
 */
export function reversedDoubles(records: readonly FiscalInvoice[], at: string): FiscalInvoice[] {
  return records.flatMap((corrected) => {
    const isCredit = corrected.kind === "credit";
    const corrections = records
      .filter(({ refUsin, paymentId }) => refUsin === corrected.id && (paymentId || !isCredit))
      .sort(byIssue);
    // A refund is voided once, and what is declared again for it need not be what was credited.
    let left = isCredit ? (corrections[0]?.lines ?? []) : corrected.lines;
    return corrections.flatMap((correction) => {
      const taken = standingLines(correction, records);
      const tooMuch = withoutLines(taken, left);
      left = withoutLines(left, taken);
      return tooMuch.length > 0 ? [reversalOf(correction, tooMuch, records, at)] : [];
    });
  });
}

/**
 * A final declares what is still owed. If another till took that money, or wrote a final too, the order is declared above
 * its worth. Takes that back, and declares again what was taken back too much.
 */
export function settledExcess(
  lines: readonly OrderFiscalLine[],
  records: readonly FiscalInvoice[],
  payments: readonly PaymentContribution[],
  at: string,
): FiscalInvoice[] {
  const paid = calculateAmountPaid(payments);
  const due = undeclared(lines, records, paid);
  const reverse = (reversed: readonly FiscalInvoice[], limitOf: (key: string) => number) =>
    reversedLines(reversed, Math.abs(due), records, limitOf).map((part) =>
      reversalOf(part.record, part.lines, records, at),
    );
  const declarations = records.filter(({ refUsin }) => !refUsin).sort(finalsFirst);
  if (due < 0) return reverse(declarations, unusedByLine(lines, records));

  const isPaid = paid === sumOf(lines.map(({ value }) => value.amount));
  // Money that no record names was taken before the branch was integrated, or for another authority. Only a final declares it.
  const isDeclared =
    hasFinal(records) ||
    refundableReceipts(payments).every(({ id }) => records.some((record) => fiscalRecordCovers(record, id)));
  const credits = records.filter(({ kind }) => kind === "credit");
  // Until the order is paid, the next payment declares what a void or a refund credited, but a final counts without any.
  const ofSyncs = credits.filter(
    ({ paymentId, refUsin }) => !paymentId && declarations.some(({ id }) => id === refUsin),
  );
  return reverse(isPaid && isDeclared ? credits : ofSyncs, missingByLine(lines, records));
}

/** So each payment stays declared by its own record. Of two finals, the later one went too far. */
const finalsFirst = (a: FiscalInvoice, b: FiscalInvoice): number =>
  Number(b.kind === "final") - Number(a.kind === "final") || byIssue(b, a);

const byIssue = (a: FiscalInvoice, b: FiscalInvoice): number =>
  compareInstants(a.issuedAt, b.issuedAt) || a.id.localeCompare(b.id);

/** It belongs to no payment: the payment's own records are the ones that its receipt names. */
function reversalOf(
  { paymentId: _paymentId, paymentIds: _paymentIds, advanceUsins: _advanceUsins, ...record }: FiscalInvoice,
  lines: FiscalLine[],
  records: readonly FiscalInvoice[],
  at: string,
): FiscalInvoice {
  let count = 1;
  while (records.some(({ id }) => id === sharedId(record.id, `R${count}`))) count++;
  const corrected = records.find(({ id }) => id === record.refUsin);
  const declaring = corrected?.kind === "sale" ? "sale" : "advance";
  const noFee = { ...record.posFeeDeclared, amount: 0 };
  return {
    ...record,
    id: sharedId(record.id, `R${count}`),
    createdAt: at,
    updatedAt: at,
    version: 1,
    kind: record.kind === "credit" ? declaring : "credit",
    invoiceNumber: `${record.invoiceNumber}-R${count}`,
    refUsin: record.id,
    issuedAt: at,
    lines,
    posFeeDeclared: noFee,
    posFeeCharged: noFee,
    attempts: [],
  };
}
