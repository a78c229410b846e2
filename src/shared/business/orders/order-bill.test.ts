/*
 * Checks that the list prices beside an order's garments and the four amounts under them agree. A
 * helper computes the totals, builds the bill from them and reduces both to plain numbers. Fixed
 * cases pin down each kind of discount, tax, return and cancellation, first alone and then
 * combined, and a property test repeats the sums over generated garments and discounts.
 */
import * as fc from "fast-check";
import { expect, test } from "vitest";
import { listPricesOf, orderBill } from "#shared/business/orders/order-bill.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { anyGarments, anyOrderDiscount } from "#shared/business/testing/any-order.ts";
import {
  garment,
  goodsLine,
  goodsRow,
  onTop,
  returnEntry,
  rupees,
  stockCloth,
} from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** What stands beside the garments, and the rows under them. */
function shown(garments: readonly OrderDetail[], discount = 0, order: Partial<Order> = {}) {
  // The overrides come last, so a case can replace the business line. The totals and the bill must
  // both be given this same order.
  const sold = { businessLine: "mens", discount: rupees(discount), ...order } as const;
  const bill = orderBill({ order: sold, garments, totals: orderTotals(sold, garments, [], "PKR") });
  return {
    beside: garments.flatMap((one) => {
      const { own, cloth } = listPricesOf(one);
      // Cloth without a price adds no entry, so the list can be longer than the garments but holds
      // no zeros for cloth.
      return cloth.amount > 0 ? [own.amount, cloth.amount] : [own.amount];
    }),
    under: [bill.subtotal, bill.discount, bill.taxOnTop?.tax ?? rupees(0), bill.total].map(({ amount }) => amount),
  };
}

const cancelled = { status: "cancelled" } as const;
const included = { taxRatePercent: 25, taxPricing: "included" } as const;

// Under the garments: their sum, the discount, the tax on top and the total.
test.each([
  ["two pieces", [garment(1, 500, { quantity: 2 })], 0, [1000], [1000, 0, 0, 1000]],
  ["a garment's discount", [garment(1, 1000, { discount: rupees(100) })], 0, [1000], [1000, 100, 0, 900]],
  ["a cloth's discount", [garment(1, 1000, { cloth: stockCloth(150, 2, 50) })], 0, [1000, 300], [1300, 50, 0, 1250]],
  ["an order's discount", [garment(1, 1000), garment(2, 500)], 300, [1000, 500], [1500, 300, 0, 1200]],
  ["tax on top", [garment(1, 1000, onTop(10))], 0, [1000], [1000, 0, 100, 1100]],
  ["tax in the price", [garment(1, 1000, included)], 0, [1000], [1000, 0, 0, 1000]],
  ["a cancelled garment", [garment(1, 1000), garment(2, 700, cancelled)], 0, [1000, 700], [1000, 0, 0, 1000]],
  [
    "goods of which a third came back",
    [goodsRow(1, goodsLine(100, 3), { discount: rupees(30), returns: [returnEntry(1)] })],
    0,
    [200],
    [200, 20, 0, 180],
  ],
  [
    "all of these",
    [
      garment(1, 500, { quantity: 2, discount: rupees(100), cloth: stockCloth(150, 2, 50), ...onTop(10) }),
      garment(2, 700, cancelled),
      garment(3, 900, onTop(10)),
    ],
    50,
    [1000, 300, 700, 900],
    [2200, 200, 200, 2200],
  ],
])("%s", (_case, garments, discount, beside, under) => {
  // In the combined case, the cancelled 700 stands beside but is not counted: 1000 + 300 + 900 =
  // 2200. The discounts are 100 + 50 + 50 = 200, and 10% of the remaining 2000 is 200, which
  // brings the total back to 2200.
  expect(shown(garments, discount)).toEqual({ beside, under });
});

test("a cancelled sale of goods costs nothing, though its lines stay delivered", () => {
  const sale = { businessLine: "retail", cancelledAt: "2026-05-04T08:00:00.000Z" } as const;
  // Only the amounts under the garments are compared. The list price is read from the garment
  // alone and would still be 300.
  expect(shown([goodsRow(1, goodsLine(100, 3), onTop(10))], 0, sale).under).toEqual([0, 0, 0, 0]);
});

test("whatever was sold, the amounts add up", () => {
  fc.assert(
    fc.property(anyGarments, anyOrderDiscount, (garments, orderDiscount) => {
      // Cancelled garments keep their list price beside them, so they must go before the prices
      // can add up to the subtotal.
      const live = garments.filter(({ status }) => status !== "cancelled");
      const [subtotal = 0, discount = 0, tax = 0, total] = shown(garments, orderDiscount).under;
      expect([sumOf(shown(live).beside), subtotal - discount + tax]).toEqual([subtotal, total]);
    }),
  );
});
