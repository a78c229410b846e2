import { expect, test } from "vitest";
import type { CountryCode } from "#shared/constants/countries.ts";
import { phoneMatchingKey, toInternationalPhone } from "#shared/utils/phone.ts";

const EVERY_SHAPE: [CountryCode, string, string, string[]][] = [
  [
    "IR",
    "09121234567",
    "+989121234567",
    ["0912 123 4567", "+98 (912) 123-4567", "+98 0912 123 4567", "00989121234567", "989121234567", "۰۹۱۲۱۲۳۴۵۶۷"],
  ],
  ["PK", "03001234567", "+923001234567", ["0300-1234567", "+92 300 1234567", "00923001234567", " ٠٣٠٠١٢٣٤٥٦٧"]],
  ["AE", "0501234567", "+971501234567", ["050 123 4567", "+971 50 123 4567", "00971501234567"]],
  ["US", "2125550123", "+12125550123", ["(212) 555-0123", "+1 212-555-0123", "12125550123", "001 212 555 0123"]],
];

test.each(EVERY_SHAPE)("every way of writing a number of %s gives one key", (country, key, international, shapes) => {
  const written = [key, international, ...shapes];
  const all = (value: string) => written.map(() => value);
  expect(written.map((shape) => phoneMatchingKey(shape, country))).toEqual(all(key));
  expect(written.map((shape) => toInternationalPhone(shape, country))).toEqual(all(international));
});

test.each<[string, CountryCode, string]>([
  ["971501234567", "AE", "971501234567"], // no bare 971
  ["\u200e+98 912 123 4567", "IR", "09121234567"], // pasted with a direction mark
  ["(+98) 9121234567", "IR", "989121234567"], // a country code counts only at the very start
  ["+1 212 555 0123", "IR", "12125550123"],
  ["+98", "IR", "0"],
  ["no digits", "IR", ""],
])("the phone %j in %s has the matching key %j", (typed, country, key) => {
  expect(phoneMatchingKey(typed, country)).toBe(key);
});

test.each<[string, CountryCode]>([
  ["03001234567", "IR"],
  ["02112345678", "IR"],
  ["050123456", "AE"],
  ["1125550123", "US"],
  ["2121550123", "US"],
  ["", "US"],
])("%j is no mobile number of %s", (typed, country) => {
  expect(toInternationalPhone(typed, country)).toBeUndefined();
});
