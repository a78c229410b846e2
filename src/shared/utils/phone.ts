import { type CountryCode, type PhonePlan, SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/**
 * The country codes that are stripped from a number in a trunk-0 country, in the order tried. A bare 971 is not listed:
 * an Emirati number is recognised only with its plus or its zeros.
 */
export const PHONE_COUNTRY_PREFIXES = ["00971", "0098", "0092", "+971", "+98", "+92", "98", "92"] as const;

/** A mobile number as it is dialled within the country. */
export const TRUNK0_MOBILE_PATTERN: Readonly<Partial<Record<CountryCode, RegExp>>> = {
  IR: /^09\d{9}$/,
  PK: /^03\d{9}$/,
  AE: /^05\d{8}$/,
};

/** A North American number: neither the area code nor the exchange code begins with 0 or 1. */
export const NANP_NATIONAL = /^[2-9]\d{2}[2-9]\d{6}$/;

export const phonePlanFor = (country: CountryCode): PhonePlan => SUPPORTED_COUNTRIES[country].phonePlan;

/** Returns a key that is the same however the number was written. */
export const phoneMatchingKey = (value: string, country: CountryCode): string =>
  phoneMatchingKeyForPlan(value, phonePlanFor(country));

export const phoneMatchingKeyForPlan = (value: string, plan: PhonePlan): string =>
  plan === "nanp" ? nanpMatchingKey(value) : normalizePhoneForMatching(value);

/** Returns the key of a trunk-0 number: one 0 followed by the national digits. Empty when the text has no digit. */
export function normalizePhoneForMatching(value: string): string {
  // A number copied from a message often starts with an invisible direction mark, which would hide its prefix.
  const text = foldDigitsToAscii(value)
    .replace(/\p{Cf}/gu, "")
    .trim();
  const digits = digitsOf(text);
  const prefix = PHONE_COUNTRY_PREFIXES.find((candidate) => text.startsWith(candidate));
  if (prefix === undefined) return digits;
  const national = digits.slice(digitsOf(prefix).length);
  return national.startsWith("0") ? national : `0${national}`;
}

function nanpMatchingKey(value: string): string {
  const digits = digitsOf(value);
  if (digits.length === 11 && digits.startsWith("1")) return digits.slice(1);
  if (digits.length === 13 && digits.startsWith("001")) return digits.slice(3);
  return digits;
}

export function nanpInternationalPhone(value: string): string | undefined {
  const national = nanpMatchingKey(value);
  return NANP_NATIONAL.test(national) ? `+1${national}` : undefined;
}

/** Returns the international form, or `undefined` when the text is not a mobile number of the country. */
export function toInternationalPhone(value: string, country: CountryCode): string | undefined {
  if (phonePlanFor(country) === "nanp") return nanpInternationalPhone(value);
  const national = normalizePhoneForMatching(value);
  if (!TRUNK0_MOBILE_PATTERN[country]?.test(national)) return undefined;
  return `+${SUPPORTED_COUNTRIES[country].dialingCode}${national.slice(1)}`;
}

/** A North American number as people write it there; every other number as it is stored. */
export function formatPhoneForDisplay(value: string, country: CountryCode): string {
  const national = nanpMatchingKey(value);
  if (phonePlanFor(country) !== "nanp" || !NANP_NATIONAL.test(national)) return value;
  return `(${national.slice(0, 3)}) ${national.slice(3, 6)}-${national.slice(6)}`;
}

export const digitsOf = (text: string): string => foldDigitsToAscii(text).replace(/\D/g, "");
