/*
 * Checks that the payments of a return visit settle it exactly as the preview demands, and works
 * out what the order looks like afterwards. The checks run from the lines to the sum of the
 * payments to the single receipts, and the first failure throws, so figures are returned only for
 * a visit that passed them all. Nothing is written here.
 */
import type { z } from "zod";
import {
  calculateAmountPaid,
  calculateBalanceDue,
  calculateMoneyReceived,
  deriveOrderPaymentStatus,
  type PaymentContribution,
  paymentContributionOf,
  refundableReceipts,
} from "#shared/business/payments/payment-figures.ts";
import { previewReturnVisit, type ReturnProblem, type Settlement } from "#shared/business/returns/return-visit.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { appError } from "#shared/errors.ts";
import type { createReturnSchema } from "#shared/inputs/returns.ts";
import { money } from "#shared/utils/money.ts";

/**
 * Builds the error without throwing it; the callers throw. The reason also goes into
 * `params.constraint`, where a client can read it without parsing the message.
 */
export const returnRefusal = (constraint: string) =>
  appError("VALIDATION_FAILED", `The return is refused: ${constraint}.`, { constraint });

/**
 * Refuses a return whose lines are not returnable or whose payments do not settle it. Returns the figures for the
 * return's record and the updated order, which is the same object if nothing changed.
 */
export function settleVisit(
  order: Order,
  garments: readonly OrderDetail[],
  earlierPayments: readonly Payment[],
  body: z.output<typeof createReturnSchema>,
  currencyCode: CurrencyCode,
) {
  const visit = previewReturnVisit(order, garments, earlierPayments, { ...body, currencyCode });
  const [problem] = visit.problems;
  if (problem) throw returnRefusal(constraintOf(problem, garments));

  const rows = body.payments.map(({ clientPaymentId, type, amount, refundsPaymentId }): PaymentContribution => ({
    id: clientPaymentId,
    type,
    amount: amount.amount,
    ...(refundsPaymentId !== undefined && { refundsPaymentId }),
  }));
  if (!settles(calculateMoneyReceived(rows), visit.settlement)) throw returnRefusal("settle_mismatch");
  const payments = [...earlierPayments.map(paymentContributionOf), ...rows];
  // The visit's own rows are already among `payments`, so two refunds against one receipt are
  // counted together and cannot each use the full remainder.
  checkRefunds(rows, payments);

  const { settlement, oldTotal, newTotal } = visit;
  const paid = calculateAmountPaid(payments);
  const asMoney = (amount: number) => money(amount, currencyCode);
  // What stays of the discount after the visit: of 600 with a share of 200 for the returned goods,
  // 400 remain on the order.
  const discount = visit.orderDiscountBefore - visit.orderDiscountShare;
  const paymentStatus = deriveOrderPaymentStatus(newTotal, paid);
  // The stored discount is taken out first, so that an order whose discount falls to 0 loses the
  // field instead of keeping the old amount.
  const { discount: storedDiscount, ...undiscounted } = order;
  const isUnchanged = discount === (storedDiscount?.amount ?? 0) && paymentStatus === order.paymentStatus;
  return {
    orderAfter: isUnchanged
      ? order
      : { ...undiscounted, paymentStatus, ...(discount > 0 && { discount: asMoney(discount) }) },
    figures: {
      settlement: {
        kind: settlement.kind,
        ...(settlement.kind === "refund" && { amount: asMoney(settlement.amount) }),
      },
      totals: {
        totalBefore: asMoney(oldTotal),
        totalAfter: asMoney(newTotal),
        balanceDueAfter: asMoney(calculateBalanceDue(newTotal, paid)),
        amountPaidAfter: asMoney(paid),
      },
    },
  };
}

/** Head office says why a line is not returnable. */
function constraintOf({ code, orderDetailId }: ReturnProblem, garments: readonly OrderDetail[]): string {
  // Other codes pass through unchanged. This one is split into an unknown line, a line without
  // goods, and a goods line, which is reported as cancelled.
  if (code !== "not_returnable") return code;
  const garment = garments.find(({ id }) => id === orderDetailId);
  if (!garment) return "unknown_line";
  return garment.goodsLine ? "line_cancelled" : "not_a_goods_line";
}

/** `taken` is the visit's payments in, minus its payments out. */
function settles(taken: number, settlement: Settlement): boolean {
  // Both limits are included. A refund has no such range: for 880 to pay back, `taken` must be
  // exactly -880, and a visit with nothing to settle must come to 0.
  if (settlement.kind === "collect") return taken >= settlement.minimum && taken <= settlement.maximum;
  return settlement.kind === "refund" ? taken === -settlement.amount : taken === 0;
}

function checkRefunds(rows: readonly PaymentContribution[], payments: readonly PaymentContribution[]): void {
  const receipts = refundableReceipts(payments);
  for (const { refundsPaymentId } of rows.filter(({ type }) => type === "refund")) {
    // A refund that names no receipt finds none here and is refused like one that names an unknown
    // receipt.
    const receipt = receipts.find(({ id }) => id === refundsPaymentId);
    if (!receipt) throw returnRefusal("unknown_receipt");
    if (receipt.remaining < 0) throw returnRefusal("REFUND_WITHIN_RECEIPTS");
  }
}
