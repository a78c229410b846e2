import type { CountryCode } from "#shared/constants/countries.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";

/** The program is built in two editions; each serves the countries that `PRODUCT_OF_COUNTRY` gives it. */
export const SOFTWARE_PRODUCTS = ["korvanest", "virno"] as const;
export type SoftwareProduct = (typeof SOFTWARE_PRODUCTS)[number];

export const PRODUCT_OF_COUNTRY = {
  IR: "korvanest",
  PK: "virno",
  US: "virno",
  AE: "virno",
} as const satisfies Record<CountryCode, SoftwareProduct>;

/** The country whose identity names the edition and decides its default language. */
export const HOME_COUNTRY_OF_PRODUCT = {
  korvanest: "IR",
  virno: "PK",
} as const satisfies Record<SoftwareProduct, CountryCode>;

interface ProductIdentity {
  readonly name: Readonly<Record<LanguageCode, string>>;
  /** A sample of the address that a brand chooses for itself. */
  readonly exampleBrandSlug: string;
}

const VIRNO = { en: "Virno", fa: "Virno", ur: "Virno" } as const;

export const PRODUCT_IDENTITIES = {
  IR: { name: { en: "Korvanest", fa: "کوروانست", ur: "کوروانست" }, exampleBrandSlug: "khayati-yas" },
  PK: { name: VIRNO, exampleBrandSlug: "gulberg-tailors" },
  US: { name: VIRNO, exampleBrandSlug: "maple-street-tailors" },
  AE: { name: VIRNO, exampleBrandSlug: "marina-tailors" },
} as const satisfies Record<CountryCode, ProductIdentity>;

/** The settings screen shows a country's support address once it is entered here. */
const SUPPORT_EMAILS: Readonly<Partial<Record<CountryCode, string>>> = {};

export const supportEmailFor = (country: CountryCode | undefined): string | undefined =>
  country && SUPPORT_EMAILS[country];

export function checkEditions(
  homes: Readonly<Record<SoftwareProduct, CountryCode>> = HOME_COUNTRY_OF_PRODUCT,
  productOfCountry: Readonly<Record<CountryCode, SoftwareProduct>> = PRODUCT_OF_COUNTRY,
): void {
  for (const product of SOFTWARE_PRODUCTS) {
    if (productOfCountry[homes[product]] !== product) {
      throw new Error(`HOME_COUNTRY_OF_PRODUCT.${product} is not a country of ${product} in PRODUCT_OF_COUNTRY.`);
    }
  }
}

checkEditions();
