import { type PastRecord, splitByDeclared, sumsByKey } from "#shared/business/fiscal/declared-lines.ts";
import type { FiscalLine } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";

/**
 * Two tills that were offline may both have voided a payment, or one refunded what the other voided. Then the same sale
 * was credited twice, or a voided refund declared again twice. Returns the records that take back whatever the later
 * correction took too much.
 *
 * Every till derives the same ones, with the same ids, so it does not matter which of them stores them. The till of the
 * later correction sends them.
 */
export function reversedDoubles(records: readonly FiscalInvoice[]): FiscalInvoice[] {
  return records.flatMap((corrected) => {
    const isCredit = corrected.kind === "credit";
    const corrections = correctionsInOrder(corrected, records).filter(({ paymentId }) => paymentId || !isCredit);
    // A refund is voided once, and what is declared again for it need not be what was credited.
    let left = isCredit ? (corrections[0]?.lines ?? []) : corrected.lines;
    return corrections.flatMap((correction) => {
      const taken = standingLines(correction, records);
      const tooMuch = withoutLines(taken, left);
      left = withoutLines(left, taken);
      return tooMuch.length > 0 ? [reversalOf(correction, tooMuch, corrected, records)] : [];
    });
  });
}

const correctionsInOrder = <Record extends PastRecord>({ id }: PastRecord, records: readonly Record[]): Record[] =>
  records
    .filter(({ refUsin }) => refUsin === id)
    .sort((a, b) => compareInstants(a.issuedAt, b.issuedAt) || a.id.localeCompare(b.id));

/** What a record still says, after all that corrected it. */
const standingLines = (record: PastRecord, records: readonly PastRecord[]): readonly FiscalLine[] =>
  withoutLines(
    record.lines,
    correctionsInOrder(record, records).flatMap((correction) => standingLines(correction, records)),
  );

const withoutLines = (lines: readonly FiscalLine[], taken: readonly FiscalLine[]): FiscalLine[] =>
  splitByDeclared(lines, sumsByKey(taken)).rest;

/** It belongs to no payment: the payment's own records are the ones that its receipt names. */
function reversalOf(
  { paymentId: _paymentId, ...correction }: FiscalInvoice,
  lines: FiscalLine[],
  corrected: FiscalInvoice,
  records: readonly FiscalInvoice[],
): FiscalInvoice {
  const suffix = `R${correctionsInOrder(correction, records).length + 1}`;
  const declaring = corrected.kind === "sale" ? "sale" : "advance";
  return {
    ...correction,
    id: `${correction.id}-${suffix}`,
    version: 1,
    updatedAt: correction.createdAt,
    kind: correction.kind === "credit" ? declaring : "credit",
    invoiceNumber: `${correction.invoiceNumber}-${suffix}`,
    refUsin: correction.id,
    lines,
    attempts: [],
  };
}
