import {
  allocateOrderDiscountForReport,
  splitTaxLines,
  taxSplitOf,
  type TaxSplits,
  ticketTaxOnTop,
} from "#shared/business/tax/tax-arithmetic.ts";
import { COUNTRY_FEATURES, type CountryFeatures, countryOfCurrency } from "#shared/constants/countries.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { type Money, money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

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
}

export interface ReceiptTaxFigures {
  /** Computed on the list prices. */
  readonly list: TaxSplits;
  /** After every discount. */
  readonly discounted: TaxSplits;
  readonly onTop: Money;
  /** Whether the order discount changed the taxable value. */
  readonly orderDiscountMoved: boolean;
  /** Only for tax on top, where papers list it by rate. */
  readonly byRate?: readonly { readonly ratePercent: number; readonly base: Money; readonly tax: Money }[];
}

export function receiptTaxFigures(
  lines: readonly ReceiptTaxLine[],
  pricing: TaxPricing,
  currencyCode: CurrencyCode,
  orderDiscount?: Money,
): ReceiptTaxFigures {
  const listed = lines.map(({ gross, ratePercent }) => ({ price: money(gross, currencyCode), ratePercent }));
  const figures = pricing === "on_top" ? onTopReceiptTaxFigures : includedReceiptTaxFigures;
  return { list: splitTaxLines(listed, pricing, currencyCode), ...figures(lines, currencyCode, orderDiscount?.amount) };
}

function includedReceiptTaxFigures(
  lines: readonly ReceiptTaxLine[],
  currencyCode: CurrencyCode,
  orderDiscount: number | undefined,
): Omit<ReceiptTaxFigures, "list"> {
  const shares = allocateOrderDiscountForReport(
    lines.map(({ net }, id) => ({ id, lineTotal: net })),
    orderDiscount,
  );
  const discounted = lines.map(({ net, ratePercent }, id) => ({
    price: money(net - (shares.get(id) ?? 0), currencyCode),
    ratePercent,
  }));
  return {
    discounted: splitTaxLines(discounted, "included", currencyCode),
    onTop: money(0, currencyCode),
    orderDiscountMoved: sumOf([...shares.values()]) > 0,
  };
}

function onTopReceiptTaxFigures(
  lines: readonly ReceiptTaxLine[],
  currencyCode: CurrencyCode,
  orderDiscount: number | undefined,
): Omit<ReceiptTaxFigures, "list"> {
  const taxed = ticketTaxOnTop(lines, orderDiscount);
  const byRate = taxed.byRate.map(({ ratePercent, base, tax }) => ({
    ratePercent,
    base: money(base, currencyCode),
    tax: money(tax, currencyCode),
  }));
  return {
    discounted: {
      lines: taxed.lines.map(({ base, tax }) => taxSplitOf(base, tax, currencyCode)),
      ...taxSplitOf(sumOf(taxed.lines.map(({ base }) => base)), taxed.tax, currencyCode),
    },
    onTop: money(taxed.tax, currencyCode),
    orderDiscountMoved: taxed.lines.some(({ base, net }) => base !== net),
    ...(taxPaperKind(currencyCode) === "by_rate" && { byRate }),
  };
}
