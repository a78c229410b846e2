/*
 * Pins the texts of quantities, file sizes and money at the points where their form changes, such
 * as a new unit, a negative sign or a currency without decimals.
 */
import { expect, it } from "vitest";
import { formatByteSize, formatMoney, formatQuantity, minorUnitsAsDecimalText } from "#ui/utils/amounts.ts";

it("writes a quantity with the decimals it has, at most three", () => {
  expect([2, 1.25, 0.33333, 1234.5].map(formatQuantity)).toEqual(["2", "1.25", "0.333", "1,234.5"]);
  expect(() => formatQuantity(Number.NaN)).toThrow("a quantity");
});

it("writes file sizes in the unit that suits them", () => {
  // 1024 ** 2 bytes are exactly 1024 KB, which is no longer below the limit and so becomes 1.0 MB.
  // GB is the last unit, so 5000 of them stay GB.
  expect([1023, 1024, 1024 ** 2, 2.5 * 1024 ** 3, 5000 * 1024 ** 3].map(formatByteSize)).toEqual([
    "1,023 B",
    "1 KB",
    "1.0 MB",
    "2.5 GB",
    "5,000.0 GB",
  ]);
  expect(() => formatByteSize(-1)).toThrow("negative file size -1");
});

it("keeps the digits of an amount together and the currency outside", () => {
  // The toman sign follows the number, so the digits and their minus are wrapped in isolating
  // characters. AED leads and gets none.
  expect(formatMoney({ amount: -10_800_000, currencyCode: "IRT" })).toBe("\u2068-10,800,000\u2069 تومان");
  expect(formatMoney({ amount: -1250, currencyCode: "AED" })).toBe("-AED 12.50");
  expect(formatMoney({ amount: 500, currencyCode: "IRT" }, { symbol: false })).toBe("500");
});

it("writes an amount as a person types it", () => {
  // With two places, 5 is padded to "005" and split into "0" and "05"; the sign is added
  // afterwards.
  expect([1234, 5, 0, -5].map((amount) => minorUnitsAsDecimalText(amount, 2))).toEqual([
    "12.34",
    "0.05",
    "0.00",
    "-0.05",
  ]);
  expect([-0, 1234].map((amount) => minorUnitsAsDecimalText(amount, 0))).toEqual(["0", "1234"]);
});
