import type { GoodsLine, ReturnEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

export type VisitPayment = Pick<Payment, "id" | "type" | "method" | "amount" | "deviceCode" | "paymentNumber">;

/** Head office's record of one visit in which goods were returned or exchanged. */
export interface ReturnRecord {
  readonly id: string;
  readonly orderId: string;
  readonly referenceNumber: string;
  readonly occurredAt: string;
  readonly recordedByName: string;
  readonly entries: readonly {
    readonly orderDetailId: string;
    readonly title: string;
    readonly variantLabel?: string;
    readonly entry: ReturnEntry;
  }[];
  readonly exchangeLines: readonly {
    readonly returnEntryIds: readonly string[];
    readonly goodsLine: GoodsLine;
    /** The whole line's amount. */
    readonly unitAmount: Money;
  }[];
  readonly payments: readonly VisitPayment[];
  readonly settlement: { readonly kind: "refund"; readonly amount: Money } | { readonly kind: "collect" | "even" };
  readonly totals: Readonly<Record<"totalBefore" | "totalAfter" | "balanceDueAfter" | "amountPaidAfter", Money>>;
  readonly windowOverride?: { readonly reason: string; readonly approvedByName?: string };
}

/** Head office's record of a refund for goods returned without a ticket. */
export interface UnlinkedRefundRecord {
  readonly referenceNumber: string;
  readonly occurredAt: string;
  readonly recordedByName: string;
  readonly approverName: string;
  readonly goods: Pick<GoodsLine, "title" | "variantLabel" | "unit" | "quantity" | "unitPrice">;
  readonly reason: string;
  readonly disposition: ReturnEntry["disposition"];
  readonly amount: Money;
  readonly method: Payment["method"];
}

/** One sale of a variant, as head office lists it. */
export interface GoodsSale {
  readonly orderId: string;
  readonly orderDetailId: string;
  readonly ticket: string;
  readonly customerName: string;
  readonly soldAt: string;
  readonly quantity: number;
  readonly keptQuantity: number;
  readonly unitPrice: Money;
}

export function paidBeforeVisit({ totals, payments }: Pick<ReturnRecord, "totals" | "payments">): Money {
  const moved = sumOf(payments.map(({ type, amount }) => (type === "refund" ? -amount.amount : amount.amount)));
  return money(totals.amountPaidAfter.amount - moved, totals.amountPaidAfter.currencyCode);
}
