/*
 * Compares a document with the switches that `COUNTRY_FEATURES` holds for the brand's country.
 * Checks of gated fields and business lines run for every gated collection, and checks of currency
 * and paper are added where a collection holds such values. Each check returns its own list and
 * the lists are joined, so one refusal does not hide another. `GATED_FIELDS` decides which
 * collections are accepted, and the other tables and the switch follow its keys.
 */
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import {
  COUNTRY_FEATURES,
  type CountryCode,
  type CountrySwitch,
  SUPPORTED_COUNTRIES,
} from "#shared/constants/countries.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { PaperSize } from "#shared/constants/papers.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { isRecord } from "#shared/utils/unknown-values.ts";

/*
 * A schema cannot say that a field is only for brands of one country. This gate checks a whole document, or only the
 * fields that a write changes, and lists everything that the brand's country does not allow.
 */

/** The lines that only countries which offer new lines may use. */
export const US_PACK_LINES = ["alterations", "cleaning"] as const satisfies readonly BusinessLine[];
/**
 * `satisfies` keeps the literal type and stops compiling if this is no longer a paper size.
 */
export const LETTER_PAPER = "letter" satisfies PaperSize;

/** Currencies that only brands of their own country may use. */
export const GATED_CURRENCY_REFUSAL = {
  USD: (countryCode: CountryCode) => `US dollars are for US brands only; this brand is in ${countryCode}.`,
  AED: (countryCode: CountryCode) => `UAE dirhams are for UAE brands only; this brand is in ${countryCode}.`,
} as const satisfies Partial<Record<CurrencyCode, (countryCode: CountryCode) => string>>;
/**
 * Taken from the keys of the refusals, so a currency cannot be gated without a message.
 */
export const GATED_CURRENCIES = keysOf(GATED_CURRENCY_REFUSAL);

/** The fields that need a feature of the brand's country. */
export const GATED_FIELDS = {
  brands: { timeZone: "timeZones", salesTaxableLines: "salesTaxOnTop", cashRounding: "cashRounding" },
  stores: { timeZone: "timeZones", salesTaxRatePercent: "salesTaxOnTop" },
  payments: { cashRounding: "cashRounding" },
  customers: { email: "customerEmail" },
} as const satisfies Partial<Record<CollectionName, Readonly<Record<string, CountrySwitch | "timeZones">>>>;

interface CountryFeatureProblem {
  /** A top-level field, or `map.key` for an entry of a map per business line. */
  readonly field: string;
  /**
   * `us_only_field` means the field may not be set at all, `us_only_value` that another value
   * would do. The latter also covers dirhams outside the UAE.
   */
  readonly code: "us_only_field" | "time_zone_not_offered" | "us_only_value" | "line_not_in_country";
  readonly message: string;
}

/**
 * Values are unknown and fields may be missing, so each check has to test what it reads.
 */
type PartialDocument = Readonly<Record<string, unknown>>;

/**
 * Returns everything in the document that the country does not allow, in the order found. The caller does the refusing.
 */
export function countryFeatureProblems(
  country: CountryCode,
  collection: CollectionName,
  document: PartialDocument,
): readonly CountryFeatureProblem[] {
  // Must come first: it narrows the type for the table lookups below and throws for an ungated
  // collection.
  assertGated(collection);
  const problems = [...fieldProblems(country, collection, document), ...lineProblems(country, collection, document)];
  switch (collection) {
    case "brands":
      return [
        ...problems,
        ...currencyProblems(country, "currencyCode", document["currencyCode"]),
        ...paperProblems(country, document),
      ];
    case "stores":
      return [...problems, ...paperProblems(country, document)];
    case "payments":
      // A write that leaves out `amount` gives an empty record here, hence no currency and no
      // problem.
      return [...problems, ...currencyProblems(country, "amount", recordOf(document["amount"])["currencyCode"])];
    case "customers":
      break;
  }
  return problems;
}

/** One entry per value that names one of `US_PACK_LINES`. */
export function fieldsNamingUsPackLines(collection: CollectionName, document: PartialDocument): readonly string[] {
  assertGated(collection);
  // For `["mens", "alterations", "cleaning"]` the field's name is returned twice, once for each
  // matching value. A map such as `{ cleaning: {}, mens: {} }` gives one path, ending in
  // `.cleaning`.
  const enabled = collection === "brands" ? document["enabledBusinessLines"] : undefined;
  return [
    ...(Array.isArray(enabled) ? enabled : []).filter(isUsPackLine).map(() => "enabledBusinessLines"),
    ...MAPS_PER_LINE[collection].flatMap((field) =>
      Object.entries(recordOf(document[field]))
        .filter(([line, value]) => isUsPackLine(line) && isPresent(value))
        .map(([line]) => `${field}.${line}`),
    ),
  ];
}

type GatedCollection = keyof typeof GATED_FIELDS;

/**
 * Fields whose keys are business lines. The record type demands an entry for each gated
 * collection, even an empty one.
 */
const MAPS_PER_LINE: Readonly<Record<GatedCollection, readonly string[]>> = {
  brands: ["businessLineWorkflow", "designerTicketPaper"],
  stores: ["designerTicketPaper", "profilePrompt"],
  payments: [],
  customers: [],
};

function assertGated(collection: string): asserts collection is GatedCollection {
  // `hasOwn` keeps inherited names such as `toString` from passing as collections.
  if (!Object.hasOwn(GATED_FIELDS, collection)) throw new Error(`No country gate exists for ${collection}.`);
}

/**
 * Null counts as absent, so a write may clear a gated field in any country. `0`, `false` and an
 * empty list count as present.
 */
const isPresent = (value: unknown) => value !== undefined && value !== null;

/**
 * `some` with `===` accepts an unknown value, which `includes` on this typed list would not.
 */
const isUsPackLine = (value: unknown) => US_PACK_LINES.some((line) => line === value);

/** Anything but a record counts as an empty one. */
const recordOf = (value: unknown): PartialDocument => (isRecord(value) ? value : {});

function fieldProblems(
  country: CountryCode,
  collection: GatedCollection,
  document: PartialDocument,
): CountryFeatureProblem[] {
  const features = COUNTRY_FEATURES[country];
  const problems: CountryFeatureProblem[] = [];
  for (const [field, feature] of Object.entries(GATED_FIELDS[collection])) {
    const value = document[field];
    if (!isPresent(value)) continue;
    // A missing feature ends the matter for this field: a PK store with `America/Denver` gets
    // `us_only_field`, and its zone is not looked up. A US store with `America/Adak` goes on to
    // the list of zones.
    if (!features[feature]) {
      problems.push({
        field,
        code: "us_only_field",
        message: `\`${field}\` is for US brands only; this brand is in ${country}.`,
      });
    } else if (feature === "timeZones" && !features.timeZones?.some((zone) => zone === value)) {
      // A value that is not a string matches no zone either, and is shown as JSON.
      problems.push({
        field,
        code: "time_zone_not_offered",
        message: `\`${typeof value === "string" ? value : JSON.stringify(value)}\` is not one of the eight US time zones a location may use.`,
      });
    }
  }
  return problems;
}

function lineProblems(
  country: CountryCode,
  collection: GatedCollection,
  document: PartialDocument,
): CountryFeatureProblem[] {
  // Any setting other than `refused` lets these lines through here.
  if (COUNTRY_FEATURES[country].newLines !== "refused") return [];
  return fieldsNamingUsPackLines(collection, document).map((field) => ({
    field,
    code: "line_not_in_country",
    message: `Alterations and dry cleaning are not offered to brands in ${country} (${field}).`,
  }));
}

function currencyProblems(country: CountryCode, field: string, currencyCode: unknown): CountryFeatureProblem[] {
  const refused = GATED_CURRENCIES.find((currency) => currency === currencyCode);
  // A gated currency passes only where it is the country's own: AED in AE, but not in PK or US. A
  // currency without a refusal passes everywhere.
  if (!refused || refused === SUPPORTED_COUNTRIES[country].currencyCode) return [];
  return [{ field, code: "us_only_value", message: GATED_CURRENCY_REFUSAL[refused](country) }];
}

function paperProblems(country: CountryCode, document: PartialDocument): CountryFeatureProblem[] {
  if (COUNTRY_FEATURES[country].letterPaper) return [];
  // Pairs of path and value, so that the single field and the map's entries go through one filter.
  // `{ mens: "letter", womens: "a5" }` adds two pairs, of which only `designerTicketPaper.mens` is
  // reported.
  const papers: readonly (readonly [string, unknown])[] = [
    ["customerReceiptPaper", document["customerReceiptPaper"]],
    ...Object.entries(recordOf(document["designerTicketPaper"])).map(
      ([line, paper]) => [`designerTicketPaper.${line}`, paper] as const,
    ),
  ];
  return papers
    .filter(([, paper]) => paper === LETTER_PAPER)
    .map(([field]) => ({
      field,
      code: "us_only_value",
      message: `Letter paper is for US brands only; this brand is in ${country}.`,
    }));
}
