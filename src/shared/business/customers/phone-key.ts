import type { CountryCode } from "#shared/constants/countries.ts";
import { normalizePhoneForMatching, phoneMatchingKey } from "#shared/utils/phone.ts";

/** The key that a customer's phone is matched by. `country` is `undefined` until the brand has reached this till. */
export const phoneKeyIn = (country: CountryCode | undefined, phone: string): string =>
  country ? phoneMatchingKey(phone, country) : normalizePhoneForMatching(phone);
