import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";
import { toThousandths } from "#shared/utils/quantities.ts";
import { multiplyDivide, splitByWeight, sumOf } from "#shared/utils/whole-numbers.ts";

/* Tax is rounded line by line, and every total is the sum of its lines: a receipt then agrees with what is declared. */

export interface TaxSplit {
  readonly excl: Money;
  readonly tax: Money;
  readonly total: Money;
}

export interface TaxSplits extends TaxSplit {
  readonly lines: readonly TaxSplit[];
}

const HUNDRED_PERCENT = toThousandths(100);

const taxOnTopOf = (amount: number, ratePercent: number): number =>
  multiplyDivide(amount, toThousandths(ratePercent), HUNDRED_PERCENT);

export function splitLineTax(share: Money, ratePercent: number, pricing: TaxPricing): TaxSplit {
  const { amount, currencyCode } = share;
  if (pricing === "on_top") return taxSplitOf(amount, taxOnTopOf(amount, ratePercent), currencyCode);
  const rate = toThousandths(ratePercent);
  const tax = multiplyDivide(amount, rate, HUNDRED_PERCENT + rate);
  return taxSplitOf(amount - tax, tax, currencyCode);
}

export const taxSplitOf = (excl: number, tax: number, currencyCode: CurrencyCode): TaxSplit => ({
  excl: money(excl, currencyCode),
  tax: money(tax, currencyCode),
  total: money(excl + tax, currencyCode),
});

export function splitTaxLines(
  lines: readonly { readonly price: Money; readonly ratePercent: number; readonly pricing: TaxPricing }[],
  currencyCode: CurrencyCode,
): TaxSplits {
  const splits = lines.map(({ price, ratePercent, pricing }) => splitLineTax(price, ratePercent, pricing));
  const totalOf = (part: keyof TaxSplit) =>
    sumMoney(
      splits.map((split) => split[part]),
      currencyCode,
    );
  return { lines: splits, excl: totalOf("excl"), tax: totalOf("tax"), total: totalOf("total") };
}

/**
 * Returns each line's share of an order discount, which is capped at the lines' total. A leftover unit goes to the
 * first of equal lines, so every caller must pass the lines in the order of `orderLinesOf`.
 */
const spreadOrderDiscount = (nets: readonly number[], orderDiscount = 0): number[] =>
  splitByWeight(Math.max(0, Math.min(orderDiscount, sumOf(nets))), nets);

interface NetLine {
  readonly net: number;
  /** The rate of the tax on top. Absent where none is added. */
  readonly ratePercent?: number | undefined;
}

interface TaxedBase {
  /** The net less its share of the order discount. */
  readonly base: number;
  readonly tax: number;
}

/** In minor units. */
interface OrderTax<Line> {
  readonly lines: readonly (Line & TaxedBase)[];
  readonly tax: number;
  /** Rates above 0, the lowest first. */
  readonly byRate: readonly (TaxedBase & { readonly ratePercent: number })[];
}

/** Spreads the order discount over all lines, then adds tax to those that have a rate. */
export function ticketTaxOnTop<Line extends NetLine>(lines: readonly Line[], orderDiscount?: number): OrderTax<Line> {
  const shares = spreadOrderDiscount(
    lines.map(({ net }) => net),
    orderDiscount,
  );
  const taxed = lines.map((line, index) => {
    const base = line.net - (shares[index] ?? 0);
    return { ...line, base, tax: taxOnTopOf(base, line.ratePercent ?? 0) };
  });
  const rates = [...new Set(lines.map(({ ratePercent }) => ratePercent ?? 0))].filter((rate) => rate > 0);
  const byRate = rates
    .sort((a, b) => a - b)
    .map((ratePercent) => {
      const atRate = taxed.filter((line) => line.ratePercent === ratePercent);
      return { ratePercent, base: sumOf(atRate.map(({ base }) => base)), tax: sumOf(atRate.map(({ tax }) => tax)) };
    });
  return { lines: taxed, tax: sumOf(taxed.map(({ tax }) => tax)), byRate };
}
