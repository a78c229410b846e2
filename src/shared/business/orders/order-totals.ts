import {
  type GarmentContribution,
  garmentContributionOf,
  type PricedGarment,
  orderLinesOf,
} from "#shared/business/orders/order-figures.ts";
import { sortedByNumber } from "#shared/business/orders/order-rules.ts";
import {
  calculateBalanceDue,
  calculateCashRounding,
  calculateMoneyReceived,
  calculateOverpaidAmount,
  type CountedPayment,
  deriveOrderPaymentStatus,
  type PaymentContribution,
  paymentContributionOf,
} from "#shared/business/payments/payment-figures.ts";
import { ticketTaxOnTop } from "#shared/business/tax/tax-arithmetic.ts";
import { isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { OrderPaymentStatus } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** Always derived and never stored, so that a customer is never shown a stale figure. */
export interface OrderTotals {
  /** The live lines before any discount, with the tax on top. */
  readonly computedGrossTotal: Money;
  /** The live lines after their own discounts, without tax on top. The order discount is capped at this. */
  readonly computedSubtotal: Money;
  /** The discounts of the garments, of their cloth and of the order. */
  readonly computedDiscountTotal: Money;
  /** The part of the gross total that is tax on top. */
  readonly computedTaxOnTop: Money;
  /** What the customer pays: the gross total less the discounts. */
  readonly computedTotal: Money;
  readonly computedMoneyReceived: Money;
  readonly computedCashRounding: Money;
  /** The money received and the cash rounding. */
  readonly computedAmountPaid: Money;
  readonly computedBalanceDue: Money;
  readonly computedOverpaidAmount: Money;
  readonly computedPaymentStatus: OrderPaymentStatus;
  readonly computedDetailCount: number;
  readonly computedCancelledDetailCount: number;
}

type CountedOrder = Pick<Order, "businessLine" | "discount" | "cancelledAt">;
type CountedGarment = PricedGarment & Pick<OrderDetail, "detailNumber" | "status">;

export const orderTotals = (
  order: CountedOrder,
  garments: readonly CountedGarment[],
  payments: readonly CountedPayment[],
  currencyCode: CurrencyCode,
): OrderTotals =>
  deriveOrderTotals({
    currencyCode,
    garments: garmentsAsCounted(order, garments).map(garmentContributionOf),
    payments: payments.map(paymentContributionOf),
    orderDiscount: order.discount?.amount,
  });

/**
 * Returns the garments to show and to compute figures from: by number, and all cancelled if the order is a
 * cancelled sale of goods, whose stored lines stay `delivered`. Never store the result.
 */
export function garmentsAsCounted<Garment extends Pick<OrderDetail, "detailNumber" | "status">>(
  order: Pick<Order, "businessLine" | "cancelledAt">,
  garments: readonly Garment[],
): Garment[] {
  const isCancelledSale = Boolean(order.cancelledAt) && !isProductionLine(order.businessLine);
  return sortedByNumber(garments).map((garment) => (isCancelledSale ? { ...garment, status: "cancelled" } : garment));
}

export function deriveOrderTotals(order: {
  readonly currencyCode: CurrencyCode;
  /** By number. */
  readonly garments: readonly GarmentContribution[];
  readonly payments: readonly PaymentContribution[];
  readonly orderDiscount?: number | undefined;
}): OrderTotals {
  const { currencyCode, garments, payments, orderDiscount } = order;
  const { lines, tax } = ticketTaxOnTop(orderLinesOf(garments), orderDiscount);
  const listValue = sumOf(lines.map(({ gross }) => gross));
  const discounted = sumOf(lines.map(({ base }) => base));
  const total = discounted + tax;

  const received = calculateMoneyReceived(payments);
  const rounding = calculateCashRounding(payments);
  const paid = received + rounding;
  const cancelledCount = garments.filter(({ isCancelled }) => isCancelled).length;
  const asMoney = (amount: number) => money(amount, currencyCode);
  return {
    computedGrossTotal: asMoney(listValue + tax),
    computedSubtotal: asMoney(sumOf(lines.map(({ net }) => net))),
    computedDiscountTotal: asMoney(listValue - discounted),
    computedTaxOnTop: asMoney(tax),
    computedTotal: asMoney(total),
    computedMoneyReceived: asMoney(received),
    computedCashRounding: asMoney(rounding),
    computedAmountPaid: asMoney(paid),
    computedBalanceDue: asMoney(calculateBalanceDue(total, paid)),
    computedOverpaidAmount: asMoney(calculateOverpaidAmount(total, paid, received)),
    computedPaymentStatus: deriveOrderPaymentStatus(total, paid),
    computedDetailCount: garments.length - cancelledCount,
    computedCancelledDetailCount: cancelledCount,
  };
}
