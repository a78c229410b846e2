import type { ReceiptTotals } from "#bridge/print-job.ts";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { PrintStrings } from "#shared/printing/print-strings.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { currencySymbolLeads } from "#shared/utils/money-text.ts";
import { addMoney, type Money } from "#shared/utils/money.ts";
import { rowAmountText } from "#ui/papers/wording.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

/** Which totals name the currency: all, the balance due alone, or none. */
export type MoneyStyle = "every" | "balance" | "none";

export type PrintedTotals = Pick<
  OrderTotals,
  | "computedGrossTotal"
  | "computedDiscountTotal"
  | "computedTotal"
  | "computedMoneyReceived"
  | "computedCashRounding"
  | "computedAmountPaid"
  | "computedBalanceDue"
>;

export function receiptTotalsFor(totals: PrintedTotals, style: MoneyStyle = "every"): ReceiptTotals {
  const text = (amount: Money) => formatMoney(amount, { symbol: style === "every" });
  const { computedDiscountTotal: discount, computedCashRounding: rounding } = totals;
  const discountSign = currencySymbolLeads(discount.currencyCode) ? "-" : "";
  return {
    grossTotal: text(totals.computedGrossTotal),
    ...(discount.amount > 0 && { discount: `${discountSign}${text(discount)}` }),
    payable: text(totals.computedTotal),
    amountPaid: text(totals.computedMoneyReceived),
    ...(rounding.amount > 0 && {
      cashRounding: `-${text(rounding)}`,
      amountPaidIncludingRounding: text(totals.computedAmountPaid),
    }),
    balanceDue: formatMoney(totals.computedBalanceDue, { symbol: style !== "none" }),
  };
}

/** After a refund the amounts would no longer add up to what is paid, so only the methods are named. */
export function paidViaFor(payments: readonly Payment[], t: PrintStrings): string | undefined {
  const live = inPaidOrder(payments).filter(({ cancelledAt }) => !cancelledAt);
  const receipts = live.filter(({ type }) => type === "payment");
  const sums = new Map<Payment["method"], Money>();
  for (const { method, amount } of receipts) {
    const earlier = sums.get(method);
    sums.set(method, earlier ? addMoney(earlier, amount) : amount);
  }
  const showsAmounts = sums.size > 1 && receipts.length === live.length;
  const parts = [...sums].map(([method, sum]) =>
    showsAmounts ? `${t.paymentMethods[method]} ${rowAmountText(sum)}` : t.paymentMethods[method],
  );
  return parts.join(" · ") || undefined;
}

export const inPaidOrder = (payments: readonly Payment[]): Payment[] =>
  payments.toSorted((a, b) => compareInstants(a.paidAt, b.paidAt) || (a.id < b.id ? -1 : 1));
