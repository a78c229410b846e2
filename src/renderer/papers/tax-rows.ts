import {
  type GarmentContribution,
  garmentContributionOf,
  orderLinesOf,
} from "#shared/business/orders/order-figures.ts";
import { type ReceiptTaxFigures, receiptTaxFigures, type ReceiptTaxLine } from "#shared/business/tax/receipt-tax.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { addMoney, type Money } from "#shared/utils/money.ts";
import { salesTaxRateText } from "#ui/papers/wording.ts";

/* The tax rows under an order's total, on paper and on screens. Pass stored garments through `garmentsAsCounted` first. */

export interface OrderTax extends ReceiptTaxFigures {
  readonly lines: readonly ReceiptTaxLine[];
  /** The rates of the live garments that have one, by the way they were priced. */
  readonly rates: Readonly<Record<TaxPricing, readonly number[]>>;
}

/** `undefined` when no garment stores a tax. */
export function orderTaxOf(
  garments: readonly GarmentContribution[],
  currencyCode: CurrencyCode,
  orderDiscount: Money | undefined,
): OrderTax | undefined {
  const rateOf = ({ taxPricing, taxRatePercent }: GarmentContribution) => taxPricing && taxRatePercent;
  if (garments.every((garment) => rateOf(garment) === undefined)) return undefined;
  const lines = orderLinesOf(garments).map(({ garment, gross, net }) => ({
    gross,
    net,
    ratePercent: rateOf(garment) ?? 0,
    pricing: garment.taxPricing ?? "included",
  }));
  const ratesOf = (pricing: TaxPricing) =>
    garments
      .filter(({ isCancelled, taxPricing }) => !isCancelled && taxPricing === pricing)
      .flatMap((garment) => rateOf(garment) ?? []);
  const rates = { included: ratesOf("included"), on_top: ratesOf("on_top") };
  return { lines, rates, ...receiptTaxFigures(lines, currencyCode, orderDiscount) };
}

interface OnTopTaxRows {
  /** The subtotal is the gross total less this. */
  readonly onTop: Money;
  readonly tax: Money;
  /** Where the country lists its tax by rate. */
  readonly byRate?: readonly { readonly ratePercent: number; readonly tax: Money }[];
  /** The value without tax, when a discount changed it. Absent beside garments whose prices hold their tax. */
  readonly excl?: Money;
}

export function onTopRowsOf(figures: OrderTax | undefined): OnTopTaxRows | undefined {
  if (!figures || figures.onTop.amount <= 0) return undefined;
  const { onTop, byRate, discounted, discountMoved } = figures;
  const isAllOnTop = discounted.tax.amount === onTop.amount;
  if (!byRate) return { onTop, tax: onTop, ...(discountMoved && isAllOnTop && { excl: discounted.excl }) };
  const charged = byRate.filter(({ base }) => base.amount > 0);
  return { onTop, tax: onTop, byRate: charged.map(({ ratePercent, tax }) => ({ ratePercent, tax })) };
}

/** One row for each rate, in the order in which the rates are met. */
export function includedTaxByRate(figures: OrderTax | undefined): { rate: string; tax: Money }[] {
  const sums = new Map<number, Money>();
  for (const [index, { ratePercent, pricing }] of (figures?.lines ?? []).entries()) {
    const tax = figures?.discounted.lines[index]?.tax;
    const earlier = sums.get(ratePercent);
    if (pricing === "included" && tax && tax.amount > 0) sums.set(ratePercent, earlier ? addMoney(earlier, tax) : tax);
  }
  return [...sums].map(([rate, tax]) => ({ rate: salesTaxRateText(rate), tax }));
}

type StoredGarment = Parameters<typeof garmentContributionOf>[0];

export const onTopTaxRowsFor = (
  garments: readonly StoredGarment[],
  currencyCode: CurrencyCode,
  orderDiscount?: Money,
) => onTopRowsOf(orderTaxOf(garments.map(garmentContributionOf), currencyCode, orderDiscount));

export const includedTaxRowsFor = (
  garments: readonly StoredGarment[],
  currencyCode: CurrencyCode,
  orderDiscount?: Money,
) => includedTaxByRate(orderTaxOf(garments.map(garmentContributionOf), currencyCode, orderDiscount));

/** In minor units: to be spread into the payment dialog's summary. */
interface CollectRows {
  readonly subtotal: number;
  readonly taxOnTop: number;
  readonly taxByRate?: readonly { readonly rate: string; readonly tax: number }[];
  readonly taxExcl?: number;
}

export function onTopCollectRows(
  garments: readonly StoredGarment[],
  orderDiscount: Money | undefined,
  grossTotal: Money,
): CollectRows | undefined {
  const rows = onTopTaxRowsFor(garments, grossTotal.currencyCode, orderDiscount);
  if (!rows) return undefined;
  const taxByRate = rows.byRate?.map(({ ratePercent, tax }) => ({
    rate: salesTaxRateText(ratePercent),
    tax: tax.amount,
  }));
  return {
    subtotal: grossTotal.amount - rows.onTop.amount,
    taxOnTop: rows.tax.amount,
    ...(taxByRate && { taxByRate }),
    ...(rows.excl && { taxExcl: rows.excl.amount }),
  };
}
