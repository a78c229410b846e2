import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { CashRoundingMode } from "#shared/constants/countries.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { notOnTill } from "#ui/db/acting.ts";
import { type OrderView, readOrderView } from "#ui/db/orders/order-view.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** An order's money. Amounts are in minor units. */
export interface PaymentLedger {
  readonly order: Order;
  readonly garments: readonly OrderDetail[];
  /** Receipts and refunds, the voided ones included. */
  readonly payments: readonly Payment[];
  readonly balanceDue: number;
  /** The money received and the cash rounding. */
  readonly amountPaid: number;
  readonly moneyReceived: number;
  readonly total: number;
  readonly cashRounding?: CashRoundingMode;
  readonly currencyCode: CurrencyCode;
}

export async function readLedger(
  database: TillDatabase,
  orderId: string,
  currencyCode: CurrencyCode,
): Promise<PaymentLedger> {
  const view = await readOrderView(database, orderId, currencyCode);
  if (!view) throw notOnTill("That order", "orders", orderId);
  return ledgerOf(view, (await database.brands.get(view.order.brandId))?.cashRounding, currencyCode);
}

export function ledgerOf(
  { totals, ...documents }: OrderView,
  cashRounding: CashRoundingMode | undefined,
  currencyCode: CurrencyCode,
): PaymentLedger {
  return {
    ...documents,
    balanceDue: totals.computedBalanceDue.amount,
    amountPaid: totals.computedAmountPaid.amount,
    moneyReceived: totals.computedMoneyReceived.amount,
    total: totals.computedTotal.amount,
    ...(cashRounding && { cashRounding }),
    currencyCode,
  };
}
