/*
 * Works out the tax to show for an order that is still a draft. The ticket's brand, store and
 * business line settle a single rate, which travels with the order discount as the options that
 * the tax rows are computed from. There each garment and its stock cloth become separate lines at
 * that same rate and are taxed together. Without a rate on top, the tax is 0.
 */
import { calculateClothGross, calculateClothTotal } from "#shared/business/orders/order-figures.ts";
import type { DraftTotalsLine, DraftTotalsOptions } from "#shared/business/orders/order-totals.ts";
import { receiptTaxFigures } from "#shared/business/tax/receipt-tax.ts";
import { resolveFbrStanding, ticketTaxSnapshot } from "#shared/business/tax/standing.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";

interface DraftTicket {
  readonly brand?: Brand | undefined;
  readonly store?: Store | undefined;
  readonly businessLine?: BusinessLine | undefined;
  readonly orderDiscount?: number | undefined;
}

/** The rate that the commit would add on top of the prices, if any. */
export function draftTaxOnTopRate({ brand, store, businessLine }: DraftTicket): number | undefined {
  if (!brand || !businessLine) return undefined;
  const snapshot = ticketTaxSnapshot({ standing: resolveFbrStanding(brand, store), brand, store, businessLine });
  // Tax that the prices already hold gives no rate, so it adds no tax row.
  return snapshot?.taxPricing === "on_top" ? snapshot.taxRatePercent : undefined;
}

export function draftTotalsOptionsFor(ticket: DraftTicket): DraftTotalsOptions {
  const { orderDiscount = 0 } = ticket;
  const taxOnTopRatePercent = draftTaxOnTopRate(ticket);
  // A discount of 0 is left out, but a rate of 0 is kept, because only an undefined rate means
  // that nothing goes on top.
  return { ...(orderDiscount > 0 && { orderDiscount }), ...(taxOnTopRatePercent !== undefined && { taxOnTopRatePercent }) };
}

/** In minor units. */
export interface DraftTaxRows {
  readonly tax: number;
  /** The value without tax, when the order discount has moved it. */
  readonly excl?: number;
  readonly byRate?: readonly { readonly ratePercent: number; readonly tax: number }[];
}

export function draftTaxRows(
  garments: readonly DraftTotalsLine[],
  currencyCode: CurrencyCode,
  { orderDiscount, taxOnTopRatePercent: ratePercent }: DraftTotalsOptions,
): DraftTaxRows {
  if (ratePercent === undefined) return { tax: 0 };
  const lines = garments.flatMap(({ unitAmount, quantity, cloth }) => {
    const own = { gross: unitAmount.amount * quantity, net: unitAmount.amount * quantity, ratePercent };
    if (cloth?.kind !== "stock") return [own];
    // Both cloth helpers return 0 for a cancelled line, so the flag must be false for the cloth to
    // count. At 150 a unit, 2 units with 50 off give a gross of 300 and a net of 250.
    const line = { cloth, isCancelled: false };
    return [own, { gross: calculateClothGross(line), net: calculateClothTotal(line), ratePercent }];
  });
  const discount = orderDiscount ? money(orderDiscount, currencyCode) : undefined;
  const { onTop, byRate, discounted, orderDiscountMoved } = receiptTaxFigures(lines, "on_top", currencyCode, discount);
  if (byRate) {
    // A rate whose base comes to 0 gets no row of its own.
    const charged = byRate.filter(({ base }) => base.amount > 0);
    return { tax: onTop.amount, byRate: charged.map((rate) => ({ ratePercent: rate.ratePercent, tax: rate.tax.amount })) };
  }
  return orderDiscountMoved ? { tax: discounted.tax.amount, excl: discounted.excl.amount } : { tax: onTop.amount };
}
