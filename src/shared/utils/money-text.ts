import { type CurrencyCode, type CurrencyDefinition, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { foldDecimalToAscii } from "#shared/utils/text-folding.ts";

export const currencySymbolLeads = (currencyCode: CurrencyCode): boolean =>
  SUPPORTED_CURRENCIES[currencyCode].symbolPosition !== "after";

export function formatMinorUnits(
  amount: number,
  { decimalPlaces, symbol, symbolPosition }: CurrencyDefinition,
  options: { readonly symbol?: boolean } = {},
): string {
  const sign = amount < 0 ? "-" : "";
  const size = Math.abs(amount);
  const fraction = size % 10 ** decimalPlaces;
  const whole = formatNumber((size - fraction) / 10 ** decimalPlaces);
  const digits = decimalPlaces > 0 ? `${whole}.${String(fraction).padStart(decimalPlaces, "0")}` : whole;
  if (options.symbol === false) return sign + digits;
  if (symbolPosition === "after") return `${sign}${digits} ${symbol}`;
  return `${sign}${symbol}${symbolPosition === "before_spaced" ? " " : ""}${digits}`;
}

export type MoneyInputRefusal = "empty" | "grouping" | "negative" | "too_many_decimals" | "too_large" | "invalid";
type MoneyInputResult =
  | { readonly kind: "accepted"; readonly amount: number }
  | { readonly kind: "refused"; readonly reason: MoneyInputRefusal };

/**
 * Parses a typed amount into minor units. Group separators are refused rather than skipped, so that 12,50 meant as
 * twelve and a half is not read as 1250.
 */
export function parseMoneyInput(text: string, currencyCode: CurrencyCode): MoneyInputResult {
  const typed = foldDecimalToAscii(text).trim();
  if (typed === "") return refused("empty");

  const bare = typed.replace(GROUPING, "").replace(MINUS, "");
  const [, whole = "", decimals = ""] = /^([0-9]*)\.?([0-9]*)$/.exec(bare) ?? [];
  if (whole + decimals === "") return refused("invalid");
  if (typed.search(GROUPING) >= 0) return refused("grouping");
  if (typed.search(MINUS) >= 0) return refused("negative");

  const { decimalPlaces } = SUPPORTED_CURRENCIES[currencyCode];
  if (decimals.length > decimalPlaces) return refused("too_many_decimals");
  const amount = Number(whole + decimals.padEnd(decimalPlaces, "0"));
  return amount > MAX_MONEY_AMOUNT ? refused("too_large") : { kind: "accepted", amount };
}

/** Comma, Arabic comma, Arabic thousands mark, apostrophes and blanks. */
const GROUPING = /[,\u060C\u066C'’\s]/g;
const MINUS = /[-\u2212]/g;

const refused = (reason: MoneyInputRefusal): MoneyInputResult => ({ kind: "refused", reason });
