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
  /** The receipt that is refunded. */
  readonly refundsPaymentId: string;
  readonly notes?: string | undefined;
}

/** Both lists keep the order of the given rows. A written row is kept even if others failed. */
export interface PaymentOutcome<Row extends MoneyRow = TenderRow> {
  readonly written: readonly Payment[];
  readonly failed: readonly { readonly row: Row; readonly failure: unknown }[];
}

export interface PartialSave {
  readonly saved: readonly (MoneyRow & { readonly receipt: string })[];
  readonly notSaved: readonly PaymentMethod[];
}

/** Returns `undefined` when all rows were saved, or none. */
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
