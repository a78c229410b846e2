/*
 * Pins down the rounding of fractional quantities, the line total after discounts and returns, and
 * which fields a contribution carries.
 */
import { expect, test } from "vitest";
import { calculateLineTotal, garmentContributionOf, goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { money } from "#shared/utils/money.ts";

const rupees = (amount: number) => money(amount, "PKR");

test.each([
  [1200, 2.5, 3000],
  [333, 0.5, 167],
  [1, 0.499, 0],
  [999_999_999_999, 1.005, 1_004_999_999_999],
])("%d × %d of cloth cost %d", (price, quantity, amount) => {
  expect(goodsLineAmount(rupees(price), quantity)).toEqual(rupees(amount));
});

const garment = { unitAmount: rupees(5000), quantity: 2, discount: rupees(500), status: "pending" };
const cloth = {
  unitAmount: rupees(3000),
  quantity: 1,
  discount: rupees(100),
  status: "delivered",
  goodsLine: { quantity: 3, unitPrice: rupees(1000) },
};

// With one of three returned, 2000 is kept with two thirds of the discount: 100 × 2 / 3 rounds to
// 67, which leaves 1933.
test.each([
  ["made to measure", garment, 9500],
  ["cancelled", { ...garment, status: "cancelled" }, 0],
  ["its own stock cloth counts apart", { ...garment, cloth: { kind: "stock" as const, unitPrice: rupees(9) } }, 9500],
  ["goods sold", cloth, 2900],
  ["goods of which a third came back", { ...cloth, returns: [{ quantity: 1 }] }, 1933],
  ["goods that all came back, in pieces", { ...cloth, returns: [{ quantity: 0.1 }, { quantity: 2.9 }] }, 0],
])("the line total is computed: %s", (_, document, total) => {
  expect(calculateLineTotal(garmentContributionOf(document))).toBe(total);
});

test("a garment's contribution omits the fields that the garment does not have", () => {
  const plain = { unitAmount: rupees(5000), quantity: 1, status: "cancelled", returns: [] };
  // The strict comparison also fails on a key that is present but undefined, so the empty returns
  // must be dropped entirely.
  expect(garmentContributionOf(plain)).toStrictEqual({ unitAmount: 5000, quantity: 1, isCancelled: true });
  // Zeros are real values here: a discount or a rate of 0 must survive the conversion.
  const taxed = { ...plain, discount: rupees(0), taxRatePercent: 0, taxPricing: "on_top" as const };
  expect(garmentContributionOf(taxed)).toMatchObject({ discount: 0, taxRatePercent: 0, taxPricing: "on_top" });
});
