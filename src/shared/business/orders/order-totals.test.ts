/*
 * Checks the money figures of an order in three ways: sums worked out by hand, payments with
 * refunds and cash rounding, and rules that must hold for generated orders. `figuresOf` runs
 * `orderTotals` and flattens the result to plain numbers, so that a case names only the figures it
 * is about. The generated orders also go through the receipt's tax figures and the fiscal lines,
 * and all of them must agree exactly, without a tolerance for rounding.
 */
import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import { orderFiscalLines } from "#shared/business/fiscal/order-lines.ts";
import { garmentContributionOf, orderLinesOf } from "#shared/business/orders/order-figures.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { cashRoundingFor } from "#shared/business/payments/cash-rounding.ts";
import { receiptTaxFigures } from "#shared/business/tax/receipt-tax.ts";
import { anyAmount, anyGarments, anyOrderDiscount } from "#shared/business/testing/any-order.ts";
import {
  garment,
  goodsLine,
  goodsRow,
  minute,
  onTop,
  receipt,
  refund,
  returnEntry,
  rupees,
  stockCloth,
} from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { TaxPricing } from "#shared/constants/tax.ts";
import { DEFAULT_TAX_SETTINGS } from "#shared/schema/tax-blocks.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

function figuresOf(
  garments: readonly OrderDetail[],
  discount = 0,
  payments: readonly Payment[] = [],
  order: Partial<Order> = {},
) {
  // `order` is spread last, so a case can replace the business line or the discount. The currency
  // stays the same whatever country a test names, as only the amounts are compared.
  const totals = orderTotals({ businessLine: "mens", discount: rupees(discount), ...order }, garments, payments, "PKR");
  return {
    gross: totals.computedGrossTotal.amount,
    subtotal: totals.computedSubtotal.amount,
    discount: totals.computedDiscountTotal.amount,
    tax: totals.computedTaxOnTop.amount,
    total: totals.computedTotal.amount,
    received: totals.computedMoneyReceived.amount,
    paid: totals.computedAmountPaid.amount,
    due: totals.computedBalanceDue.amount,
    overpaid: totals.computedOverpaidAmount.amount,
    status: totals.computedPaymentStatus,
    live: totals.computedDetailCount,
    cancelled: totals.computedCancelledDetailCount,
  };
}

const cancelled = { status: "cancelled" } as const;

describe("worked out by hand", () => {
  test("Iran: two pieces with a discount, 2.35 m of cloth with its own, and an order discount", () => {
    // Cloth: 2.35 × 185,001 = 434,752.35, rounded to 434,752.
    const garments = [
      garment(1, 450_000, { quantity: 2, discount: rupees(50_000), cloth: stockCloth(185_001, 2.35, 4752) }),
    ];
    // Gross is 900,000 for the two pieces and 434,752 for the cloth. The line's 50,000 and the
    // cloth's 4752 leave 1,280,000, and the order's 80,000 leaves 1,200,000. The discount figure
    // is the sum of all three.
    expect(figuresOf(garments, 80_000)).toMatchObject({
      gross: 1_334_752,
      subtotal: 1_280_000,
      discount: 134_752,
      total: 1_200_000,
    });
  });

  test("Pakistan: included tax adds nothing", () => {
    const included = { taxRatePercent: 18, taxPricing: "included" } as const;
    // The cancelled 900 appears in no amount, only in the count. The tax is already inside the
    // 5900, so the total is simply 5900 less 590.
    expect(figuresOf([garment(1, 5900, included), garment(2, 900, cancelled)], 590)).toMatchObject({
      gross: 5900,
      tax: 0,
      total: 5310,
      live: 1,
      cancelled: 1,
    });
  });

  test("United States: mixed rates on top, after the order discount is spread", () => {
    // 1000 off 4500, 2500 and 1999 is 500, 278 and 222. 10.25 % of 4000 is 410; 8.875 % of 2222 is 197.2.
    const garments = [garment(3, 1999), garment(1, 4500, onTop(10.25)), garment(2, 2500, onTop(8.875))];
    // Gross contains the tax on top: 8999 and 607 (410 and 197) make 9606. The garment of 1999 has
    // no rate and adds no tax, but still takes its share of the discount.
    expect(figuresOf(garments, 1000)).toMatchObject({
      gross: 9606,
      subtotal: 8999,
      discount: 1000,
      tax: 607,
      total: 8606,
    });
  });

  test("Emirates: 5 % on top of a garment and its cloth, each rounded, and cash rounded to 25 fils", () => {
    // 1.5 × 3333 = 4999.5, rounded to 5000. The taxes are 1250.5 and 250.
    const garments = [garment(1, 25_010, { ...onTop(5), cloth: stockCloth(3333, 1.5) })];
    // The nearest multiple of 25 at or below 31,511 is 31,500.
    expect(cashRoundingFor(31_511, { cashRounding: "down_to_25" })).toBe(11);
    const cash = receipt("cash", 31_500, { cashRounding: rupees(11) });
    // 1250.5 is rounded up to 1251, which makes 1501 with the 250 of the cloth; on top of 30,010
    // that is 31,511. The 31,500 in cash and its rounding of 11 cover this, so nothing is due
    // although less was received.
    expect(figuresOf(garments, 0, [cash])).toMatchObject({
      tax: 1501,
      total: 31_511,
      received: 31_500,
      due: 0,
      status: "paid",
    });
  });

  test("returned goods reduce the line's discount by their share", () => {
    const row = goodsRow(1, goodsLine(1000, 4), { discount: rupees(400), returns: [returnEntry(1)] });
    // Three of four pieces are kept, so 300 of the 400 discount remains and 2700 is owed for goods
    // of 3000.
    expect(figuresOf([row])).toMatchObject({ gross: 3000, discount: 300, total: 2700 });
  });
});

describe("payments", () => {
  const both = [garment(1, 2000), garment(2, 722)];
  const one = [garment(1, 2000), garment(2, 722, cancelled)];
  // Together these settle the 2722 of `both`: 2000 by card, 720 in cash and 2 as rounding.
  const tenders = [receipt("card", 2000), receipt("cash", 720, { cashRounding: rupees(2) })];

  // Refunding 722 to the card leaves 1998 received, and the cash receipt's rounding of 2 still
  // counts, so 2000 is paid. Refunding the whole 720 in cash takes the rounding with it, so
  // received and paid are both 2000. With nothing left to pay for, 2720 is owed back and not 2722,
  // because the 2 never came in.
  test.each([
    ["a rounding counts as paid", both, tenders, { received: 2720, paid: 2722, due: 0, overpaid: 0, status: "paid" }],
    ["a cancellation leaves money to give back", one, tenders, { overpaid: 722 }],
    [
      "refunding the card keeps the rounding",
      one,
      [...tenders, refund("r", 722, "card")],
      { received: 1998, paid: 2000, due: 0 },
    ],
    ["refunding the cash whole ends it", one, [...tenders, refund("r", 720, "cash")], { received: 2000, paid: 2000 }],
    ["a rounding is never paid out", [], tenders, { total: 0, overpaid: 2720 }],
    [
      "a voided refund counts for nothing",
      both,
      [receipt("a", 700), refund("r", 700, "a", { cancelledAt: minute(0) })],
      { due: 2022, status: "partially_paid" },
    ],
    [
      "a voided receipt neither",
      both,
      [receipt("a", 2722, { cancelledAt: minute(0) })],
      { due: 2722, status: "unpaid" },
    ],
    ["nothing is owed of nothing", [], [], { total: 0, status: "paid" }],
  ])("%s", (_, garments, payments, expected) => {
    expect(figuresOf(garments, 0, payments)).toMatchObject(expected);
  });

  // 1998 goes down to 1995, hence 3. An amount smaller than the step is left alone: 24 rounded
  // down to a multiple of 25 would be nothing.
  test.each([
    [1998, "down_to_5", 3],
    [2000, "down_to_5", 0],
    [24, "down_to_25", 0],
    [1998, "off", 0],
    [1998, undefined, 0],
  ] as const)("%i owed, with cash rounding %s, is rounded by %i", (owed, cashRounding, rounding) => {
    expect(cashRoundingFor(owed, { cashRounding })).toBe(rounding);
  });
});

test("a cancelled sale of goods is owed back, although its lines stay delivered", () => {
  const rows = [goodsRow(1, goodsLine(5000, 1))];
  const order = { businessLine: "retail", cancelledAt: minute(0) } as const;
  const paid = receipt("a", 5000);
  // The cancellation time on the order brings the total to 0 although the row itself is not
  // cancelled, so the whole 5000 is to be given back.
  expect(figuresOf(rows, 0, [paid], order)).toMatchObject({ total: 0, overpaid: 5000 });
  expect(figuresOf(rows, 0, [paid, refund("r", 5000, "a")], order)).toMatchObject({ due: 0, status: "paid" });
  // What was handed over of a tailoring order stays owed.
  expect(figuresOf(rows, 0, [], { ...order, businessLine: "mens" })).toMatchObject({ due: 5000 });
});

test("a discount is capped at what is left of the order", () => {
  const left = [garment(1, 1000), garment(2, 1000, cancelled)];
  // Only 1000 is left to discount, so 200 of the 1200 has no effect and the 800 already paid is
  // too much.
  expect(figuresOf(left, 1200, [receipt("a", 800)])).toMatchObject({ discount: 1000, total: 0, overpaid: 800 });
  expect(figuresOf([garment(1, 1000, cancelled)], 1200)).toMatchObject({ discount: 0, total: 0 });
  // A line's discount stops at the price of its own line: the excess of 2000 does not reach the
  // second garment's 500.
  expect(figuresOf([garment(1, 1000, { discount: rupees(3000) }), garment(2, 500)])).toMatchObject({
    discount: 1000,
    total: 500,
  });
});

describe("of any order", () => {
  test("every figure is whole and not negative, and the receipt and the declared lines agree with it", () => {
    // Ties three calculations to each other for random garments, discounts and payments: the
    // order's totals, the receipt's tax figures and the declared fiscal lines.
    fc.assert(
      fc.property(anyGarments, anyOrderDiscount, anyAmount, (garments, discount, paid) => {
        // The garments go in reversed here but in their own order below, so agreement also shows
        // that the figures do not depend on the sequence of garments. The status is taken out
        // because it is text.
        const { status: _status, ...figures } = figuresOf(garments.toReversed(), discount, [receipt("a", paid)]);
        expect(Object.values(figures).filter((figure) => !Number.isSafeInteger(figure) || figure < 0)).toEqual([]);
        expect(figures.gross - figures.discount).toBe(figures.total);

        // Puts the same lines under one tax pricing, so that they can be figured with tax on top
        // and again with tax included. A line without a rate is taxed at 0.
        const linesWith = (pricing: TaxPricing) =>
          orderLinesOf(garments.map(garmentContributionOf)).map((line) => ({
            ...line,
            pricing,
            ratePercent: line.ratePercent ?? 0,
          }));
        const rows = receiptTaxFigures(linesWith("on_top"), "USD", rupees(discount));
        // A receipt without a breakdown by rate must go with an order that has no tax on top.
        expect(sumOf(rows.byRate?.map(({ tax }) => tax.amount) ?? [])).toBe(figures.tax);
        expect(rows.discounted.total.amount).toBe(figures.total);
        const included = receiptTaxFigures(linesWith("included"), "PKR", rupees(discount)).discounted;
        // Included tax is part of the price, so net and tax together must give the order's total
        // without the tax on top.
        expect(included.excl.amount + included.tax.amount).toBe(figures.total - figures.tax);

        const order = {
          businessLine: "mens",
          tax: DEFAULT_TAX_SETTINGS,
          garments,
          orderDiscount: rupees(discount),
        } as const;
        const declared = orderFiscalLines({ ...order, currencyCode: "PKR" }).map(({ value }) => value.amount);
        // Compared line by line and in sequence, so a difference between two lines cannot cancel
        // out in the sum.
        expect(declared).toEqual(rows.discounted.lines.map(({ total }) => total.amount));
      }),
      { numRuns: 3000 },
    );
  }, 60_000);
});
