import {
  correctionsOf,
  creditFiscalLines,
  finalFiscalLines,
  netDeclared,
  orderSurplus,
  type PastRecord,
  paymentFbrLines,
  reversedLines,
  splitByDeclared,
  undeclared,
} from "#shared/business/fiscal/declared-lines.ts";
import { fiscalRecordCovers, fiscalStatus } from "#shared/business/fiscal/fiscal-standing.ts";
import {
  onTopFiscalKeys,
  type OrderFiscalLine,
  orderFiscalLines,
  type TaxedOrder,
} from "#shared/business/fiscal/order-lines.ts";
import { formatOrderNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { calculateAmountPaid, paymentContributionOf } from "#shared/business/payments/payment-figures.ts";
import type { FiscalLine } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import type { FiscalInvoice, FiscalPaymentMode } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { appError } from "#shared/errors.ts";
import { compareInstants, trustedNow } from "#shared/utils/instants.ts";
import { addMoney, type Money, money, sumMoney } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** One rupee. */
const FBR_POS_FEE_AMOUNT = 1;

/** The customer pays it on top of a payment. It is never part of an order's total. */
export interface PosFee {
  readonly declared: Money;
  readonly charged: Money;
}

export const posFeeFor = (): PosFee => ({
  declared: money(FBR_POS_FEE_AMOUNT, "PKR"),
  charged: money(FBR_POS_FEE_AMOUNT, "PKR"),
});

const NO_POS_FEE: PosFee = { declared: money(0, "PKR"), charged: money(0, "PKR") };

/** The fee that a record of these payments declares, and what they carry of it. */
const visitFee = (payments: readonly Payment[]): PosFee => ({
  declared: posFeeFor().declared,
  charged: payments.find(({ posFee }) => posFee)?.posFee ?? NO_POS_FEE.charged,
});

export const hasFinal = (records: readonly PastRecord[]): boolean => records.some(({ kind }) => kind === "final");

interface Issuer {
  /** The counter's registration with the FBR. */
  readonly posId: string;
  readonly actor: { readonly id: string; readonly name: string };
}

/** Returns one record for all payments of a visit, or none if no part of them is declared to the FBR. */
export function paymentFiscalRecords(
  visit: TaxedOrder &
    Issuer & {
      readonly newId: () => string;
      readonly paidBefore: Money;
      readonly payments: readonly Payment[];
      /** All earlier fiscal records of the order. */
      readonly records: readonly PastRecord[];
    },
): FiscalInvoice[] {
  const { payments, paidBefore } = visit;
  const [first] = payments;
  if (!first) return [];
  const amount = sumMoney(
    payments.map((payment) => payment.amount),
    paidBefore.currencyCode,
  );
  const [lines = []] = paymentFbrLines({ ...visit, amounts: [amount] });
  if (lines.length === 0) return [];

  const buyer = first.fbrStanding?.buyer;
  // After the final no fee is due, even on money that is declared again.
  const fee = hasFinal(visit.records) ? NO_POS_FEE : visitFee(payments);
  return [
    {
      ...newRecord(visit.newId(), first.createdAt, visit, fee),
      brandId: first.brandId,
      storeId: first.storeId,
      deviceId: first.deviceId,
      kind: paymentFiscalKind(visit.garments),
      invoiceNumber: formatReceiptNumber(first),
      ...paymentRefs(payments),
      orderId: first.orderId,
      issuedAt: first.paidAt,
      lines,
      paymentMode: visitPaymentMode(payments.map(({ method }) => method)),
      ...(buyer && { buyer }),
    },
  ];
}

/** Whether a finished order has anything left to declare. */
export const isFinalDue = (lines: readonly OrderFiscalLine[], records: readonly FiscalInvoice[]): boolean =>
  !records.some(({ kind }) => kind === "final" || kind === "sale") && finalFiscalLines(lines, records).length > 0;

/**
 * Returns the record for the last hand-over. There is none after a final or a sale, or when nothing is left to declare,
 * because the fiscal program refuses an invoice without lines.
 */
export function finalFiscalRecord(
  handOver: Issuer & {
    readonly id: string;
    readonly now: string;
    readonly storeId: string;
    readonly deviceId: string;
    readonly order: Pick<Order, "id" | "brandId" | "deviceCode" | "orderNumber">;
    readonly lines: readonly OrderFiscalLine[];
    readonly records: readonly FiscalInvoice[];
    readonly payments: readonly Payment[];
    /** Payments taken at this hand-over that have no fiscal record of their own. */
    readonly visitPayments?: readonly Payment[] | undefined;
  },
): FiscalInvoice | undefined {
  const { id, now, order, records, visitPayments = [] } = handOver;
  if (!isFinalDue(handOver.lines, records)) return undefined;
  const lines = finalFiscalLines(handOver.lines, records);

  const advanceUsins = finalInvoiceRefs(records, order.id);
  const lastAdvance = records.find((record) => record.id === advanceUsins.at(-1));
  const { paymentMode, buyer } = finalPayer(visitPayments, lastAdvance, handOver.payments);
  return {
    ...newRecord(id, now, handOver, visitPayments.length > 0 ? visitFee(visitPayments) : NO_POS_FEE),
    brandId: order.brandId,
    storeId: handOver.storeId,
    deviceId: handOver.deviceId,
    kind: "final",
    invoiceNumber: `${formatOrderNumber(order)}-F`,
    ...paymentRefs(visitPayments),
    orderId: order.id,
    advanceUsins,
    issuedAt: now,
    lines,
    paymentMode,
    ...(buyer && { buyer }),
  };
}

interface Correction extends Issuer {
  readonly newId: () => string;
  readonly now: string;
  readonly deviceId: string;
  /** The refund that was given, or whatever was voided. */
  readonly paymentId: string;
  readonly order: TaxedOrder;
  /** All of the order's payments, after the refund or void. */
  readonly payments: readonly Payment[];
  /** All earlier fiscal records of the order. */
  readonly records: readonly FiscalInvoice[];
}

/**
 * Returns the records of a refund or a void. A refund and a voided receipt credit what is still declared of that money. A
 * voided refund declares again what it had credited.
 */
export function correctionFiscalRecords(correction: Correction): FiscalInvoice[] {
  const find = (wanted?: string) => correction.payments.find(({ id }) => id === wanted);
  const payment = find(correction.paymentId);
  if (payment?.type !== "refund") return payment ? creditRecords(correction, payment) : [];
  if (payment.cancelledAt) return redeclaringRecords(correction, payment);
  const receipt = find(payment.refundsPaymentId);
  return receipt ? creditRecords(correction, receipt, payment) : [];
}

/** `refund` is absent when the receipt is voided. */
function creditRecords(correction: Correction, receipt: Payment, refund?: Payment): FiscalInvoice[] {
  const { newId, now, records } = correction;
  const final = records.find(({ kind }) => kind === "final");
  // Money taken after the final was declared by that.
  const declared =
    records.find((record) => record.kind !== "credit" && fiscalRecordCovers(record, receipt.id)) ?? final;
  if (!declared) return [];
  const lines = correctedLines(declared, receipt, refund, correction);
  const holders = [declared, ...correctionsOf(declared, records).filter(({ kind }) => kind !== "credit")];
  const number = refund ? formatReceiptNumber(refund) : `${formatReceiptNumber(receipt)}-V`;
  return divideCredit(lines, holders, records).map((credited, index) => ({
    ...newRecord(newId(), refund?.createdAt ?? now, correction, NO_POS_FEE),
    brandId: receipt.brandId,
    storeId: receipt.storeId,
    deviceId: correction.deviceId,
    kind: "credit" as const,
    invoiceNumber: ownNumber(number, index),
    paymentId: (refund ?? receipt).id,
    orderId: receipt.orderId,
    refUsin: credited.holder.id,
    // Never earlier than the final, even if a clock was set back: an earlier credit would count as already offset by
    // it.
    issuedAt: trustedNow(refund?.paidAt ?? now, final?.issuedAt),
    lines: credited.lines,
    paymentMode: (refund ?? receipt).method,
    ...(declared.buyer && { buyer: declared.buyer }),
  }));
}

/**
 * They declare again what the refund credited, unless a final or another payment has declared the order's worth since. Each
 * names the credit that it takes back, so that the queue can tell whether the FBR has that.
 */
function redeclaringRecords(correction: Correction, refund: Payment): FiscalInvoice[] {
  const { newId, now, order, payments, records } = correction;
  const orderLines = orderFiscalLines({ ...order, currencyCode: refund.amount.currencyCode });
  const due = undeclared(orderLines, records, calculateAmountPaid(payments.map(paymentContributionOf)));
  const credits = records.filter((record) => record.kind === "credit" && fiscalRecordCovers(record, refund.id));
  return reversedLines(credits, due, records).map(({ record: credit, lines }, index) => {
    const isOfSale = records.some(({ id, kind }) => id === credit.refUsin && kind === "sale");
    return {
      ...newRecord(newId(), now, correction, NO_POS_FEE),
      brandId: refund.brandId,
      storeId: refund.storeId,
      deviceId: correction.deviceId,
      kind: isOfSale ? "sale" : "advance",
      invoiceNumber: ownNumber(`${formatReceiptNumber(refund)}-V`, index),
      paymentId: refund.id,
      orderId: refund.orderId,
      refUsin: credit.id,
      issuedAt: trustedNow(now, credit.issuedAt),
      lines,
      paymentMode: credit.paymentMode,
      ...(credit.buyer && { buyer: credit.buyer }),
    };
  });
}

/** The FBR may refuse a number that it has already, so a second record of one refund or void gets another. */
const ownNumber = (number: string, index: number): string => (index === 0 ? number : `${number}-${index + 1}`);

export const visitPaymentMode = ([first = "cash", ...others]: readonly PaymentMethod[]): FiscalPaymentMode =>
  others.every((method) => method === first) ? first : "mixed";

/** A sale of goods alone is complete in itself. Anything else is an advance, which a final completes. */
export function paymentFiscalKind(garments: readonly Pick<OrderDetail, "status" | "goodsLine">[]): "sale" | "advance" {
  const live = garments.filter(({ status }) => status !== "cancelled");
  return live.length > 0 && live.every(({ goodsLine }) => goodsLine) ? "sale" : "advance";
}

/** The ids of the order's advances, the oldest first. */
export const finalInvoiceRefs = (records: readonly FiscalInvoice[], orderId: string): string[] =>
  records
    .filter((record) => record.kind === "advance" && record.orderId === orderId)
    .sort((a, b) => compareInstants(a.issuedAt, b.issuedAt))
    .map(({ id }) => id);

function correctedLines(
  declared: FiscalInvoice,
  receipt: Payment,
  refund: Payment | undefined,
  { order, payments, records }: Correction,
) {
  const { amount } = refund ?? receipt;
  const covered = visitCovered(declared, payments);
  const corrections = correctionsOf(declared, records);
  // A final also declares what is still unpaid, so voiding its receipt must not take all of it back.
  const isUndoneWhole = !refund && !covered && declared.kind !== "final" && corrections.length === 0;
  if (isUndoneWhole) return declared.lines;

  const paidBefore = calculateAmountPaid(payments.map(paymentContributionOf)) + amount.amount;
  const lines = orderFiscalLines({ ...order, currencyCode: amount.currencyCode });
  const surplus = orderSurplus(lines, records, paidBefore);
  const credit = (paid: Money, paidBack: Money) =>
    creditFiscalLines(declared.lines, paid, paidBack, onTopFiscalKeys(order.garments), corrections, surplus);
  if (fiscalRecordCovers(declared, receipt.id)) return credit(covered ?? receipt.amount, amount);
  // The final declared the order's worth, whenever it is paid. Only what it is no longer worth is taken back.
  const unused = declared.lines.map(({ key, total }) => Math.min(surplus[0]?.ofLine.get(key) ?? 0, total.amount));
  const credited = money(Math.min(amount.amount, sumOf(unused)), amount.currencyCode);
  return credit(credited, credited);
}

/** Divides a credit among the records that declared the money, so that none is credited beyond its own lines. */
function divideCredit(
  lines: readonly FiscalLine[],
  holders: readonly FiscalInvoice[],
  records: readonly FiscalInvoice[],
) {
  let left = lines;
  const divided = holders.map((holder, index) => {
    // What the FBR refused to credit is still in its books.
    const credits = records.filter((record) => record.refUsin === holder.id && fiscalStatus(record) !== "rejected");
    const isLast = index === holders.length - 1;
    const { held, rest } = isLast ? { held: left, rest: [] } : splitByDeclared(left, netDeclared([holder, ...credits]));
    left = rest;
    return { holder, lines: [...held] };
  });
  return divided.filter((credited) => credited.lines.length > 0);
}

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

function finalPayer(
  visitPayments: readonly Payment[],
  lastAdvance: FiscalInvoice | undefined,
  payments: readonly Payment[],
): { readonly paymentMode: FiscalPaymentMode; readonly buyer?: FiscalInvoice["buyer"] | undefined } {
  const [first] = visitPayments;
  if (first) {
    return {
      paymentMode: visitPaymentMode(visitPayments.map(({ method }) => method)),
      buyer: first.fbrStanding?.buyer,
    };
  }
  if (lastAdvance) return lastAdvance;
  const last = payments
    .filter(({ type }) => type === "payment")
    .sort((a, b) => compareInstants(a.paidAt, b.paidAt))
    .at(-1);
  return { paymentMode: last?.method ?? "cash", buyer: last?.fbrStanding?.buyer };
}

const newRecord = (id: string, createdAt: string, { posId, actor }: Issuer, fee: PosFee) => ({
  id,
  createdAt,
  updatedAt: createdAt,
  version: 1,
  createdById: actor.id,
  createdByName: actor.name,
  lastModifiedById: actor.id,
  lastModifiedByName: actor.name,
  posId,
  posFeeDeclared: fee.declared,
  posFeeCharged: fee.charged,
  attempts: [],
});

function paymentRefs(payments: readonly Payment[]): Pick<FiscalInvoice, "paymentId" | "paymentIds"> {
  const ids = payments.map(({ id }) => id);
  return { ...(ids[0] && { paymentId: ids[0] }), ...(ids.length > 1 && { paymentIds: ids }) };
}
