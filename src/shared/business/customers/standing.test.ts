import { expect, test } from "vitest";
import { deriveCustomerTier, standingOf } from "#shared/business/customers/standing.ts";

test("the tier follows the number of orders, exactly at each boundary", () => {
  expect([0, 1, 5, 6, 20, 21, 400].map(deriveCustomerTier).join(" ")).toBe("new tier1 tier1 tier2 tier4 tier5 tier5");
});

test("cancelled orders do not count, and an overpaid order does not offset another", () => {
  const order = (orderNumber: number) => ({ id: `o${orderNumber}`, deviceCode: "T1", orderNumber });
  const orders = [
    { total: 1000, amountPaid: 400, overpaid: 0, createdAt: "2026-05-02T01:00:00+04:00", isCancelled: false },
    { total: 1000, amountPaid: 1500, overpaid: 500, createdAt: "2026-05-01T23:00:00.000Z", isCancelled: false },
    { total: 0, amountPaid: 300, overpaid: 300, createdAt: "2026-06-01T00:00:00.000Z", isCancelled: true },
  ].map((figures, at) => ({ ...figures, order: order(at) }));
  expect(standingOf(orders, "PKR")).toEqual({
    tier: "tier1",
    orderCount: 2,
    owes: true,
    balanceDue: { amount: 600, currencyCode: "PKR" },
    toRefund: [
      { order: order(1), amount: { amount: 500, currencyCode: "PKR" } },
      { order: order(2), amount: { amount: 300, currencyCode: "PKR" } },
    ],
    lastOrderDate: "2026-05-01T23:00:00.000Z",
  });
});
