import { resolveInventorySettings } from "#shared/business/stock/inventory-settings.ts";
import { taxPaperKind, taxWordingSet } from "#shared/business/tax/receipt-tax.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { ProductUnit } from "#shared/constants/products.ts";
import { type PrintStrings, printStringsFor, type TaxWording } from "#shared/printing/print-strings.ts";
import type { Money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { PaperContext } from "#ui/papers/context.ts";
import { formatMoney, formatQuantity } from "#ui/utils/amounts.ts";

export const taxWordingFor = (currencyCode: CurrencyCode): TaxWording | undefined =>
  taxWordingSet(taxPaperKind(currencyCode)) === "vat" ? "vat" : undefined;

export const customerPaperStrings = ({ language, brand }: PaperContext): PrintStrings =>
  printStringsFor(language, taxWordingFor(brand.currencyCode));

/** Rows and columns leave the currency out; totals name it. */
export const rowAmountText = (amount: Money): string => formatMoney(amount, { symbol: false });

export const goodsQuantityText = (
  { quantity, unit }: { readonly quantity: number; readonly unit: ProductUnit },
  { lengthUnits }: PrintStrings,
): string => (unit === "pcs" ? formatQuantity(quantity) : `${formatQuantity(quantity)} ${lengthUnits[unit]}`);

export const salesTaxRateText = (ratePercent: number): string => `${formatQuantity(ratePercent)}%`;

export const fillPlaceholders = (template: string, values: Readonly<Record<string, string>>): string =>
  template.replace(/\{(\w+)\}/g, (placeholder, key: string) => values[key] ?? placeholder);

/** The sentence that fits the brand's time limits for returns (`{r}`) and exchanges (`{e}`), if it has any. */
export function windowSentence(
  brand: Brand,
  sentences: Readonly<Record<"both" | "return" | "exchange", string>>,
): string | undefined {
  const { returnWindowDays, exchangeWindowDays } = resolveInventorySettings(brand);
  const days = { r: formatNumber(returnWindowDays ?? 0), e: formatNumber(exchangeWindowDays ?? 0) };
  if (returnWindowDays === undefined) {
    return exchangeWindowDays === undefined ? undefined : fillPlaceholders(sentences.exchange, days);
  }
  return fillPlaceholders(exchangeWindowDays === undefined ? sentences.return : sentences.both, days);
}
