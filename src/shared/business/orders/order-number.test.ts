/*
 * Pins the printed form of order numbers and the way back: what is printed must be read as the
 * same parts, loose typing is forgiven, text of another shape gives nothing, and a blank device
 * code throws.
 */
import { expect, test } from "vitest";
import { formatOrderNumber, formatReceiptNumber, parseOrderNumber } from "#shared/business/orders/order-number.ts";

test.each([
  [{ deviceCode: "T3", orderNumber: 46 }, "T3-0046"],
  [{ deviceCode: "001", orderNumber: 12_345, detailNumber: 12 }, "001-12345-12"],
])("%j is printed as %s and read back", (parts, text) => {
  expect(formatOrderNumber(parts)).toBe(text);
  expect(parseOrderNumber(text)).toEqual(parts);
});

test("reads what people type", () => {
  expect(parseOrderNumber(" t3-۴۶-2 ")).toEqual({ deviceCode: "T3", orderNumber: 46, detailNumber: 2 });
  // `filter` keeps truthy results, so an empty list means that each of these terms gave
  // `undefined`.
  expect(["46", "T3-", "-46", "T3-46-", "Ali Reza", "T3 46", ""].filter(parseOrderNumber)).toEqual([]);
});

test("a phone typed with hyphens is not an order number", () => {
  // The last one has the shape of a garment number; only the four digits of its last group give it
  // away.
  expect(["0300-1234567", "۰۹۱۲-۱۲۳-۴۵۶۷", "555-123-4567"].filter(parseOrderNumber)).toEqual([]);
});

test("never prints a number that any terminal could have issued", () => {
  const refusal = expect.objectContaining({ code: "INVALID_DEVICE_CODE" });
  expect(() => formatOrderNumber({ deviceCode: "", orderNumber: 1 })).toThrow(refusal);
  expect(() => formatReceiptNumber({ deviceCode: " ", paymentNumber: 1 })).toThrow(refusal);
});
