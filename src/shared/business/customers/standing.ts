import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { isAfter } from "#shared/utils/instants.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** By the number of orders that are not cancelled. */
export const CUSTOMER_TIERS = [
  { code: "new", name: "New", nativeName: "جدید", minOrders: 0, maxOrders: 0 },
  { code: "tier1", name: "Tier 1", nativeName: "سطح ۱", minOrders: 1, maxOrders: 5 },
  { code: "tier2", name: "Tier 2", nativeName: "سطح ۲", minOrders: 6, maxOrders: 10 },
  { code: "tier3", name: "Tier 3", nativeName: "سطح ۳", minOrders: 11, maxOrders: 15 },
  { code: "tier4", name: "Tier 4", nativeName: "سطح ۴", minOrders: 16, maxOrders: 20 },
  { code: "tier5", name: "Tier 5", nativeName: "سطح ۵", minOrders: 21, maxOrders: undefined },
] as const;

type CustomerTier = (typeof CUSTOMER_TIERS)[number]["code"];

type NumberedOrder = Pick<Order, "id" | "deviceCode" | "orderNumber">;

/** In minor units. */
export interface OrderContribution {
  readonly order: NumberedOrder;
  readonly total: number;
  readonly amountPaid: number;
  /** Also of a cancelled order, whose deposit stays with the shop until it is refunded. */
  readonly overpaid: number;
  readonly createdAt: string;
  readonly isCancelled: boolean;
}

export interface CustomerStanding {
  readonly tier: CustomerTier;
  readonly orderCount: number;
  readonly owes: boolean;
  readonly balanceDue: Money;
  /** What must be given back to the customer, and for which orders. */
  readonly toRefund: readonly { readonly order: NumberedOrder; readonly amount: Money }[];
  readonly lastOrderDate?: string;
}

export const contributionOf = ({
  order,
  totals,
}: {
  readonly order: Order;
  readonly totals: OrderTotals;
}): OrderContribution => ({
  order: { id: order.id, deviceCode: order.deviceCode, orderNumber: order.orderNumber },
  total: totals.computedTotal.amount,
  amountPaid: totals.computedAmountPaid.amount,
  overpaid: totals.computedOverpaidAmount.amount,
  createdAt: order.createdAt,
  isCancelled: Boolean(order.cancelledAt),
});

export const deriveCustomerTier = (orderCount: number): CustomerTier =>
  CUSTOMER_TIERS.findLast(({ minOrders }) => orderCount >= minOrders)?.code ?? "new";

/** An order that is overpaid does not make up for another one. */
export function standingOf(contributions: readonly OrderContribution[], currencyCode: CurrencyCode): CustomerStanding {
  const live = contributions.filter(({ isCancelled }) => !isCancelled);
  const due = sumOf(live.map(({ total, amountPaid }) => Math.max(0, total - amountPaid)));
  const newest = live.reduce<OrderContribution | undefined>(
    (latest, order) => (latest && !isAfter(order.createdAt, latest.createdAt) ? latest : order),
    undefined,
  );
  return {
    tier: deriveCustomerTier(live.length),
    orderCount: live.length,
    owes: due > 0,
    balanceDue: money(due, currencyCode),
    toRefund: contributions.flatMap(({ order, overpaid }) =>
      overpaid > 0 ? [{ order, amount: money(overpaid, currencyCode) }] : [],
    ),
    ...(newest && { lastOrderDate: newest.createdAt }),
  };
}
