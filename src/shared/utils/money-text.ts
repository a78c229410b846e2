import { countryOfCurrency } from "#shared/constants/countries.ts";
import { type CurrencyCode, type CurrencyDefinition, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { type NumberReading, readNumber } from "#shared/utils/typed-number.ts";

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

/** Reads a typed amount into minor units. */
export function parseMoneyInput(text: string, currencyCode: CurrencyCode): NumberReading {
  const { decimalPlaces } = SUPPORTED_CURRENCIES[currencyCode];
  const scale = 10 ** decimalPlaces;
  const country = countryOfCurrency(currencyCode);
  const reading = readNumber(text, {
    kind: "money",
    country,
    decimals: decimalPlaces,
    max: MAX_MONEY_AMOUNT / scale,
  });
  return reading.kind === "value" ? { kind: "value", value: Math.round(reading.value * scale) } : reading;
}
