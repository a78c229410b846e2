import {
  calculateClothGross,
  calculateLineGross,
  type GarmentContribution,
  garmentContributionOf,
  orderLinesOf,
  type PricedGarment,
} from "#shared/business/orders/order-figures.ts";
import { garmentsAsCounted, type OrderTotals } from "#shared/business/orders/order-totals.ts";
import { type ReceiptTaxFigures, receiptTaxFigures, type ReceiptTaxLine } from "#shared/business/tax/receipt-tax.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { addMoney, type Money, money } from "#shared/utils/money.ts";

/*
 * The amounts beside an order's garments and under them, the same on every screen and paper. Each discount counts once, in
 * one row under the garments, which are therefore shown at list price.
 */

/** The list prices add up to the subtotal; less the discount and with the tax on top, that is the total. */
export interface OrderBill {
  readonly subtotal: Money;
  /** Those of the garments, of their cloth and of the order. */
  readonly discount: Money;
  readonly taxOnTop: TaxOnTop | undefined;
  readonly total: Money;
  /** What the prices hold of it, by rate in the order in which the rates are met. */
  readonly taxIncluded: readonly TaxAtRate[];
  /** `undefined` when no garment stores a tax. */
  readonly tax: OrderTax | undefined;
}

interface TaxAtRate {
  readonly ratePercent: number;
  readonly tax: Money;
}

interface TaxOnTop {
  readonly tax: Money;
  /** Where the country lists its tax by rate. */
  readonly byRate?: readonly TaxAtRate[];
  /** The value without tax, when a discount changed it. Absent beside garments whose prices hold their tax. */
  readonly excl?: Money;
}

export interface OrderTax extends ReceiptTaxFigures {
  readonly lines: readonly ReceiptTaxLine[];
  /** The rates of the live garments that have one, by the way they were priced. */
  readonly rates: Readonly<Record<TaxPricing, readonly number[]>>;
}

type StoredGarment = PricedGarment & Pick<OrderDetail, "detailNumber" | "status">;

interface BilledOrder {
  readonly order: Pick<Order, "businessLine"> & Partial<Pick<Order, "cancelledAt" | "discount">>;
  readonly garments: readonly StoredGarment[];
  readonly totals: OrderTotals;
}

export const orderBill = ({ order, garments, totals }: BilledOrder): OrderBill =>
  billOf(garmentsAsCounted(order, garments).map(garmentContributionOf), totals, order.discount);

/** `totals` are those of the garments, which come as counted and by number. */
export function billOf(
  garments: readonly GarmentContribution[],
  totals: OrderTotals,
  orderDiscount: Money | undefined,
): OrderBill {
  const { amount: gross, currencyCode } = totals.computedGrossTotal;
  const tax = orderTaxOf(garments, currencyCode, orderDiscount);
  return {
    subtotal: money(gross - totals.computedTaxOnTop.amount, currencyCode),
    discount: totals.computedDiscountTotal,
    taxOnTop: tax && taxOnTopOf(tax),
    total: totals.computedTotal,
    taxIncluded: tax ? taxIncludedIn(tax) : [],
    tax,
  };
}

/** What a garment and its stock cloth cost before every discount. A cancelled one has them too, but they do not count. */
export function listPricesOf(garment: Omit<StoredGarment, "detailNumber">): {
  readonly own: Money;
  readonly cloth: Money;
} {
  const { currencyCode } = garment.unitAmount;
  const line = { ...garmentContributionOf(garment), isCancelled: false };
  return { own: money(calculateLineGross(line), currencyCode), cloth: money(calculateClothGross(line), currencyCode) };
}

function orderTaxOf(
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

function taxOnTopOf({ onTop: tax, byRate, discounted, discountMoved }: OrderTax): TaxOnTop | undefined {
  if (tax.amount <= 0) return undefined;
  if (byRate) return { tax, byRate: byRate.filter(({ base }) => base.amount > 0) };
  const isAllOnTop = discounted.tax.amount === tax.amount;
  return { tax, ...(discountMoved && isAllOnTop && { excl: discounted.excl }) };
}

function taxIncludedIn({ lines, discounted }: OrderTax): TaxAtRate[] {
  const sums = new Map<number, Money>();
  for (const [index, { ratePercent, pricing }] of lines.entries()) {
    const tax = discounted.lines[index]?.tax;
    const earlier = sums.get(ratePercent);
    if (pricing === "included" && tax && tax.amount > 0) sums.set(ratePercent, earlier ? addMoney(earlier, tax) : tax);
  }
  return [...sums].map(([ratePercent, tax]) => ({ ratePercent, tax }));
}
