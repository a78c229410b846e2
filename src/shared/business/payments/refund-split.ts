import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { paymentContributionOf, refundableReceipts } from "#shared/business/payments/payment-figures.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** A receipt that can still be refunded. Amounts are in minor units. */
export interface RefundTarget extends Pick<Payment, "method" | "paidAt" | "paymentNumber"> {
  readonly paymentId: string;
  readonly receiptNumber: string;
  readonly amount: number;
  readonly refunded: number;
  readonly remaining: number;
}

export interface RefundSplitRow extends RefundTarget {
  /** The amount refunded from this receipt. */
  readonly take: number;
}

/**
 * The oldest receipt first, but rounded cash last: its rounding stops counting as paid once it is refunded in full, which
 * would leave the order owing a few cents.
 */
export function refundTargets(payments: readonly Payment[]): RefundTarget[] {
  const refundable = refundableReceipts(payments.map(paymentContributionOf)).filter(({ remaining }) => remaining > 0);
  return payments.toSorted(inRefundOrder).flatMap((payment) => {
    const receipt = refundable.find(({ id }) => id === payment.id);
    if (!receipt) return [];
    const { id: paymentId, ...figures } = receipt;
    const { method, paidAt, paymentNumber } = payment;
    return { paymentId, receiptNumber: formatReceiptNumber(payment), method, paidAt, paymentNumber, ...figures };
  });
}

/** Uses up the targets in order. The result adds up to less than `amount` if they hold less. */
export function allocateRefund(
  amount: number,
  targets: readonly Pick<RefundTarget, "paymentId" | "remaining">[],
): { readonly paymentId: string; readonly amount: number }[] {
  let left = Math.max(0, Math.trunc(amount));
  return targets.flatMap(({ paymentId, remaining }) => {
    const take = Math.min(left, remaining);
    if (!(take > 0)) return [];
    left -= take;
    return { paymentId, amount: take };
  });
}

export function proposeRefundSplit(amount: number, payments: readonly Payment[]): RefundSplitRow[] {
  const targets = refundTargets(payments);
  const takes = new Map(allocateRefund(amount, targets).map((entry) => [entry.paymentId, entry.amount]));
  return targets.map((target) => ({ ...target, take: takes.get(target.paymentId) ?? 0 }));
}

export const splitFits = (rows: readonly Pick<RefundSplitRow, "take" | "remaining">[], amount: number): boolean =>
  rows.every(({ take, remaining }) => Number.isInteger(take) && take >= 0 && take <= remaining) &&
  sumOf(rows.map(({ take }) => take)) === amount;

export const returnVisitInstants = (garments: readonly Pick<OrderDetail, "returns">[]): Set<string> =>
  new Set(garments.flatMap(({ returns = [] }) => returns.map(({ returnedAt }) => returnedAt)));

/** Head office stamps a return and its money with the same instant; nothing else links them. */
export const isReturnPayment = ({ paidAt }: Pick<Payment, "paidAt">, instants: ReadonlySet<string>): boolean =>
  instants.has(paidAt);

const inRefundOrder = (a: Payment, b: Payment): number =>
  Number(Boolean(a.cashRounding)) - Number(Boolean(b.cashRounding)) ||
  compareInstants(a.paidAt, b.paidAt) ||
  a.paymentNumber - b.paymentNumber;
