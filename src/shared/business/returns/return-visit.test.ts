import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import { type ExchangeLine, previewReturnVisit } from "#shared/business/returns/return-visit.ts";
import { returnWindowFor } from "#shared/business/returns/return-window.ts";
import { anyAmount, anyOrderDiscount, anyRate } from "#shared/business/testing/any-order.ts";
import {
  garment,
  goodsLine,
  goodsRow,
  minute,
  onTop,
  receipt,
  returnEntry,
  rupees,
} from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";

const piece = (detailNumber: number, price: number, fields: Partial<OrderDetail> = {}) =>
  goodsRow(detailNumber, goodsLine(price, 1, { unit: "pcs" }), fields);

const swapFor = (price: number): ExchangeLine[] => [{ goodsLine: goodsLine(price, 1), returnEntryIds: ["e0"] }];

function visitOf(
  rows: OrderDetail[],
  { discount = 0, paid = 0 },
  back: readonly (readonly [string, number])[],
  exchangeLines: ExchangeLine[] = [],
) {
  const lines = back.map(([orderDetailId, quantity], index) => ({ orderDetailId, quantity, entryId: `e${index}` }));
  const order = { businessLine: "retail", discount: rupees(discount) } as const;
  return previewReturnVisit(order, rows, [receipt("paid", paid)], { currencyCode: "PKR", lines, exchangeLines });
}

describe("a sale of two pieces at 1000 with a discount of 500", () => {
  const rows = [piece(1, 1000), piece(2, 1000)];

  test("one piece is returned with its share of the discount", () => {
    expect(visitOf(rows, { discount: 500, paid: 1500 }, [["g1", 1]])).toEqual({
      paid: 1500,
      orderDiscountBefore: 500,
      orderDiscountShare: 250,
      returnedValue: 1000,
      exchangeValue: 0,
      taxChange: 0,
      oldTotal: 1500,
      newTotal: 750,
      lineValues: [{ orderDetailId: "g1", valueBefore: 1000, valueAfter: 0 }],
      problems: [],
      settlement: { kind: "refund", amount: 750 },
    });
  });

  test.each([
    ["swapped at the same price", 1500, swapFor(1000), { kind: "even" }],
    ["swapped for a cheaper one", 1500, swapFor(900), { kind: "refund", amount: 75 }],
    ["swapped for a dearer one", 1500, swapFor(1200), { kind: "collect", minimum: 200, maximum: 200 }],
    ["the same, beside an older debt", 1000, swapFor(1200), { kind: "collect", minimum: 200, maximum: 700 }],
    ["returned against a debt", 500, [], { kind: "collect", minimum: 0, maximum: 250 }],
  ])("the settlement is right when one piece is %s", (_, paid, exchange, settlement) => {
    expect(visitOf(rows, { discount: 500, paid }, [["g1", 1]], exchange).settlement).toEqual(settlement);
  });
});

test("an exchange keeps the order discount only for the value that it replaces", () => {
  const half = { discount: 5000, paid: 5000 };
  expect(visitOf([piece(1, 10_000)], half, [["g1", 1]], swapFor(5000))).toMatchObject({
    orderDiscountShare: 2500,
    settlement: { kind: "refund", amount: 2500 },
  });
  // Two cheap pieces together replace a dear one, and one piece replaces two.
  const two = [...swapFor(6000), ...swapFor(4000)];
  expect(visitOf([piece(1, 10_000)], half, [["g1", 1]], two).settlement).toEqual({ kind: "even" });
  const one = [{ goodsLine: goodsLine(10_000, 1), returnEntryIds: ["e0", "e1"] }];
  const both = [piece(1, 6000), piece(2, 4000)];
  expect(
    visitOf(
      both,
      half,
      [
        ["g1", 1],
        ["g2", 1],
      ],
      one,
    ).settlement,
  ).toEqual({ kind: "even" });
});

test("tax on top is refunded for returned goods, stays on those kept and is charged on the exchange", () => {
  const rows = [piece(1, 1000, onTop(10)), piece(2, 2000, onTop(10))];
  expect(visitOf(rows, { paid: 3300 }, [["g1", 1]]).settlement).toEqual({ kind: "refund", amount: 1100 });
  expect(visitOf(rows, { paid: 3300 }, [["g1", 1]], swapFor(1500))).toMatchObject({
    taxChange: 50,
    settlement: { minimum: 550 },
  });
});

test("a line that cannot be returned is reported and left out of every figure", () => {
  const rows = [
    goodsRow(1, goodsLine(1000, 0.8), { returns: [returnEntry(0.1)] }),
    piece(2, 100, { status: "cancelled" }),
    garment(3, 100),
    goodsRow(4, goodsLine(100, 5), { returns: Array.from({ length: 20 }, () => returnEntry(0.1)) }),
  ];
  const back = [
    ["g1", 0.005],
    ["g1", 0.7],
    ["g1", 0.01],
    ["g2", 1],
    ["g3", 1],
    ["gone", 1],
    ["g4", 1],
  ] as const;
  const { problems, returnedValue } = visitOf(rows, {}, back);
  expect(problems.map(({ code }) => code)).toEqual([
    "quantity_shape",
    "over_returned",
    "not_returnable",
    "not_returnable",
    "not_returnable",
    "too_many_returns",
  ]);
  expect(returnedValue).toBe(700);
});

test("nothing can be returned from a cancelled sale", () => {
  const order = { businessLine: "retail", cancelledAt: minute(0) } as const;
  const lines = [{ orderDetailId: "g1", entryId: "e", quantity: 1 }];
  const visit = previewReturnVisit(order, [piece(1, 1000)], [], { currencyCode: "PKR", lines, exchangeLines: [] });
  expect(visit.problems).toEqual([{ code: "not_returnable", orderDetailId: "g1" }]);
});

test("goods brought back one visit after another refund exactly what was paid", () => {
  fc.assert(
    fc.property(
      fc.array(anyAmount, { minLength: 1, maxLength: 5 }),
      anyOrderDiscount,
      anyRate,
      (prices, orderDiscount, rate) => {
        const rows = prices.map((price, index) => piece(index + 1, price, onTop(rate)));
        let discount = orderDiscount;
        let paid = visitOf(rows, { discount }, []).oldTotal;
        for (const [index, row] of rows.entries()) {
          const { settlement, orderDiscountBefore, orderDiscountShare } = visitOf(rows, { discount, paid }, [
            [row.id, 1],
          ]);
          paid -= settlement.kind === "refund" ? settlement.amount : 0;
          discount = orderDiscountBefore - orderDiscountShare;
          rows[index] = { ...row, returns: [returnEntry(1)] };
          expect(Number.isSafeInteger(paid) && paid >= 0 && discount >= 0).toBe(true);
        }
        expect([paid, discount]).toEqual([0, 0]);
      },
    ),
    { numRuns: 1000 },
  );
}, 60_000);

test.each([
  // Sold at 23:30 on 4 May in Lahore, where days end at 19:00 UTC.
  ["return", "2026-05-11T18:59:00Z", { daysSince: 7, windowDays: 7, within: true }],
  ["return", "2026-05-11T19:00:00Z", { daysSince: 8, windowDays: 7, within: false }],
  ["exchange", "2026-05-11T19:00:00Z", { daysSince: 8, within: true }],
] as const)("the time limit for a %s is checked at %s", (kind, now, verdict) => {
  const line = { createdAt: "2026-05-04T18:30:00Z" };
  expect(returnWindowFor({ settings: { returnWindowDays: 7 }, kind, line, now, zone: tradingZoneFor("PK") })).toEqual(
    verdict,
  );
});
