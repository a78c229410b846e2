import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { cashRoundingFor } from "#shared/business/payments/cash-rounding.ts";
import { amountPaidAfter } from "#shared/business/payments/payment-figures.ts";
import { isReturnPayment, refundTargets, returnVisitInstants } from "#shared/business/payments/refund-split.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { formatMinorUnits } from "#shared/utils/money-text.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { isWholeAndPositive } from "#shared/utils/whole-numbers.ts";
import type { PaymentLedger } from "#ui/db/payments/ledger.ts";
import type { RefundRow, TenderRow } from "#ui/db/payments/outcome.ts";
import { refuse } from "#ui/db/refuse.ts";

/** Throws the first reason why these tenders cannot be taken. Rounded cash must come last: it settles what is left. */
export function refuseRows(rows: readonly TenderRow[], ledger: PaymentLedger): void {
  if (ledger.order.cancelledAt) {
    refuse("orderId", "cancelled", "This order has been cancelled, so no further payment can be taken against it.");
  }
  if (rows.length === 0) refuse("rows", "required", "A payment needs at least one tender.");

  let owed = ledger.balanceDue;
  const methods = new Set<string>();
  for (const { method, amount, cashRounding = 0 } of rows) {
    if (methods.has(method)) refuse("method", "unique", "Each method may appear once in one payment.");
    methods.add(method);
    if (!isWholeAndPositive(amount)) refuse("amount", "positive", "Every tender needs a whole, positive amount.");
    const settles =
      method === "cash" && cashRounding === cashRoundingFor(owed, ledger) && amount + cashRounding === owed;
    if (cashRounding !== 0 && !settles) {
      refuse(
        "cashRounding",
        "settles_balance",
        "Cash rounding applies only to the cash that settles the order, and only where the shop rounds.",
      );
    }
    if (amount + cashRounding > owed) {
      const [left, given] = figures(ledger, owed, amount);
      refuse("amount", "max", `This order has ${left} left to pay, so ${given} is more than is owed.`);
    }
    if (exceedsMoneyLimit(amount)) refuse("amount", "too_large", "This amount is too large for one receipt.");
    owed -= amount + cashRounding;
  }
}

export function refuseRefundRows(rows: readonly RefundRow[], ledger: PaymentLedger): void {
  if (rows.length === 0) refuse("rows", "required", "A refund needs at least one receipt to come off.");

  const remainders = new Map(refundTargets(ledger.payments).map(({ paymentId, remaining }) => [paymentId, remaining]));
  let held = ledger.moneyReceived;
  for (const { refundsPaymentId, amount } of rows) {
    if (!isWholeAndPositive(amount)) refuse("amount", "positive", "Every refund needs a whole, positive amount.");
    const remaining = remainders.get(refundsPaymentId);
    if (remaining === undefined) refuse("refundsPaymentId", "refundable", "That receipt cannot be refunded against.");
    if (amount > remaining) {
      const [left, asked] = figures(ledger, remaining, amount);
      refuse("amount", "max", `That receipt has ${left} left to refund, which is less than ${asked}.`);
    }
    if (amount > held) {
      const [taken, asked] = figures(ledger, held, amount);
      refuse("amount", "max", `Only ${taken} has been taken on this order, so ${asked} cannot be returned.`);
    }
    remainders.set(refundsPaymentId, remaining - amount);
    held -= amount;
  }
  if (ledger.order.cancelledAt && amountPaidAfter(ledger.payments, rows) < ledger.total) refuseDebt();
}

export function refuseVoid(
  payment: Payment,
  { order, garments, payments }: Pick<PaymentLedger, "order" | "garments" | "payments">,
): void {
  if (payment.cancelledAt) refuse("cancelledAt", "frozen", "That payment has already been voided.");
  if (isReturnPayment(payment, returnVisitInstants(garments))) {
    refuse("payments", "return_payment", "This money was recorded by a customer return, so it cannot be voided.");
  }
  if (payments.some(({ refundsPaymentId, cancelledAt }) => refundsPaymentId === payment.id && !cancelledAt)) {
    refuse(
      "refundsPaymentId",
      "referenced",
      "A refund has already been given against this receipt, so it cannot be voided. Void the refund first.",
    );
  }
  const others = payments.filter(({ id }) => id !== payment.id);
  const { computedBalanceDue: due } = orderTotals(order, garments, others, payment.amount.currencyCode);
  if (order.cancelledAt && payment.type === "payment" && due.amount > 0) refuseDebt();
}

const refuseDebt = () =>
  refuse(
    "payments",
    "pays_cancelled_order",
    "This pays for garments that were handed over. The order is cancelled, so the money could not be taken again.",
  );

const figures = ({ currencyCode }: PaymentLedger, ...amounts: number[]) =>
  amounts.map((amount) => formatMinorUnits(amount, SUPPORTED_CURRENCIES[currencyCode]));
