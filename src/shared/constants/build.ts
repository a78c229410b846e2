import type { CountryCode } from "#shared/constants/countries.ts";
import { type HOME_COUNTRY_OF_PRODUCT, PRODUCT_IDENTITIES, PRODUCT_OF_COUNTRY } from "#shared/constants/editions.ts";

/** Defined by the build when it makes another country's edition (`npm start -- --country PK`). */
declare const TILL_BUILD_COUNTRY: CountryCode | undefined;

/** The country edition that this build is made for. Everything below follows from it. */
export const BUILD_COUNTRY: CountryCode = typeof TILL_BUILD_COUNTRY === "undefined" ? "IR" : TILL_BUILD_COUNTRY;

export const BUILD_PRODUCT = PRODUCT_OF_COUNTRY[BUILD_COUNTRY];
export const PRODUCT_NAME = PRODUCT_IDENTITIES[BUILD_COUNTRY].name.en;

/**
 * The identity of a working copy, by its product's home country. It differs so that it never shares an installed till's
 * data.
 */
export const IDENTITIES = {
  IR: { name: "Korvanest POS Dev", appUserModelId: "com.korvanest.pos.dev" },
  PK: { name: "Virno Dev", appUserModelId: "com.virno.pos.dev" },
} as const satisfies ProgramIdentities;

/** The identity of an installed till. The name is also its data folder, so the two editions never share one. */
export const INSTALLED_IDENTITIES = {
  IR: { name: "Korvanest POS", appUserModelId: "com.korvanest.pos" },
  PK: { name: "Virno", appUserModelId: "com.virno.pos" },
} as const satisfies ProgramIdentities;

type ProgramIdentities = Record<
  (typeof HOME_COUNTRY_OF_PRODUCT)[keyof typeof HOME_COUNTRY_OF_PRODUCT],
  { readonly name: string; readonly appUserModelId: string }
>;
