import { canCancelOrder } from "#shared/business/orders/order-status.ts";
import { type OrderTotals, orderTotals } from "#shared/business/orders/order-totals.ts";
import { isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import { canEditOrderDetail, canTransitionOrderDetailStatus } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

/*
 * The rules for when a cancellation is allowed. The writers enforce them, and the screens use them to offer the action.
 */

export type CancelTarget = "order" | OrderDetail;

/** Cancelling the last live garment cancels the order. A garment that was handed over counts as live. */
export const cancelTargetOf = (order: Order, garments: readonly OrderDetail[], garment: OrderDetail): CancelTarget =>
  order.cancelledAt || garments.some(({ id, status }) => id !== garment.id && status !== "cancelled")
    ? garment
    : "order";

export type GarmentCancelObstacle = "cancelled" | "handed_over" | "with_designer" | "order_has_returns";
export type OrderCancelObstacle = "already" | "nothing_cancellable" | "with_designer" | "order_has_returns";

export const isCancellable = ({ status }: OrderDetail): boolean => canTransitionOrderDetailStatus(status, "cancelled");

export const isWithDesigner = ({ status }: OrderDetail): boolean => status === "with_designer";

/** A return has settled the money of its goods already; a cancellation would give it back twice. */
export const hasReturns = ({ returns = [] }: OrderDetail): boolean => returns.length > 0;

export function garmentCancelObstacle(garment: OrderDetail): GarmentCancelObstacle | undefined {
  if (!isCancellable(garment)) return garment.status === "cancelled" ? "cancelled" : "handed_over";
  if (isWithDesigner(garment)) return "with_designer";
  return hasReturns(garment) ? "order_has_returns" : undefined;
}

export function orderCancelObstacle(order: Order, garments: readonly OrderDetail[]): OrderCancelObstacle | undefined {
  const statuses = garments.map(({ status }) => status);
  if (order.cancelledAt) return "already";
  if (!canCancelOrder(order.businessLine, statuses)) return "nothing_cancellable";
  if (garments.some(isWithDesigner)) return "with_designer";
  return garments.some(hasReturns) ? "order_has_returns" : undefined;
}

/** Cloth can go back on the shelf only while nobody has cut it. */
export const defaultClothRestock = (garment: OrderDetail): boolean => canEditOrderDetail(garment);

interface LoweredDiscount {
  readonly before: Money;
  readonly after: Money;
}

/**
 * What is cancelled takes its share of the order discount along, as returned goods do: the discount was given for all of
 * the order. An order of which nothing is left keeps what was agreed. Returns `undefined` if the discount stays.
 */
export function discountAfterCancelling(
  order: Order,
  garments: readonly OrderDetail[],
  target: CancelTarget,
): LoweredDiscount | undefined {
  const { discount: before } = order;
  if (!before) return undefined;
  const { currencyCode } = before;
  const subtotalOf = (lines: readonly OrderDetail[]) =>
    orderTotals(order, lines, [], currencyCode).computedSubtotal.amount;
  const all = subtotalOf(garments);
  const left = subtotalOf(leftAfterCancelling(order, garments, target));
  if (left === 0 || left === all) return undefined;
  const counted = Math.min(before.amount, all);
  const after = counted - multiplyDivide(counted, all - left, all);
  return after < before.amount ? { before, after: money(after, currencyCode) } : undefined;
}

const leftAfterCancelling = (
  { businessLine }: Order,
  garments: readonly OrderDetail[],
  target: CancelTarget,
): OrderDetail[] =>
  garments.filter(({ id, status }) =>
    target === "order" ? isProductionLine(businessLine) && status === "delivered" : id !== target.id,
  );

/**
 * Returns an order's totals once all that can still be cancelled is. A cancelled order takes neither payments nor discounts,
 * so it stays open while garments that were handed over have a price.
 */
export function totalsAfterCancelling(
  view: { readonly order: Order; readonly garments: readonly OrderDetail[]; readonly payments: readonly Payment[] },
  currencyCode: CurrencyCode,
): OrderTotals {
  const { order, garments, payments } = view;
  const discount = discountAfterCancelling(order, garments, "order")?.after ?? order.discount;
  return orderTotals({ ...order, discount }, leftAfterCancelling(order, garments, "order"), payments, currencyCode);
}
