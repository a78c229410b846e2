/*
 * Does the arithmetic of the refund dialog, without any state of its own. Amounts are held as one
 * total and a share for each receipt: `spreadTotal` derives the shares from a total, and
 * `withShares` derives the total from the shares. `refundFigures` then judges either result
 * against the receipts and the order, and gives the lines to write, the limits that are broken and
 * what the customer would owe again.
 */
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import { amountPaidAfter, calculateBalanceDue } from "#shared/business/payments/payment-figures.ts";
import { allocateRefund, type RefundTarget } from "#shared/business/payments/refund-split.ts";
import type { Money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** In minor units. `undefined` is an empty field. */
export interface RefundAmounts {
  /**
   * After `spreadTotal` this is the number as typed, which need not equal the sum of the shares.
   * After `withShares` it is that sum.
   */
  readonly total: number | undefined;
  /** By the receipt's id. */
  readonly shares: Readonly<Record<string, number | undefined>>;
}

/**
 * An empty total is spread as 0 but stays `undefined` in the result, so that the field remains
 * empty.
 */
export const spreadTotal = (total: number | undefined, targets: readonly RefundTarget[]): RefundAmounts => ({
  total,
  shares: Object.fromEntries(allocateRefund(total ?? 0, targets).map(({ paymentId, amount }) => [paymentId, amount])),
});

/**
 * A share that is `undefined` in `changed` replaces the old one and so empties it. With shares of
 * 300 and 200, emptying the second gives a total of 300.
 */
export function withShares(amounts: RefundAmounts, changed: RefundAmounts["shares"]): RefundAmounts {
  const shares = { ...amounts.shares, ...changed };
  // A sum of 0 becomes `undefined`, so that emptying the last share empties the total as well.
  return { total: sumOf(Object.values(shares).map((share) => share ?? 0)) || undefined, shares };
}

/** A cancelled order takes no payments, so it keeps what it is worth. */
export const mostToRefund = ({ order, totals }: Pick<OrderView, "order" | "totals">): Money =>
  order.cancelledAt ? totals.computedOverpaidAmount : totals.computedMoneyReceived;

export function refundFigures({ total = 0, shares }: RefundAmounts, targets: readonly RefundTarget[], view: OrderView) {
  const { order, totals, payments } = view;
  // Walks the targets, not the shares, so a share whose receipt is not among the targets is left
  // out. Empty and zero shares give no line.
  const lines = targets
    .map((target) => ({ target, amount: shares[target.paymentId] ?? 0 }))
    .filter(({ amount }) => amount > 0);
  const refundTotal = sumOf(lines.map(({ amount }) => amount));
  const refunds = lines.map(({ target, amount }) => ({ refundsPaymentId: target.paymentId, amount }));
  // Works out the balance as if the refunds were already written, with the same functions for the
  // paid amount and the balance due.
  const balanceAfter = calculateBalanceDue(totals.computedTotal.amount, amountPaidAfter(payments, refunds));
  const owedAgain = balanceAfter - totals.computedBalanceDue.amount;
  // The larger of the two counts: a typed total of 1200 whose shares sum to 1000 is judged as
  // 1200.
  const isOverOrder = Math.max(total, refundTotal) > mostToRefund(view).amount;
  // A share can break its own receipt's limit while the sum fits the order: 700 on a receipt with
  // 600 remaining, on an order that received 1000.
  const isOverReceipt = lines.some(({ target, amount }) => amount > target.remaining);
  // Owing again is only a warning on a live order. A cancelled one could not collect the debt, so
  // there it makes the refund too much.
  const isTooMuch = isOverOrder || isOverReceipt || (owedAgain > 0 && order.cancelledAt !== undefined);
  return {
    lines,
    refundTotal,
    isOverOrder,
    isTooMuch,
    /** How much of a possible refund the customer would have to pay again. A warning only. */
    owedAgain: isTooMuch ? 0 : owedAgain,
  };
}

/**
 * A cancelled garment takes precedence over a lower price when both could explain the refund. With
 * neither, nothing is suggested.
 */
export function refundReasonSuggestion({ totals }: OrderView, t: Strings): string | undefined {
  if (hasCancelledGarment(totals)) return t.reasonSuggestCancelled;
  return totals.computedOverpaidAmount.amount > 0 ? t.reasonSuggestPriceDown : undefined;
}

/** From the totals, because a cancelled sale of goods keeps its lines `delivered`. */
const hasCancelledGarment = ({ computedCancelledDetailCount }: OrderTotals): boolean =>
  computedCancelledDetailCount > 0;
