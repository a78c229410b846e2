import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { OrderPaymentStatus } from "#shared/constants/catalogue.ts";
import type { PaymentType } from "#shared/constants/payments.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** What one payment adds to its order's figures, in plain minor units. */
export interface PaymentContribution {
  readonly id: string;
  readonly type: PaymentType;
  readonly amount: number;
  readonly cancelledAt?: string;
  readonly refundsPaymentId?: string;
  readonly cashRounding?: number;
}

export type CountedPayment = Pick<
  Payment,
  "id" | "type" | "amount" | "cancelledAt" | "refundsPaymentId" | "cashRounding"
>;

/**
 * Always use this to convert a payment: without its rounding and its refund link, a settled order would show as owing.
 */
export function paymentContributionOf(payment: CountedPayment): PaymentContribution {
  const { id, type, amount, cancelledAt, refundsPaymentId, cashRounding } = payment;
  return {
    id,
    type,
    amount: amount.amount,
    ...(cancelledAt && { cancelledAt }),
    ...(refundsPaymentId && { refundsPaymentId }),
    ...(cashRounding && { cashRounding: cashRounding.amount }),
  };
}

/** The money that the shop holds for the order: receipts less refunds, without the voided ones. */
export const calculateMoneyReceived = (payments: readonly PaymentContribution[]): number =>
  amountOf(live(payments, "payment")) - amountOf(live(payments, "refund"));

interface RefundableReceipt {
  readonly id: string;
  readonly amount: number;
  readonly refunded: number;
  /** Excludes cash rounding. */
  readonly remaining: number;
}

/** Returns every live receipt, including those with nothing left to refund. */
export const refundableReceipts = (payments: readonly PaymentContribution[]): RefundableReceipt[] =>
  live(payments, "payment").map(({ id, amount }) => {
    const refunded = refundedAmountOf(id, payments);
    return { id, amount, refunded, remaining: amount - refunded };
  });

/** What cash receipts were rounded down by. A receipt's rounding stops counting once it is refunded in full. */
export const calculateCashRounding = (payments: readonly PaymentContribution[]): number =>
  sumOf(
    live(payments, "payment").map(({ id, amount, cashRounding }) =>
      cashRounding && refundedAmountOf(id, payments) < amount ? cashRounding : 0,
    ),
  );

export const calculateAmountPaid = (payments: readonly PaymentContribution[]): number =>
  calculateMoneyReceived(payments) + calculateCashRounding(payments);

interface RefundOf {
  readonly refundsPaymentId: string;
  readonly amount: number;
}

/** With the refunds in place, because a receipt that is refunded in full loses its rounding. */
export const amountPaidAfter = (payments: readonly CountedPayment[], refunds: readonly RefundOf[]): number =>
  calculateAmountPaid([
    ...payments.map(paymentContributionOf),
    ...refunds.map((refund) => ({ ...refund, id: "", type: "refund" }) as const),
  ]);

export const calculateBalanceDue = (total: number, amountPaid: number): number => Math.max(0, total - amountPaid);

/** What the customer is owed back. A rounding was never received, so it is never paid out. */
export const calculateOverpaidAmount = (total: number, amountPaid: number, moneyReceived: number): number =>
  Math.max(0, Math.min(amountPaid - total, moneyReceived));

/** An order with a total of 0 counts as paid. */
export function deriveOrderPaymentStatus(total: number, amountPaid: number): OrderPaymentStatus {
  if (amountPaid >= total) return "paid";
  return amountPaid > 0 ? "partially_paid" : "unpaid";
}

const live = (payments: readonly PaymentContribution[], type: PaymentType) =>
  payments.filter((payment) => payment.type === type && !payment.cancelledAt);

const amountOf = (payments: readonly PaymentContribution[]) => sumOf(payments.map(({ amount }) => amount));

const refundedAmountOf = (receiptId: string, payments: readonly PaymentContribution[]): number =>
  amountOf(live(payments, "refund").filter(({ refundsPaymentId }) => refundsPaymentId === receiptId));
