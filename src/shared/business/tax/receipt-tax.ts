import { splitTaxLines, type TaxSplits, ticketTaxOnTop } from "#shared/business/tax/tax-arithmetic.ts";
import { COUNTRY_FEATURES, type CountryFeatures, countryOfCurrency } from "#shared/constants/countries.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { type Money, money } from "#shared/utils/money.ts";

type TaxPaperKind = CountryFeatures["taxPaper"];

/** @throws RangeError for a currency that no supported country trades in. */
export const taxPaperKind = (currencyCode: string): TaxPaperKind =>
  COUNTRY_FEATURES[countryOfCurrency(currencyCode)].taxPaper;

const TAX_WORDING_SET = { by_rate: "sales_tax", fbr: "sales_tax", vat: "vat" } as const;

export const taxWordingSet = (kind: TaxPaperKind): "sales_tax" | "vat" => TAX_WORDING_SET[kind];

/** A garment or its stock cloth, in minor units before and after its own discount. */
export interface ReceiptTaxLine {
  readonly gross: number;
  readonly net: number;
  readonly ratePercent: number;
  /** As it was sold. A brand may have changed it between two garments of an order. */
  readonly pricing: TaxPricing;
}

export interface ReceiptTaxFigures {
  /** Computed on the list prices. */
  readonly list: TaxSplits;
  /** After every discount. */
  readonly discounted: TaxSplits;
  readonly onTop: Money;
  /** Whether any discount, of a garment, its cloth or the order, changed the taxable value. */
  readonly discountMoved: boolean;
  /** Only for tax on top, where papers list it by rate. */
  readonly byRate?: readonly { readonly ratePercent: number; readonly base: Money; readonly tax: Money }[];
}

export function receiptTaxFigures(
  lines: readonly ReceiptTaxLine[],
  currencyCode: CurrencyCode,
  orderDiscount?: Money,
): ReceiptTaxFigures {
  const splitAt = (prices: readonly number[]) =>
    splitTaxLines(
      lines.map((line, index) => ({ ...line, price: money(prices[index] ?? 0, currencyCode) })),
      currencyCode,
    );
  const charged = lines.map(({ gross, net, ratePercent, pricing }) => ({
    gross,
    net,
    ratePercent: pricing === "on_top" ? ratePercent : undefined,
  }));
  const taxed = ticketTaxOnTop(charged, orderDiscount?.amount);
  const byRate = taxed.byRate.map(({ ratePercent, base, tax }) => ({
    ratePercent,
    base: money(base, currencyCode),
    tax: money(tax, currencyCode),
  }));
  return {
    list: splitAt(lines.map(({ gross }) => gross)),
    discounted: splitAt(taxed.lines.map(({ base }) => base)),
    onTop: money(taxed.tax, currencyCode),
    discountMoved: taxed.lines.some(({ base, gross }) => base !== gross),
    ...(taxed.tax > 0 && taxPaperKind(currencyCode) === "by_rate" && { byRate }),
  };
}
