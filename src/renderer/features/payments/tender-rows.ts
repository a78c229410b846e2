import { PAYMENT_METHODS, type PaymentMethod } from "#shared/constants/payments.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { newClientId } from "#ui/db/ids.ts";

/** Every form offers the methods in this order. */
export const METHOD_ORDER: readonly PaymentMethod[] = keysOf(PAYMENT_METHODS);

/** One row of the payment form. */
export interface TenderDraft {
  readonly clientPaymentId: string;
  readonly method: PaymentMethod;
  /** In minor units; absent until it is typed. */
  readonly amount?: number;
}

/** The row has its idempotency key from the start, so that confirming again never records it twice. */
export const newRow = (method: PaymentMethod, amount?: number): TenderDraft => ({
  clientPaymentId: newClientId(),
  method,
  amount,
});

/** "checkout" is the payment step of a new order, "collect" a payment on an order that exists. */
export function confirmLabel(
  mode: "checkout" | "collect",
  payNow: boolean,
  strings: Readonly<Record<"paymentRecord" | "paymentTakeAndPay" | "paymentTakeUnpaid", string>>,
): string {
  if (mode === "collect") return strings.paymentRecord;
  return payNow ? strings.paymentTakeAndPay : strings.paymentTakeUnpaid;
}
