import type { PrintDocumentOf, ReceiptFiscal } from "#bridge/print-job.ts";
import { standingLines } from "#shared/business/fiscal/declared-lines.ts";
import {
  fbrNumberOf,
  fiscalRecordCovers,
  lateFbrNumberAt,
  receiptFbrState,
} from "#shared/business/fiscal/fiscal-standing.ts";
import { orderFiscalLines } from "#shared/business/fiscal/order-lines.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { paymentContributionOf, refundableReceipts } from "#shared/business/payments/payment-figures.ts";
import { onFbrInvoice } from "#shared/business/tax/line-rule.ts";
import { resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { compareInstants, isAtOrAfter } from "#shared/utils/instants.ts";
import { sumMoney } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import type { ReceiptContext } from "#ui/papers/context.ts";
import { latestStanding } from "#ui/papers/tax-blocks.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

const INTEGRATED_TIER = 3;

/** Returns the FBR block, or the note printed instead when an integrated branch had nothing to declare. */
export function fiscalFor(
  context: ReceiptContext,
): Pick<PrintDocumentOf<"customer_receipt">, "fiscal" | "notFbrInvoice"> {
  const { brand, store, fiscalRecords } = context;
  const { order, garments, payments } = context.view;
  if (fiscalRecords.some(isDeclaration)) return { fiscal: receiptFiscalFor(fiscalRecords, payments) };
  if (latestStanding(payments.filter(({ type }) => type === "payment"))?.tier !== INTEGRATED_TIER) return {};
  const lines = orderFiscalLines({
    currencyCode: brand.currencyCode,
    businessLine: order.businessLine,
    tax: resolveFbrStanding(brand, store).tax,
    garments: garmentsAsCounted(order, garments),
    orderDiscount: order.discount,
  });
  return lines.some(({ authority, value }) => onFbrInvoice(authority) && value.amount > 0)
    ? {}
    : { notFbrInvoice: true };
}

/** The block of the newest credit that carries one of a return visit's payments. */
export function creditFiscalFor(
  records: readonly FiscalInvoice[],
  paymentIds: readonly string[],
): ReceiptFiscal | undefined {
  const credit = newestOf(
    records.filter((record) => !isDeclaration(record) && paymentIds.some((id) => fiscalRecordCovers(record, id))),
  );
  if (!credit) return undefined;
  return {
    kind: "credit",
    ...identityOf(credit),
    ...(credit.refUsin && { refs: [referenceTo(credit.refUsin, records)] }),
  };
}

function receiptFiscalFor(records: readonly FiscalInvoice[], payments: readonly Payment[]): ReceiptFiscal | undefined {
  // A final stands for its advances, but not for what was added to the order and paid after it.
  const completed = new Set(records.flatMap(({ advanceUsins = [] }) => advanceUsins));
  const undone = records.flatMap(({ kind, refUsin }) => (kind !== "credit" && refUsin ? [refUsin] : []));
  const isOwnInvoice = (one: FiscalInvoice) => !one.refUsin || replacesInvoice(one, completed, records);
  const invoices = records.filter((one) => isDeclaration(one) && !completed.has(one.id) && isOwnInvoice(one));
  // Of two finals, or of a final and another till's invoice, one may have been taken back.
  const record = newestOf(invoices.filter((one) => standingLines(one, records).length > 0)) ?? newestOf(invoices);
  if (!record) return undefined;
  const isFinal = record.kind === "final";
  const tier = isFinal ? INTEGRATED_TIER : payments.find(({ id }) => id === record.paymentId)?.fbrStanding?.tier;
  if (receiptFbrState(tier, record) === "none") return undefined;

  const covered = coveredPayments(record, payments);
  const credits = records.filter(
    ({ id, kind, refUsin, issuedAt }) =>
      kind === "credit" &&
      !undone.includes(id) &&
      (refUsin === record.id || (isFinal && isAtOrAfter(issuedAt, record.issuedAt))),
  );
  const wholeReceipts = refundableReceipts(payments.map(paymentContributionOf)).filter(
    ({ refunded }) => refunded === 0,
  );
  const isUntouched = covered?.every(({ id }) => wholeReceipts.some((receipt) => receipt.id === id));
  const refs = isFinal ? (record.advanceUsins ?? []).map((usin) => referenceTo(usin, records)) : [];
  return {
    kind: isFinal ? "final" : "invoice",
    ...identityOf(record),
    ...(covered && record.paymentMode === "mixed" && { methods: [...new Set(covered.map(({ method }) => method))] }),
    // After a refund or void, what was paid with this invoice is no longer true, even if nothing had to be credited.
    fee: covered && isUntouched && credits.length === 0 ? feeFor(record, covered) : undefined,
    ...(refs.length > 0 && { refs }),
    ...(credits.length > 0 && { creditedBy: credits.map(({ id }) => referenceTo(id, records)) }),
    ...(fbrNumberOf(record) && lateFbrNumberAt(record) && { reprintedWithNumber: true }),
  };
}

/**
 * After a voided refund the receipt names the same invoice as before, unless all of that was credited and declared again:
 * then the new one counts. A final stays, because it also stands for the advances. What a sync declared again belongs to no
 * payment, and replaces nothing.
 */
function replacesInvoice(
  again: FiscalInvoice,
  completed: ReadonlySet<string>,
  records: readonly FiscalInvoice[],
): boolean {
  const credit = records.find(({ id }) => id === again.refUsin);
  const invoice = records.find(({ id }) => id === credit?.refUsin);
  return (
    again.paymentId !== undefined &&
    invoice !== undefined &&
    invoice.kind !== "final" &&
    !completed.has(invoice.id) &&
    totalOf(again) === totalOf(invoice)
  );
}

const totalOf = ({ lines }: FiscalInvoice): number => sumOf(lines.map(({ total }) => total.amount));

/** A rejected record prints as offline: the customer gets its USIN either way. */
function identityOf(record: FiscalInvoice): Pick<ReceiptFiscal, "standing" | "usin" | "invoiceNumber" | "paymentMode"> {
  const value = fbrNumberOf(record);
  return {
    standing: value ? { state: "accepted", fbrNumber: { value } } : { state: "offline" },
    usin: record.id,
    invoiceNumber: record.invoiceNumber,
    paymentMode: record.paymentMode,
  };
}

/** `undefined` when the record names no payment, or one that is not on this till. */
function coveredPayments(record: FiscalInvoice, payments: readonly Payment[]): Payment[] | undefined {
  const ids = record.paymentIds ?? (record.paymentId ? [record.paymentId] : []);
  const covered = ids.flatMap((id) => payments.find((payment) => payment.id === id) ?? []);
  return ids.length > 0 && covered.length === ids.length ? covered : undefined;
}

function feeFor({ posFeeCharged: fee }: FiscalInvoice, covered: readonly Payment[]): ReceiptFiscal["fee"] {
  const amounts = covered.map(({ amount }) => amount);
  if (fee.amount === 0 || amounts.some(({ currencyCode }) => currencyCode !== fee.currencyCode)) return undefined;
  return {
    mode: "charged",
    charged: formatMoney(fee),
    payToday: formatMoney(sumMoney([fee, ...amounts], fee.currencyCode)),
  };
}

function referenceTo(usin: string, records: readonly FiscalInvoice[]): string {
  const record = records.find(({ id }) => id === usin);
  return (record && fbrNumberOf(record)) ?? usin;
}

const isDeclaration = ({ kind }: FiscalInvoice): boolean => kind !== "credit";

const newestOf = (records: readonly FiscalInvoice[]): FiscalInvoice | undefined =>
  records.toSorted((a, b) => compareInstants(b.issuedAt, a.issuedAt))[0];
