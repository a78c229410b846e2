import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";

/** One movement of money, as a writer receives it. */
export interface MoneyRow {
  /** Kept when the row is sent again, so that it is never recorded twice. */
  readonly clientPaymentId: string;
  readonly method: PaymentMethod;
  /** In minor units, without the FBR fee. */
  readonly amount: number;
}

export interface TenderRow extends MoneyRow {
  readonly reference?: string | undefined;
  /** By how much the cash that settles the order was rounded down. */
  readonly cashRounding?: number | undefined;
}

export interface RefundRow extends MoneyRow {
  /** The receipt that it comes off. */
  readonly refundsPaymentId: string;
  readonly notes?: string | undefined;
}

/** Both lists are in the order of the rows given. What is written stays written, whatever became of the others. */
export interface PaymentOutcome<Row extends MoneyRow = TenderRow> {
  readonly written: readonly Payment[];
  readonly failed: readonly { readonly row: Row; readonly failure: unknown }[];
}

export interface PartialSave {
  readonly saved: readonly (MoneyRow & { readonly receipt: string })[];
  readonly notSaved: readonly PaymentMethod[];
}

/** `undefined` when everything was saved, or nothing. */
export function partialSaveOf({ written, failed }: PaymentOutcome<MoneyRow>): PartialSave | undefined {
  if (written.length === 0 || failed.length === 0) return undefined;
  return {
    saved: written.map((payment) => ({
      clientPaymentId: payment.clientPaymentId,
      method: payment.method,
      amount: payment.amount.amount,
      receipt: formatReceiptNumber(payment),
    })),
    notSaved: failed.map(({ row }) => row.method),
  };
}
