import type { IsoWeekday } from "#shared/constants/calendars.ts";
import type { CountryCode } from "#shared/constants/country-code.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { SMS_PROVIDERS, type SmsProviderDefinition } from "#shared/constants/messaging.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

// ── Countries ────────────────────────────────────────────────────────────────

export interface CountryDefinition {
  readonly code: string;
  readonly name: string;
  readonly nativeName: string;
  /** No two countries share one. */
  readonly currencyCode: CurrencyCode;
  /** Defines the business day. `undefined` where clocks change: the day then follows the zone of the store or brand. */
  readonly utcOffsetMinutes?: number;
  readonly weekStartsOn: IsoWeekday;
  readonly dialingCode: string;
  readonly dateOrder: "ymd" | "mdy" | "dmy";
  readonly clock: "24h" | "12h";
  /** How national telephone numbers are written. */
  readonly phonePlan: "trunk0" | "nanp";
}

export const SUPPORTED_COUNTRIES = {
  IR: {
    code: "IR",
    name: "Iran",
    nativeName: "ایران",
    currencyCode: "IRT",
    utcOffsetMinutes: 210,
    weekStartsOn: 6,
    dialingCode: "98",
    dateOrder: "ymd",
    clock: "24h",
    phonePlan: "trunk0",
  },
  PK: {
    code: "PK",
    name: "Pakistan",
    nativeName: "پاکستان",
    currencyCode: "PKR",
    utcOffsetMinutes: 300,
    weekStartsOn: 1,
    dialingCode: "92",
    dateOrder: "ymd",
    clock: "24h",
    phonePlan: "trunk0",
  },
  US: {
    code: "US",
    name: "United States",
    nativeName: "United States",
    currencyCode: "USD",
    weekStartsOn: 7,
    dialingCode: "1",
    dateOrder: "mdy",
    clock: "12h",
    phonePlan: "nanp",
  },
  AE: {
    code: "AE",
    name: "United Arab Emirates",
    nativeName: "الإمارات العربية المتحدة",
    currencyCode: "AED",
    utcOffsetMinutes: 240,
    weekStartsOn: 1,
    dialingCode: "971",
    dateOrder: "dmy",
    clock: "12h",
    phonePlan: "trunk0",
  },
} as const satisfies Record<CountryCode, CountryDefinition>;

export type { CountryCode };
export type DateOrder = CountryDefinition["dateOrder"];
export type Clock = CountryDefinition["clock"];
export type PhonePlan = CountryDefinition["phonePlan"];

export const dateOrderFor = (country: CountryCode): DateOrder => SUPPORTED_COUNTRIES[country].dateOrder;
export const clockFor = (country: CountryCode): Clock => SUPPORTED_COUNTRIES[country].clock;
export const weekStartsOnFor = (country: CountryCode): IsoWeekday => SUPPORTED_COUNTRIES[country].weekStartsOn;

export function countryOfCurrency(currencyCode: string): CountryCode {
  const country = countryTradingIn(currencyCode);
  if (!country) throw new RangeError(`No supported country trades in ${currencyCode}.`);
  return country;
}

const countryTradingIn = (currencyCode: string, countries: CountryTable = SUPPORTED_COUNTRIES) =>
  keysOf(countries).find((country) => countries[country].currencyCode === currencyCode);

// ── Time zones of the United States ──────────────────────────────────────────

/** The only zones that a brand or store there may set. */
export const US_PICKER_TIME_ZONES = [
  "America/New_York",
  "America/Chicago",
  "America/Denver",
  "America/Phoenix",
  "America/Los_Angeles",
  "America/Anchorage",
  "Pacific/Honolulu",
  "America/Puerto_Rico",
] as const;
export type UsTimeZone = (typeof US_PICKER_TIME_ZONES)[number];

export const MAX_TIME_ZONE_LENGTH = Math.max(...US_PICKER_TIME_ZONES.map((zone) => zone.length));

// ── Cash rounding ────────────────────────────────────────────────────────────

/** A cash payment may settle what is owed rounded down to a multiple of this many minor units. */
export const CASH_ROUNDING_INCREMENT_BY_MODE = { down_to_5: 5, down_to_25: 25 } as const;
/** A cash rounding mode that actually rounds. */
type RoundingMode = keyof typeof CASH_ROUNDING_INCREMENT_BY_MODE;
export type CashRoundingMode = "off" | RoundingMode;

export const CASH_ROUNDING_MODES: readonly CashRoundingMode[] = ["off", ...keysOf(CASH_ROUNDING_INCREMENT_BY_MODE)];

/** The smallest rounding that one payment can record, in any mode. */
export const MIN_CASH_ROUNDING_MINOR = 1;
export const MAX_CASH_ROUNDING_MINOR = Math.max(...Object.values(CASH_ROUNDING_INCREMENT_BY_MODE)) - 1;

export const cashRoundingIncrementOf = (mode: CashRoundingMode): number | undefined =>
  mode === "off" ? undefined : CASH_ROUNDING_INCREMENT_BY_MODE[mode];

export const maxCashRoundingMinorOf = (mode: RoundingMode): number => CASH_ROUNDING_INCREMENT_BY_MODE[mode] - 1;

/** The step of a currency in which no cash is rounded. */
const DEFAULT_ROUNDING_INCREMENT = 5;

export function cashRoundingIncrementForCurrency(currencyCode: string): number {
  const country = countryTradingIn(currencyCode);
  const mode = country && COUNTRY_FEATURES[country].cashRoundingModes[0];
  return mode ? CASH_ROUNDING_INCREMENT_BY_MODE[mode] : DEFAULT_ROUNDING_INCREMENT;
}

// ── What a country's brands may use ──────────────────────────────────────────

export interface CountryFeatures {
  /** Sales tax is added to prices, on the lines that the brand lists and at the store's rate. */
  readonly salesTaxOnTop: boolean;
  /** The tax wording of printed paper; `by_rate` breaks the tax down by rate. */
  readonly taxPaper: "fbr" | "by_rate" | "vat";
  readonly taxRegime: "none" | "fbr" | "vat";
  readonly cashRounding: boolean;
  /** The first one's increment is the rounding step of the country's currency. */
  readonly cashRoundingModes: readonly RoundingMode[];
  /**
   * The lines `alterations` and `cleaning`. `device_gated`: head office offers them to a brand once all of its terminals
   * know them; a terminal treats them as offered.
   */
  readonly newLines: "refused" | "device_gated" | "offered";
  /** A customer may have an e-mail address, and is written to by e-mail. */
  readonly customerEmail: boolean;
  /** The zones that a brand or store may set; null where the country's fixed offset holds. */
  readonly timeZones: readonly UsTimeZone[] | null;
  readonly letterPaper: boolean;
  /** The tiers of registration with Pakistan's Federal Board of Revenue apply. */
  readonly fbr: boolean;
  readonly whatsapp: boolean;
  readonly shopify: boolean;
}

/** The one country whose tax regime is the FBR's. */
export const FBR_COUNTRY = "PK" satisfies CountryCode;

export const COUNTRY_FEATURES: Readonly<Record<CountryCode, CountryFeatures>> = {
  IR: {
    salesTaxOnTop: false,
    taxPaper: "fbr",
    taxRegime: "none",
    cashRounding: false,
    cashRoundingModes: [],
    newLines: "refused",
    customerEmail: false,
    timeZones: null,
    letterPaper: false,
    fbr: false,
    whatsapp: false,
    shopify: false,
  },
  PK: {
    salesTaxOnTop: false,
    taxPaper: "fbr",
    taxRegime: "fbr",
    cashRounding: false,
    cashRoundingModes: [],
    newLines: "device_gated",
    customerEmail: false,
    timeZones: null,
    letterPaper: false,
    fbr: true,
    whatsapp: true,
    shopify: true,
  },
  US: {
    salesTaxOnTop: true,
    taxPaper: "by_rate",
    taxRegime: "none",
    cashRounding: true,
    cashRoundingModes: ["down_to_5"],
    newLines: "offered",
    customerEmail: true,
    timeZones: US_PICKER_TIME_ZONES,
    letterPaper: true,
    fbr: false,
    whatsapp: false,
    shopify: false,
  },
  AE: {
    salesTaxOnTop: false,
    taxPaper: "vat",
    taxRegime: "vat",
    cashRounding: true,
    cashRoundingModes: ["down_to_25"],
    newLines: "offered",
    customerEmail: true,
    timeZones: null,
    letterPaper: false,
    fbr: false,
    whatsapp: false,
    shopify: false,
  },
};

/** The features that are simple booleans. */
export type CountrySwitch = {
  [F in keyof CountryFeatures]: CountryFeatures[F] extends boolean ? F : never;
}[keyof CountryFeatures];

export const countryOffers = (country: CountryCode | undefined, feature: CountrySwitch): boolean =>
  country !== undefined && COUNTRY_FEATURES[country][feature];

// ── Whether these tables agree with each other ───────────────────────────────

type CountryTable = Readonly<Record<CountryCode, CountryDefinition>>;

/** Throws at the first disagreement. Runs when the program loads, so that a wrong table never reaches a counter. */
export function checkCountries(
  countries: CountryTable = SUPPORTED_COUNTRIES,
  featuresOf: Readonly<Record<CountryCode, CountryFeatures>> = COUNTRY_FEATURES,
  providers: Readonly<Record<string, SmsProviderDefinition>> = SMS_PROVIDERS,
): void {
  for (const code of keysOf(featuresOf)) {
    const features = featuresOf[code];
    const channels = Object.values(providers)
      .filter((provider) => provider.countryCodes.includes(code))
      .map((provider) => provider.channel);
    const row = `COUNTRY_FEATURES.${code}`;

    agree(
      features.whatsapp === channels.includes("whatsapp"),
      `${row}.whatsapp disagrees with SMS_PROVIDERS (a WhatsApp gateway for ${code}).`,
    );
    agree(
      features.customerEmail === channels.includes("email"),
      `${row}.customerEmail disagrees with SMS_PROVIDERS (an email gateway for ${code}).`,
    );
    agree(features.fbr === (features.taxRegime === "fbr"), `${row}.fbr disagrees with its taxRegime.`);
    agree(
      features.cashRounding === features.cashRoundingModes.length > 0,
      `${row}.cashRounding disagrees with cashRoundingModes.`,
    );
    agree(features.fbr === (code === FBR_COUNTRY), `${row}.fbr disagrees with FBR_COUNTRY.`);
    agree(
      (features.timeZones === null) === (countries[code].utcOffsetMinutes !== undefined),
      `${row}.timeZones must be null exactly when SUPPORTED_COUNTRIES.${code} has a fixed utcOffsetMinutes.`,
    );
  }

  for (const code of keysOf(countries)) {
    const currency = countries[code].currencyCode;
    agree(
      countryTradingIn(currency, countries) === code,
      `${currency} is the own currency of two supported countries; countryOfCurrency() cannot choose.`,
    );
  }
}

function agree(condition: boolean, message: string): void {
  if (!condition) throw new Error(message);
}

checkCountries();
