/*
 * Runs the country gate on small partial documents and compares what it reports, in order, as
 * `field code` strings. Messages are not compared, so their wording can change freely.
 */
import { expect, it } from "vitest";
import { countryFeatureProblems } from "#shared/business/access/country-gate.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { CountryCode } from "#shared/constants/countries.ts";

/**
 * Country, collection, document, then the expected problems.
 */
type Case = [CountryCode, CollectionName, Record<string, unknown>, string[]];

// Rows pair refusals with near misses: `timeZone: null` passes in PK while a real zone does not,
// and an empty `salesTaxableLines` still counts as stored. In the first row `mens` passes and the
// two other enabled lines give two equal strings, one for each value.
it.each<Case>([
  [
    "IR",
    "brands",
    { enabledBusinessLines: ["mens", "alterations", "cleaning"], businessLineWorkflow: { cleaning: {}, mens: {} } },
    [
      "enabledBusinessLines line_not_in_country",
      "enabledBusinessLines line_not_in_country",
      "businessLineWorkflow.cleaning line_not_in_country",
    ],
  ],
  ["PK", "brands", { enabledBusinessLines: ["alterations"] }, []],
  [
    "IR",
    "stores",
    { profilePrompt: { alterations: null, cleaning: "off" } },
    ["profilePrompt.cleaning line_not_in_country"],
  ],
  ["PK", "brands", { salesTaxableLines: [] }, ["salesTaxableLines us_only_field"]],
  ["PK", "stores", { timeZone: "America/Denver" }, ["timeZone us_only_field"]],
  ["PK", "stores", { timeZone: null }, []],
  ["US", "stores", { timeZone: "America/Phoenix", salesTaxRatePercent: 8.875 }, []],
  ["US", "stores", { timeZone: "America/Adak" }, ["timeZone time_zone_not_offered"]],
  ["AE", "payments", { amount: { amount: 500, currencyCode: "USD" } }, ["amount us_only_value"]],
  ["AE", "payments", { amount: { amount: 500, currencyCode: "AED" }, cashRounding: { amount: 5 } }, []],
  [
    "PK",
    "brands",
    { designerTicketPaper: { mens: "letter", womens: "a5" }, customerReceiptPaper: "letter", currencyCode: "AED" },
    ["currencyCode us_only_value", "customerReceiptPaper us_only_value", "designerTicketPaper.mens us_only_value"],
  ],
  ["US", "stores", { designerTicketPaper: { mens: "letter" } }, []],
  ["AE", "customers", { email: "sara@example.com" }, []],
  ["PK", "customers", { email: "sara@example.com" }, ["email us_only_field"]],
])("a brand in %s may store only its own country's fields: %s %j", (country, collection, document, expected) => {
  // The order is compared too: in the brand row the currency comes before the papers, and the
  // receipt paper before the ticket papers.
  const problems = countryFeatureProblems(country, collection, document);
  expect(problems.map(({ field, code }) => `${field} ${code}`)).toEqual(expected);
});

// An ungated collection throws, so that an empty result cannot be mistaken for a check that took
// place.
it("checks only four collections", () => {
  expect(() => countryFeatureProblems("IR", "orders", {})).toThrow("No country gate exists for orders.");
});
