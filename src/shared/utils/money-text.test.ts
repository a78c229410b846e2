import { expect, test } from "vitest";
import { type CurrencyCode, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { formatMinorUnits, parseMoneyInput } from "#shared/utils/money-text.ts";

test.each<[number, CurrencyCode, string, string]>([
  [1_250_000, "IRT", "1,250,000 تومان", "1,250,000"],
  [-900, "PKR", "-900 Rs", "-900"],
  [123_456, "USD", "$1,234.56", "1,234.56"],
  [-5, "USD", "-$0.05", "-0.05"],
  [1250, "AED", "AED 12.50", "12.50"],
  [999_999_999_999, "AED", "AED 9,999,999,999.99", "9,999,999,999.99"],
])("%d minor units of %s are formatted with and without the currency", (amount, currencyCode, withSymbol, bare) => {
  expect(formatMinorUnits(amount, SUPPORTED_CURRENCIES[currencyCode])).toBe(withSymbol);
  expect(formatMinorUnits(amount, SUPPORTED_CURRENCIES[currencyCode], { symbol: false })).toBe(bare);
});

test.each<[string, CurrencyCode, number]>([
  ["۱۲۵۰۰۰", "IRT", 125_000],
  [" 900 ", "PKR", 900],
  ["12.5", "USD", 1250],
  [".05", "USD", 5],
  ["٠٫٢٥", "AED", 25],
  ["10000000000.00", "AED", 1e12],
  ["9999999999.99", "USD", 999_999_999_999],
])("%j typed in %s is %d", (text, currencyCode, amount) => {
  expect(parseMoneyInput(text, currencyCode)).toEqual({ kind: "value", value: amount });
});

test.each<[string, CurrencyCode]>([
  ["1000000000001", "IRT"],
  ["10000000000.01", "AED"],
])("%j is more than can be stored in %s", (text, currencyCode) => {
  expect(parseMoneyInput(text, currencyCode)).toEqual({ kind: "refused", reason: "too_large" });
});
