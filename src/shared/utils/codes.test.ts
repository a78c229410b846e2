/*
 * Checks how typed codes are normalised and which shapes are accepted, and the computing of EAN-13
 * check digits.
 */
import { expect, test } from "vitest";
import {
  DEVICE_CODE_PATTERN,
  ean13CheckDigit,
  isPairingCodeShape,
  isValidEan13,
  normalizeDeviceCode,
  normalizePairingCode,
} from "#shared/utils/codes.ts";

test.each(["R1ZX0-4K7MN", "r1zx04k7mn", " rlzxo 4k7mn ", "RIZX-O4K-7MN", "R۱ZX۰۴K۷MN"])(
  "%j reads as the issued pairing code",
  (typed) => {
    expect(normalizePairingCode(typed)).toBe("R1ZX04K7MN");
  },
);

test.each([
  ["R1ZX04K7MN", true],
  ["R1ZX04K7M", false],
  ["R1ZX04K7MN2", false],
  ["R1ZX04K7MU", false],
])("pairing code %s: %s", (code, valid) => {
  expect(isPairingCodeShape(code)).toBe(valid);
});

// Only outer spaces are dropped: the one inside `POS 1` makes it invalid.
test.each([
  [" pos1 ", true],
  ["۰۰۱", true],
  ["POS 1", false],
  ["TILL001", false],
  ["صندوق", false],
  ["", false],
])("device code %j: %s", (typed, valid) => {
  expect(new RegExp(DEVICE_CODE_PATTERN).test(normalizeDeviceCode(typed))).toBe(valid);
});

test("EAN-13 check digits are computed and verified", () => {
  expect(ean13CheckDigit("000000000000")).toBe(0);
  // For 400638133393 the weights 1 and 3 give 20 + 69 = 89, so the check digit 1 completes 90.
  expect(["4006381333931", "6260000000019"].map(isValidEan13)).toEqual([true, true]);
  expect(["4006381333932", "400638133393", "40063813339310", "۴۰۰۶۳۸۱۳۳۳۹۳۱", ""].filter(isValidEan13)).toEqual([]);
  expect(() => ean13CheckDigit("12345678901x")).toThrow(
    'An EAN-13 check digit needs exactly twelve digits; got "12345678901x".',
  );
});
