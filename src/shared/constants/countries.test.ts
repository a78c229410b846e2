import { describe, expect, it } from "vitest";
import {
  cashRoundingIncrementForCurrency,
  checkCountries,
  COUNTRY_FEATURES,
  countryOfCurrency,
  countryOffers,
  SUPPORTED_COUNTRIES,
} from "#shared/constants/countries.ts";
import { checkEditions } from "#shared/constants/editions.ts";

it("finds a currency's country, and refuses an unknown currency", () => {
  expect(countryOfCurrency("AED")).toBe("AE");
  expect(() => countryOfCurrency("EUR")).toThrow(new RangeError("No supported country trades in EUR."));
});

it("rounds by the currency's country, and by five where no cash is rounded", () => {
  expect(["USD", "AED", "IRT", "EUR"].map(cashRoundingIncrementForCurrency)).toEqual([5, 25, 5, 5]);
});

it("offers nothing while the country is unknown", () => {
  expect(countryOffers("AE", "customerEmail")).toBe(true);
  expect(countryOffers(undefined, "customerEmail")).toBe(false);
});

describe("inconsistent tables throw", () => {
  const features = COUNTRY_FEATURES;
  const countries = SUPPORTED_COUNTRIES;

  it.each([
    [
      { ...features, PK: { ...features.PK, whatsapp: false } },
      "COUNTRY_FEATURES.PK.whatsapp disagrees with SMS_PROVIDERS (a WhatsApp gateway for PK).",
    ],
    [
      { ...features, IR: { ...features.IR, customerEmail: true } },
      "COUNTRY_FEATURES.IR.customerEmail disagrees with SMS_PROVIDERS (an email gateway for IR).",
    ],
    [
      { ...features, AE: { ...features.AE, taxRegime: "fbr" as const } },
      "COUNTRY_FEATURES.AE.fbr disagrees with its taxRegime.",
    ],
    [
      { ...features, IR: { ...features.IR, cashRoundingModes: ["down_to_5"] as const } },
      "COUNTRY_FEATURES.IR.cashRounding disagrees with cashRoundingModes.",
    ],
    [
      { ...features, IR: { ...features.IR, taxRegime: "fbr" as const, fbr: true } },
      "COUNTRY_FEATURES.IR.fbr disagrees with FBR_COUNTRY.",
    ],
  ])("for the countries' features (%#)", (bad, message) => {
    expect(() => checkCountries(countries, bad)).toThrow(new Error(message));
  });

  it("for countries with conflicting time zones or currencies", () => {
    expect(() => checkCountries({ ...countries, US: { ...countries.US, utcOffsetMinutes: -300 } })).toThrow(
      "COUNTRY_FEATURES.US.timeZones must be null exactly when SUPPORTED_COUNTRIES.US has a fixed utcOffsetMinutes.",
    );
    expect(() => checkCountries({ ...countries, AE: { ...countries.AE, currencyCode: "USD" } })).toThrow(
      "USD is the own currency of two supported countries; countryOfCurrency() cannot choose.",
    );
  });

  it("for an edition whose home country belongs to another", () => {
    expect(() => checkEditions({ korvanest: "IR", virno: "US" })).not.toThrow();
    expect(() => checkEditions({ korvanest: "IR", virno: "IR" })).toThrow(
      "HOME_COUNTRY_OF_PRODUCT.virno is not a country of virno in PRODUCT_OF_COUNTRY.",
    );
  });
});
