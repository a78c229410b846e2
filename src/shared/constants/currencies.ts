/** Amounts are whole numbers of minor units; `decimalPlaces` says how many of their digits follow the decimal point. */
export const SUPPORTED_CURRENCIES = {
  IRT: {
    code: "IRT",
    symbol: "تومان",
    name: "Iranian Toman",
    nativeName: "تومان",
    decimalPlaces: 0,
    symbolPosition: "after",
  },
  PKR: {
    code: "PKR",
    symbol: "Rs",
    name: "Pakistani Rupee",
    nativeName: "روپیہ",
    decimalPlaces: 0,
    symbolPosition: "after",
  },
  USD: {
    code: "USD",
    symbol: "$",
    name: "US Dollar",
    nativeName: "US Dollar",
    decimalPlaces: 2,
    symbolPosition: "before",
  },
  AED: {
    code: "AED",
    symbol: "AED",
    name: "UAE Dirham",
    nativeName: "درهم إماراتي",
    decimalPlaces: 2,
    symbolPosition: "before_spaced",
  },
} as const;

export type CurrencyCode = keyof typeof SUPPORTED_CURRENCIES;
export type CurrencyDefinition = (typeof SUPPORTED_CURRENCIES)[CurrencyCode];
