import { type CurrencyCode, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_QUANTITY_PRECISION } from "#shared/constants/field-limits.ts";
import { appError } from "#shared/errors.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import { currencySymbolLeads, formatMinorUnits } from "#shared/utils/money-text.ts";
import type { Money } from "#shared/utils/money.ts";
import { assertFiniteAmount, formatNumber } from "#shared/utils/numbers.ts";

/** With the decimals that the quantity has. */
export function formatQuantity(value: number): string {
  assertFiniteAmount(value, "a quantity");
  const decimals = String(value).split(".")[1]?.length ?? 0;
  return formatNumber(value, Math.min(decimals, MAX_QUANTITY_PRECISION));
}

const BYTES_PER_KB = 1024;

export function formatByteSize(bytes: number): string {
  assertFiniteAmount(bytes, "a file size");
  if (bytes < 0) {
    throw appError(
      "INTERNAL_ERROR",
      `Refusing to display the negative file size ${bytes}. This is a fault in the arithmetic that produced it, not in the formatting.`,
    );
  }
  if (bytes < BYTES_PER_KB) return `${formatNumber(bytes)} B`;
  const kilobytes = bytes / BYTES_PER_KB;
  if (kilobytes < BYTES_PER_KB) return `${formatNumber(kilobytes)} KB`;
  const megabytes = kilobytes / BYTES_PER_KB;
  return megabytes < BYTES_PER_KB
    ? `${formatNumber(megabytes, 1)} MB`
    : `${formatNumber(megabytes / BYTES_PER_KB, 1)} GB`;
}

/**
 * An amount inside a sentence; on its own, an amount is a `MoneyText`. The digits with their sign stay together, and a
 * currency that follows them does so in the direction of the sentence.
 */
export function formatAmount(
  amount: number,
  currencyCode: CurrencyCode,
  { symbol = true }: { readonly symbol?: boolean } = {},
): string {
  const currency = SUPPORTED_CURRENCIES[currencyCode];
  if (!symbol || currencySymbolLeads(currencyCode)) return formatMinorUnits(amount, currency, { symbol });
  return `${isolateForDisplay(formatMinorUnits(amount, currency, { symbol: false }))} ${currency.symbol}`;
}

export const formatMoney = (money: Money, options?: { readonly symbol?: boolean }): string =>
  formatAmount(money.amount, money.currencyCode, options);

/** The amount as a person would type it: 1234 with two places is 12.34. */
export function minorUnitsAsDecimalText(amount: number, places: number): string {
  if (places === 0) return String(amount);
  const rounded = Math.round(amount);
  const digits = String(Math.abs(rounded)).padStart(places + 1, "0");
  return `${rounded < 0 ? "-" : ""}${digits.slice(0, -places)}.${digits.slice(-places)}`;
}

/** From ten digits on, an amount in large type outgrows a side panel. */
export const fitsLargeType = (amount: number): boolean => amount < 1e9;
