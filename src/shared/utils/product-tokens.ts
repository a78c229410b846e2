import type { CountryCode } from "#shared/constants/countries.ts";
import { PRODUCT_IDENTITIES } from "#shared/constants/editions.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";

/** Returns a copy of a table of texts with the product's name for that country filled in. */
export function fillProductTokens<K extends string>(
  table: Readonly<Record<K, string>>,
  country: CountryCode,
  language: LanguageCode,
): Record<K, string> {
  const name = PRODUCT_IDENTITIES[country].name[language];
  const filled = Object.entries<string>(table).map(([key, text]) => [key, text.replaceAll("{product}", name)]);
  return Object.fromEntries(filled) as Record<K, string>;
}
