/*
 * Plays orders through payments, refunds, voids, hand-overs and syncs, and checks what the fiscal
 * records declare in the end. `openOrder` keeps one order's payments, records, tax settings and
 * clock in a closure, and each act changes these before it calls a record builder. The garments
 * array belongs to the test and is read anew on each call, so a test changes the order by pushing
 * to it or replacing an entry. Fixed stories are compared with figures worked out by hand, random
 * ones with what the order's FBR lines are worth.
 */
import * as fc from "fast-check";
import { describe, expect, test } from "vitest";
import { reversedDoubles, settledExcess } from "#shared/business/fiscal/after-sync.ts";
import { paymentFiscalLines } from "#shared/business/fiscal/declared-lines.ts";
import {
  correctionFiscalRecords,
  finalFiscalRecord,
  paymentFiscalRecords,
} from "#shared/business/fiscal/fiscal-records.ts";
import { receiptFbrState } from "#shared/business/fiscal/fiscal-standing.ts";
import { orderFiscalLines } from "#shared/business/fiscal/order-lines.ts";
import { allocatePayments } from "#shared/business/fiscal/shares.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { paymentContributionOf, refundableReceipts } from "#shared/business/payments/payment-figures.ts";
import { anyAmount, anyCloth, anyOrderDiscount } from "#shared/business/testing/any-order.ts";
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
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { DEFAULT_TAX_SETTINGS, type TaxSettings } from "#shared/schema/tax-blocks.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

/** The work is owed to the province, the cloth to the FBR. */
const SPLIT: TaxSettings = {
  ...DEFAULT_TAX_SETTINGS,
  rateMode: "per_line",
  lineAuthorities: { mens: "pra" },
  shopCloth: "split",
};

/** Simulates one order at an integrated counter, calling the record builders as the real writers do. */
function openOrder(garments: OrderDetail[], firstTax = DEFAULT_TAX_SETTINGS, discount = 0) {
  // Read at each call, so a change of settings affects the records built afterwards and leaves the
  // stored ones as they are.
  let tax = firstTax;
  const order = {
    id: "order",
    brandId: "brand",
    deviceCode: "T1",
    orderNumber: 46,
    businessLine: "mens" as const,
    discount: rupees(discount),
  };
  // A function, not a value, because the tax settings and the discount are reassigned while the
  // order is played.
  const taxed = () => ({ businessLine: order.businessLine, tax, garments, orderDiscount: order.discount });
  const issuer = { posId: "123456", actor: { id: "asif", name: "Asif" }, storeId: "store", deviceId: "till" };
  const payments: Payment[] = [];
  const records: FiscalInvoice[] = [];
  // Minutes since the start. Payments and corrections each move it on, so their times follow the
  // order of the acts.
  let clock = 0;
  let issued = 0;
  const newId = () => `record${++issued}`;
  const totals = () => orderTotals(order, garments, payments, "PKR");
  const lines = () => orderFiscalLines({ ...taxed(), currencyCode: "PKR" });
  // Must be called before the payment is added to the list, since the number is the list's length
  // plus one.
  const stamp = () => ({ paymentNumber: payments.length + 1, paidAt: minute(++clock) });

  // A builder may find nothing to declare. Then nothing is stored, and the test gets the
  // `undefined` to check.
  function keep(record: FiscalInvoice | undefined) {
    if (record) records.push(record);
    return record;
  }

  /** The first payment is `p1`. The first tender of a visit is cash, and carries the fee. */
  const take = (amounts: readonly number[]) =>
    amounts.map((amount, index) => {
      // So a visit with one amount is paid in cash, and one with two amounts comes out as a mixed
      // payment.
      const own: Partial<Payment> = index === 0 ? { method: "cash", posFee: rupees(1) } : { method: "card" };
      const payment = receipt(`p${payments.length + 1}`, amount, { ...stamp(), ...own });
      payments.push(payment);
      return payment;
    });

  // `paidBefore` is what had been paid before this visit. The callers have to read it before
  // `take` adds the new payments.
  const declare = (visit: readonly Payment[], paidBefore: number) =>
    keep(
      paymentFiscalRecords({
        ...taxed(),
        ...issuer,
        newId,
        paidBefore: rupees(paidBefore),
        payments: visit,
        records,
      })[0],
    );

  /** Returns the first of the records. */
  function correct(paymentId: string) {
    // The builder gets the payment's id and the whole list, so a refund must be in the list, or a
    // void marked in it, before this is called.
    const issue = { ...issuer, newId, now: minute(++clock) };
    const corrections = correctionFiscalRecords({ ...issue, paymentId, order: taxed(), payments, records });
    records.push(...corrections);
    return corrections[0];
  }

  return {
    records,
    lines,
    // Computed from the payments as they stand, so a voided payment or a refund raises it again.
    due: () => totals().computedBalanceDue.amount,
    overpaid: () => totals().computedOverpaidAmount.amount,
    discount: (amount: number) => {
      order.discount = rupees(amount);
    },
    changeTax: (settings: TaxSettings) => {
      tax = settings;
    },
    receipts: () => refundableReceipts(payments.map(paymentContributionOf)),
    // Voided refunds are left out, so the last entry is the latest refund that can still be
    // voided.
    refunds: () => payments.filter(({ type, cancelledAt }) => type === "refund" && !cancelledAt),
    /** The net amount declared, for one line or for all. */
    held: (key?: string, part: "total" | "tax" = "total") =>
      sumOf(
        records.flatMap((record) =>
          record.lines
            .filter((line) => !key || line.key === key)
            .map((line) => (record.kind === "credit" ? -1 : 1) * line[part].amount),
        ),
      ),
    pay(...amounts: number[]) {
      // Has to come before `take`, which adds to the same array that the totals are computed from.
      const paidBefore = totals().computedAmountPaid.amount;
      return declare(take(amounts), paidBefore);
    },
    handOver(...amounts: number[]) {
      const paidBefore = totals().computedAmountPaid.amount;
      const visitPayments = take(amounts);
      // The new payments are in the list by now, and the final covers them. `newId` runs even if
      // no final results, so the ids of records can have gaps.
      const final = finalFiscalRecord({
        ...issuer,
        id: newId(),
        now: minute(++clock),
        order,
        lines: lines(),
        records,
        payments,
        visitPayments,
      });
      // Without a final, nothing has declared this visit's money yet, so it is declared like any
      // other payment.
      if (!final) declare(visitPayments, paidBefore);
      return keep(final);
    },
    refund(receiptId: string, amount: number) {
      const paidBack = refund(`p${payments.length + 1}`, amount, receiptId, { ...stamp(), method: "bank_transfer" });
      payments.push(paidBack);
      return correct(paidBack.id);
    },
    settleAfterSync() {
      // Unlike the other acts this adds no payment: it stores whatever records are needed to bring
      // the declared amounts in line.
      records.push(...settledExcess(lines(), records, payments.map(paymentContributionOf), minute(++clock)));
    },
    voidPayment(paymentId: string) {
      // The voided payment stays in the list, so later ones keep counting on: after `p1` is voided
      // the next is still `p2`.
      const voided = payments.map((payment) =>
        payment.id === paymentId ? { ...payment, cancelledAt: minute(clock) } : payment,
      );
      // Replaces the contents in place, because the other closures hold this very array.
      payments.splice(0, payments.length, ...voided);
      return correct(paymentId);
    },
  };
}

/**
 * Gives `undefined` for a missing record, so a test can list "no record" beside the shares of
 * others.
 */
const sharesOf = (record: FiscalInvoice | undefined) => record?.lines.map(({ total }) => total.amount);

describe("spreading payments", () => {
  // Takes and returns plain numbers: one row for each payment, with one share for each line.
  const allocate = (payments: number[], values: number[]) =>
    allocatePayments(
      payments.map(rupees),
      values.map((value) => ({ value: rupees(value) })),
    ).map((shares) => shares.map(({ amount }) => amount));

  test("each payment is spread by largest remainder over what the previous one left", () => {
    // Half of 33 is 16.5 for each line. Both get 16, and the unit left over goes to the first, as
    // the remainders are equal. A payment of nothing still gets its row.
    expect(allocate([33, 0], [50, 50])).toEqual([
      [17, 16],
      [0, 0],
    ]);
    // 100 over 100 and 200 is 33.3 and 66.7, so the second line gets the odd unit. The next
    // payment then takes exactly what is left, 67 and 133.
    expect(allocate([100, 200], [100, 200])).toEqual([
      [33, 67],
      [67, 133],
    ]);
    // With no lines the result is an empty row, not the refusal that too much money meets below.
    expect(allocate([5], [])).toEqual([[]]);
  });

  test("too much money, a negative line and another currency are refused", () => {
    // Each payment would fit on its own. After the first, 40 is left, and 41 is one too many.
    expect(() => allocate([60, 41], [100])).toThrow("no more than what is still owed");
    expect(() => allocate([1], [5, -1])).toThrow("Every line must be a positive amount");
    // One unit would fit into five, so it is the currency that is refused, with the same message
    // as too much money.
    expect(() => allocatePayments([money(1, "USD")], [{ value: rupees(5) }])).toThrow(
      "no more than what is still owed",
    );
  });

  test("the pieces of a line carry exactly its tax on top", () => {
    const lines = openOrder([garment(1, 100, onTop(15))]).lines();
    const rows = paymentFiscalLines(lines, rupees(0), [50, 50, 15].map(rupees));
    // The line is worth 115 with a tax of 15. After 50, 100 and 115 the tax so far is 6.5, 13.04
    // and 15, rounded 7, 13 and 15, which leaves pieces of 7, 6 and 2. Rounding each piece alone
    // would give 7, 7 and 2, one too many.
    expect(rows.flat().map(({ tax }) => tax.amount)).toEqual([7, 6, 2]);
    // The same second piece, asked for by itself: the 50 paid before decides its tax, not the
    // payments passed along with it.
    expect(paymentFiscalLines(lines, rupees(50), [rupees(50)])[0]?.[0]?.tax).toEqual(rupees(6));
  });
});

test("an order's lines have the right names, quantities, tax rules and values", () => {
  // The work is 2 x 1500, the cloth 2.5 x 400 and the shawl 1000, so 500 off 5000 takes a tenth
  // from each: 2700, 900 and 900.
  const lines = orderFiscalLines({
    currencyCode: "PKR",
    businessLine: "mens",
    tax: SPLIT,
    orderDiscount: rupees(500),
    productOverrides: new Map([["shawl", { ratePercent: 5, pctCode: "6214" }]]),
    garments: [
      goodsRow(2, goodsLine(1000, 1, { productId: "shawl", title: "Shawl", variantLabel: "Red ".repeat(60) })),
      garment(1, 1500, { quantity: 2, cloth: stockCloth(400, 2.5) }),
    ],
  });
  // The lines come in the order of the row numbers, although the shawl was passed first. Its name
  // is cut at 200 characters: 8 for the title and separator, and 48 times 4 for the label.
  expect(lines).toEqual([
    { key: "g1", name: "Men's tailoring #1", quantity: 2, ratePercent: 18, authority: "pra", value: rupees(2700) },
    { key: "g1:cloth", name: "Lawn", quantity: 2.5, ratePercent: 18, authority: "fbr", value: rupees(900) },
    {
      key: "g2",
      name: `Shawl / ${"Red ".repeat(48)}`,
      quantity: 1,
      ratePercent: 5,
      pctCode: "6214",
      authority: "fbr",
      value: rupees(900),
    },
  ]);
});

describe("the chain of records", () => {
  test("an advance of two tenders, a refund and the final invoice each declare their share", () => {
    const order = openOrder([garment(1, 1180), garment(2, 2360)]);
    // 1770 is half of 3540, so each garment is declared at half its price. The 590 of the first
    // contains 18 % tax: 500 and 90.
    const advance = order.pay(1000, 770);
    expect(advance).toMatchObject({
      kind: "advance",
      invoiceNumber: "T1-0001",
      paymentId: "p1",
      paymentIds: ["p1", "p2"],
      paymentMode: "mixed",
      posFeeCharged: rupees(1),
    });
    expect(advance?.lines[0]).toMatchObject({ excl: rupees(500), tax: rupees(90), total: rupees(590) });

    const credit = order.refund("p2", 300);
    expect(credit).toMatchObject({
      kind: "credit",
      invoiceNumber: "T1-0003",
      refUsin: advance?.id,
      paymentId: "p3",
      paymentMode: "bank_transfer",
      posFeeDeclared: rupees(0),
    });
    // The 300 is split as the advance was, one to two.
    expect(sharesOf(credit)).toEqual([100, 200]);

    const final = order.handOver();
    expect(final).toMatchObject({
      kind: "final",
      invoiceNumber: "T1-0046-F",
      advanceUsins: [advance?.id],
      paymentMode: "mixed",
      posFeeDeclared: rupees(0),
    });
    // What is left of each garment after the advance and the credit: 1180 - 590 + 100 and 2360 -
    // 1180 + 200. Nothing was paid at this hand-over, so the final names no payment.
    expect([sharesOf(final), final?.paymentId]).toEqual([[690, 1380], undefined]);
    // The final has declared the 2070 already, unpaid as it was. So paying it makes no record, and
    // a second hand-over makes no second final.
    expect([order.pay(2070), order.handOver()]).toEqual([undefined, undefined]);
  });

  test("matches figures worked out by hand: 18 % on top of a garment, its cloth and another garment, less an order discount", () => {
    // 600 off 3000, 1000 and 1999 leaves 2700, 900 and 1799. With taxes of 486, 162 and 324 they are 3186, 1062 and 2123.
    const garments = [garment(1, 3000, { ...onTop(18), cloth: stockCloth(400, 2.5) }), garment(2, 1999, onTop(18))];
    const order = openOrder(garments, DEFAULT_TAX_SETTINGS, 600);
    const pieces = [order.pay(2000), order.refund("p1", 500), order.handOver()].map((record) =>
      record?.lines.map(({ total, tax }) => `${total.amount} with ${tax.amount}`),
    );
    // 2000 of 6371 comes to 1000.2, 333.4 and 666.5, and the odd unit goes to the last. In each
    // column, advance less credit plus final is the whole line: 1000 - 250 + 2436 = 3186, with a
    // tax of 153 - 38 + 371 = 486.
    expect(pieces).toEqual([
      ["1000 with 153", "333 with 51", "667 with 102"],
      ["250 with 38", "83 with 13", "167 with 26"],
      ["2436 with 371", "812 with 124", "1623 with 248"],
    ]);
  });

  test("an order of goods alone is declared as a sale, and gets no final invoice", () => {
    // The cancelled garment must not count, or the order would no longer be one of goods alone. As
    // there is no final, the payment after the hand-over is declared too.
    const order = openOrder([garment(1, 500, { status: "cancelled" }), goodsRow(2, goodsLine(1000, 1))]);
    expect([order.pay(400)?.kind, order.handOver(), order.pay(600)?.kind]).toEqual(["sale", undefined, "sale"]);
  });

  test("another authority's line absorbs its share of payments and refunds", () => {
    const order = openOrder([garment(1, 3000, { cloth: stockCloth(1000, 1) })], SPLIT);
    // A quarter of the order is cloth, so 500 of the 2000 and 100 of the 400 are declared. The
    // final adds 1000 - 500 + 100. The work's part of the money appears in no record.
    expect([order.pay(2000), order.refund("p1", 400), order.handOver()].map(sharesOf)).toEqual([[500], [100], [600]]);
    expect(openOrder([garment(1, 3000)], SPLIT).handOver()).toBeUndefined();
  });

  test("a void credits the lines of its advance, or its own share when the advance had several tenders", () => {
    const order = openOrder([garment(1, 50), garment(2, 50)]);
    const advance = order.pay(33);
    expect(order.voidPayment("p1")).toMatchObject({
      invoiceNumber: "T1-0001-V",
      paymentId: "p1",
      lines: advance?.lines,
    });
    // With `p1` voided the order is wholly unpaid again. `p2` takes 10 of each garment and `p3` 20
    // of each, and voiding `p3` must leave the part of `p2` alone.
    order.pay(20, 40);
    expect(sharesOf(order.voidPayment("p3"))).toEqual([20, 20]);
  });

  test.each([0, 600])(
    "a receipt of the hand-over that is voided and taken again stays declared, after an advance of %i",
    (advance) => {
      const order = openOrder([garment(1, 1000)]);
      if (advance > 0) order.pay(advance);
      // The final declares all that was undeclared, 1000 or 400, while 400 is what is paid now in
      // both cases.
      const final = order.handOver(400);
      expect(final).toMatchObject({ paymentMode: "cash", posFeeCharged: rupees(1) });
      expect(sharesOf(order.voidPayment(final?.paymentId ?? ""))).toEqual([400]);
      // With no advance 1000 is due, but 600 of it is still declared by the final, so the payment
      // declares just the 400 that the void took back. After an advance of 600, exactly 400 is
      // due.
      expect(sharesOf(order.pay(order.due()))).toEqual([400]);
      expect(order.held()).toBe(1000);
    },
  );

  test("a garment added after the final is declared by its own payment", () => {
    const garments = [garment(1, 1000)];
    const order = openOrder(garments);
    order.handOver(1000);
    garments.push(garment(2, 500));
    expect(order.pay(500)?.lines).toMatchObject([{ key: "g2", total: rupees(500) }]);
  });

  test("an order that was paid in full gets no final invoice", () => {
    const order = openOrder([garment(1, 1000)]);
    order.pay(1000);
    expect(order.handOver()).toBeUndefined();
  });

  test("a payment for an added garment is not declared on the one that was paid already", () => {
    const garments = [garment(1, 1000)];
    const order = openOrder(garments);
    order.pay(1000);
    garments.push(garment(2, 1000));
    // Both garments are worth 1000, so a spread by value alone would put half on the first and
    // declare it beyond its worth.
    expect(order.pay(1000)?.lines).toMatchObject([{ key: "g2", total: rupees(1000) }]);
  });

  test("money is credited once, also when its refund was voided before the receipt", () => {
    const order = openOrder([garment(1, 1000)]);
    order.pay(600);
    order.refund("p1", 600);
    order.voidPayment("p2");
    // The records go 600, -600, 600 and -600. Voiding the receipt must credit the money where it
    // stands now, not once for each record it has been in.
    expect([sharesOf(order.voidPayment("p1")), order.held()]).toEqual([[600], 0]);
  });

  test("a voided refund is declared again, unless the final has done so", () => {
    const order = openOrder([garment(1, 1000)]);
    const advance = order.pay(1000);
    const credit = order.refund("p1", 300);
    expect(order.voidPayment("p2")).toMatchObject({
      kind: "advance",
      invoiceNumber: "T1-0002-V",
      refUsin: credit?.id,
      lines: credit?.lines,
      posFeeDeclared: rupees(0),
    });
    expect(order.held()).toBe(1000);
    // The receipt's money is in two records now.
    expect([sharesOf(order.refund("p1", 800)), order.held()]).toEqual([[700], 200]);
    // The advance has 700 left after the first credit of 300. The other 100 of the 800 comes out
    // of `record3`, which declared the voided refund again.
    expect(order.records.slice(-2).map(({ refUsin }) => refUsin)).toEqual([advance?.id, "record3"]);

    order.handOver();
    // The final has declared the 800 that the refund left open. Voiding the refund settles the
    // debt, and another record would declare the money twice.
    expect([order.voidPayment("p3"), order.held(), order.due()]).toEqual([undefined, 1000, 0]);
  });

  test("a credit that the FBR rejected leaves the money with the first record", () => {
    const order = openOrder([garment(1, 1000)]);
    const advance = order.pay(1000);
    order.refund("p1", 1000);
    const rejected = { at: minute(0), channel: "ims_local", outcome: "rejected" } as const;
    // Index 1 is the credit. This is the array that the builders are given, so replacing the entry
    // is enough for them to see the rejection.
    order.records[1] = { ...order.records[1]!, attempts: [rejected] };
    order.voidPayment("p2");
    expect(order.refund("p1", 1000)).toMatchObject({ refUsin: advance?.id });
  });

  test("a share too small to carry tax on top credits no tax", () => {
    // The tax on 9 is 0.8, rounded to 1, so the line is worth 10. A payment of 4 carries 0.4 of
    // it, which rounds to nothing, and the refund must not take back more.
    const order = openOrder([garment(1, 9, onTop(8.875))]);
    order.pay(4);
    expect(order.refund("p1", 4)?.lines).toMatchObject([{ total: rupees(4), tax: rupees(0) }]);
  });

  describe("a customer changes their mind", () => {
    const suits = (...prices: number[]) => prices.map((price, index) => garment(index + 1, price));
    test.each([
      {
        story: "one of two suits gets cheaper, and the difference is refunded",
        // 10,000 less the refund of 2000 leaves the 8000 that the suits now cost.
        play: () => {
          const garments = suits(5000, 5000);
          const order = openOrder(garments);
          order.pay(10_000);
          garments[1] = garment(2, 3000);
          order.refund("p1", 2000);
          return order;
        },
      },
      {
        story: "a suit is added to a paid one, and the order is discounted",
        play: () => {
          const garments = suits(5000);
          const order = openOrder(garments);
          order.pay(5000);
          garments.push(garment(2, 5000));
          // The discount brings the paid suit down to 4500, below the 5000 declared on it.
          // Together the suits are worth 9000, which is what was paid, so the second payment makes
          // up the total.
          order.discount(1000);
          order.pay(4000);
          return order;
        },
      },
      {
        story: "a suit gets cheaper between two payments",
        play: () => {
          const garments = suits(5000, 5000);
          const order = openOrder(garments);
          order.pay(7000);
          // The first payment put 3500 on each suit, 500 more than this one costs now. That excess
          // has to count towards the other.
          garments[1] = garment(2, 3000);
          order.pay(1000);
          return order;
        },
      },
      {
        story: "the deposit for two suits pays for the one that was not cancelled",
        play: () => {
          const garments = suits(1000, 1000);
          const order = openOrder(garments);
          order.pay(1000);
          // Half of the deposit was declared on the suit that is cancelled here, and must end up
          // counting for the other.
          garments[1] = garment(2, 1000, { status: "cancelled" });
          return order;
        },
      },
      {
        story:
          "the work gets cheaper, which is another authority's, and the difference is refunded after the hand-over",
        play: () => {
          const garments = [garment(1, 3000, { cloth: stockCloth(1000, 1) })];
          const order = openOrder(garments, SPLIT);
          order.pay(4000);
          order.handOver();
          garments[0] = garment(1, 2000, { cloth: stockCloth(1000, 1) });
          // The cloth keeps its price, so its declared 1000 has to stand. Spreading the refund by
          // value would take 250 from it.
          order.refund("p1", 1000);
          return order;
        },
      },
      {
        story: "one of two articles comes back, which were paid in two visits",
        play: () => {
          const garments = [goodsRow(1, goodsLine(1000, 1)), goodsRow(2, goodsLine(1000, 1))];
          const order = openOrder(garments);
          order.pay(500);
          order.pay(1500);
          garments[0] = goodsRow(1, goodsLine(1000, 1), { returns: [returnEntry(1)] });
          // Goods alone get no final that could even things out, so the credit itself has to leave
          // 1000 declared.
          order.refund("p2", 1000);
          return order;
        },
      },
      {
        story: "a suit that was handed over unpaid gets cheaper, and too much was paid",
        play: () => {
          const garments = suits(5000, 5000);
          const order = openOrder(garments);
          order.handOver();
          // The final has declared the 10,000, so this payment has no record of its own, and yet
          // its refund must be credited.
          order.pay(10_000);
          garments[1] = garment(2, 3000);
          order.refund("p1", 2000);
          return order;
        },
      },
    ])("$story", ({ play: tell }) => {
      const order = tell();
      // Some stories have handed over before. For the others this is where the rest is declared.
      order.handOver();
      const owed = order.lines().filter(({ authority }) => authority === "fbr");
      // Compares the sum over all lines, since money may stay declared on a line that has become
      // cheaper or was cancelled.
      expect([order.due(), order.held()]).toEqual([0, sumOf(owed.map(({ value }) => value.amount))]);
    });
  });
});

describe("a sync after the hand-over", () => {
  const PROVINCIAL: TaxSettings = { ...DEFAULT_TAX_SETTINGS, authority: "pra" };
  test.each([
    // With 1900 each, a final declares the rest. With 2000 there is none.
    ...[1900, 2000].map((advance) => ({
      story: `another authority's work became a gift, and one of two payments of ${advance} is voided`,
      play: () => {
        const garments = [garment(1, 3000, { cloth: stockCloth(1000, 1) })];
        const order = openOrder(garments, SPLIT);
        order.pay(advance);
        order.pay(advance);
        garments[0] = garment(1, 0, { cloth: stockCloth(1000, 1) });
        order.handOver();
        order.voidPayment("p1");
        // With `p1` voided, this leaves 1000 of `p2`, the price of the cloth. `p2` itself declared
        // just a quarter, 475 or 500, as the rest was for the work at the time.
        order.refund("p2", advance - 1000);
        return order;
      },
      declared: 1000,
    })),
    {
      story: "a deposit for two suits paid for the one that was not cancelled, and the brand is the province's now",
      play: () => {
        const garments = [garment(1, 1000), garment(2, 1000)];
        const order = openOrder(garments);
        order.pay(1000);
        garments[1] = garment(2, 1000, { status: "cancelled" });
        order.handOver();
        // No line is owed to the FBR from here on, but what was declared under the old settings
        // must not be credited for that.
        order.changeTax(PROVINCIAL);
        return order;
      },
      declared: 1000,
    },
    {
      story: "the cloth was changed before the hand-over, and what had been paid too much is voided after it",
      play: () => {
        const garments = [garment(1, 1000, { cloth: stockCloth(7000, 1) })];
        const order = openOrder(garments, SPLIT);
        order.pay(100);
        order.pay(1300);
        garments[0] = garment(1, 0);
        garments.push(garment(2, 0, { cloth: stockCloth(1300, 1) }));
        order.handOver();
        // 1400 was paid for an order now worth 1300. Voiding the 100 makes them equal, and the
        // cloth must stay declared in full.
        order.voidPayment("p1");
        return order;
      },
      declared: 1300,
    },
    {
      story: "a refund is voided after the brand went over to the province",
      play: () => {
        const order = openOrder([garment(1, 1000)]);
        order.pay(1000);
        const { paymentId = "" } = order.refund("p1", 300) ?? {};
        // The refund was credited under the old settings, so its 300 has to be declared again
        // although new records would go to the province.
        order.changeTax(PROVINCIAL);
        order.voidPayment(paymentId);
        return order;
      },
      declared: 1000,
    },
    {
      story: "a debt from before the brand went over to the FBR is paid, voided and paid again",
      play: () => {
        const order = openOrder([garment(1, 1000)], PROVINCIAL);
        order.pay(400);
        order.handOver();
        // The 400 was paid while the province was in charge, and stays out of the FBR's records.
        // What counts is the 600 paid from here on.
        order.changeTax(DEFAULT_TAX_SETTINGS);
        order.pay(600);
        order.voidPayment("p2");
        order.pay(600);
        return order;
      },
      declared: 600,
    },
    {
      story: "a part was refunded and paid again, and the work has gone over to the FBR since",
      play: () => {
        const order = openOrder([garment(1, 3000, { cloth: stockCloth(1000, 1) })], SPLIT);
        order.pay(2000);
        order.handOver();
        order.refund("p1", 400);
        order.pay(2400);
        // The work was paid for while it was the province's. The sync must not declare its 3000
        // afterwards, so 1000 for the cloth remains.
        order.changeTax(DEFAULT_TAX_SETTINGS);
        return order;
      },
      declared: 1000,
    },
  ])("$story: what the FBR is owed is declared", ({ play, declared }) => {
    const order = play();
    order.settleAfterSync();
    expect([order.due(), order.held()]).toEqual([0, declared]);
  });
});

test("the cloth of an added suit is declared with the final, not in pieces as that of the cancelled suit after each sync", () => {
  const garments = [garment(1, 2000, { cloth: stockCloth(6000, 1) }), garment(2, 8000, { cloth: stockCloth(500, 1) })];
  const order = openOrder(garments, SPLIT);
  order.pay(10_000);
  garments[0] = garment(1, 2000, { status: "cancelled" });
  order.settleAfterSync();
  garments.push(garment(3, 2000, { cloth: stockCloth(6000, 1) }));
  order.settleAfterSync();
  order.settleAfterSync();
  order.handOver();
  // Three syncs leave a single credit, so neither adding the suit nor syncing again has declared
  // or credited anything in between.
  expect(order.records.map(({ kind }) => kind)).toEqual(["advance", "credit", "final"]);
  // The cloth of the two suits that stand, 500 and 6000. Their work is the province's.
  expect(order.held()).toBe(6500);
});

describe("whatever is paid, refunded and voided", () => {
  // A garment without cloth lacks the key altogether, which `play` relies on when it spreads a row
  // over an existing garment.
  const anyGarment = fc.record(
    { unitAmount: anyAmount.map(rupees), cloth: anyCloth },
    { requiredKeys: ["unitAmount"] },
  );
  // Names that are listed twice are drawn twice as often.
  const MONEY = ["pay", "pay", "split", "refund", "refund", "void", "hand over", "sync"] as const;
  const CHANGES = ["add", "cancel", "discount", "reprice", "reprice"] as const;
  // `pick` is reduced to the length of whatever list it chooses from. The size "max" lets the list
  // of acts grow to its full 14, where the default would favour short ones.
  const anyCase = (acts: readonly string[]) =>
    fc.record({
      rows: fc.array(anyGarment, { minLength: 1, maxLength: 4 }),
      pricing: fc.constantFrom({}, onTop(18), onTop(8.875)),
      tax: fc.constantFrom(DEFAULT_TAX_SETTINGS, SPLIT),
      discount: anyOrderDiscount,
      acts: fc.array(
        fc.record({
          act: fc.constantFrom(...acts),
          pick: fc.nat(9),
          percent: fc.integer({ min: 1, max: 100 }),
          garment: anyGarment,
        }),
        { maxLength: 14, size: "max" },
      ),
    });
  type Case = ReturnType<typeof anyCase> extends fc.Arbitrary<infer Value> ? Value : never;

  /** Plays the acts, hands the order over and settles it. */
  function play({ rows, pricing, tax, discount, acts }: Case) {
    const garments = rows.map((row, index) => garment(index + 1, 0, { ...row, ...pricing }));
    const order = openOrder(garments, tax, discount);
    let isHandedOver = false;
    // Looks at all the acts, also those still to come, because a refund may be voided after the
    // garment was added.
    const isRefundVoided = acts.some((one) => one.act === "void refund");

    const openReceipts = () => order.receipts().filter(({ remaining }) => remaining > 0);
    for (const { act, pick, percent, garment: row } of acts) {
      // Rounds up, so a part of a positive amount is at least 1 and at most the amount itself: 1 %
      // of 30 is 1.
      const partOf = (amount: number) => Math.ceil((amount * percent) / 100);
      const amount = partOf(order.due());
      const receipts = openReceipts();
      // With no receipts the index is `NaN` and the result `undefined`, which the acts below check
      // for.
      const chosen = receipts[pick % receipts.length];
      const paidBack = order.refunds().at(-1);
      if (act === "pay" && amount > 0) order.pay(amount);
      // Needs at least 2, so that both tenders are positive: 7 becomes 3 and 4.
      if (act === "split" && amount > 1) order.pay(Math.floor(amount / 2), Math.ceil(amount / 2));
      if (act === "refund" && chosen) order.refund(chosen.id, partOf(chosen.remaining));
      // A receipt with a refund standing against it is passed over.
      if (act === "void" && chosen?.refunded === 0) order.voidPayment(chosen.id);
      if (act === "void refund" && paidBack) order.voidPayment(paidBack.id);
      if (act === "sync") order.settleAfterSync();
      // After the final only payments declare, so nothing would declare what is bought with another authority's money, or with
      // that of a voided refund.
      const mayCostMore = !isHandedOver || (tax !== SPLIT && !isRefundVoided);
      if (act === "add" && mayCostMore) garments.push(garment(garments.length + 1, 0, { ...row, ...pricing }));
      if (act === "discount" && mayCostMore) order.discount(row.unitAmount.amount);
      // Garments are cancelled and repriced before the hand-over only, and it is not played twice.
      if (isHandedOver) continue;
      const changed = pick % garments.length;
      // Drops the old cloth, so a repriced garment has the cloth of its new row or none. The
      // fallback is for the type checker: the list starts with at least one garment, and none is
      // removed.
      const { cloth: _cloth, ...sewn } = garments[changed] ?? garment(1, 0);
      if (act === "cancel") garments[changed] = { ...sewn, status: "cancelled" };
      if (act === "reprice") garments[changed] = { ...sewn, ...row };
      if (act === "hand over") {
        // An even `pick` pays a part at the hand-over, an odd one pays nothing.
        order.handOver(...(pick % 2 === 0 && amount > 0 ? [amount] : []));
        isHandedOver = true;
      }
    }
    // Also after a first hand-over, for the garments that were added since.
    order.handOver();
    for (const { id, remaining } of openReceipts()) {
      // The overpaid amount is read again for each receipt, as the refunds before it have lowered
      // it.
      if (order.overpaid() > 0) order.refund(id, Math.min(remaining, order.overpaid()));
    }
    if (order.due() > 0) order.pay(order.due());

    const stored = order.records.flatMap(({ lines }) => lines);
    const amounts = stored.flatMap(({ excl, tax, total }) => [excl.amount, tax.amount, total.amount]);
    // Credits are stored as positive amounts too, so a negative one is wrong in any record.
    // Filtering makes a failure show the offending amounts.
    expect(amounts.filter((amount) => !Number.isSafeInteger(amount) || amount < 0)).toEqual([]);
    expect(order.records.filter(({ lines }) => lines.length === 0)).toEqual([]);
    // All acts come from one till that knows every record, so no correction can overlap another.
    expect(reversedDoubles(order.records, minute(0))).toEqual([]);
    order.settleAfterSync();
    return order;
  }

  test("each line ends up declared to the unit", () => {
    fc.assert(
      fc.property(anyCase([...MONEY, "void refund"]), (generated) => {
        const order = play(generated);
        const owed = order.lines().filter(({ authority }) => authority === "fbr");
        expect(order.held()).toBe(sumOf(owed.map(({ value }) => value.amount)));
        // Declared again, a line's share and its tax can differ by a unit from what a single payment declares.
        if (generated.acts.some(({ act }) => act === "void refund")) return;
        for (const { key, authority, value, onTopTax } of order.lines()) {
          // The province's lines must come to exactly nothing, not just stay out of the total.
          expect(order.held(key)).toBe(authority === "fbr" ? value.amount : 0);
          expect(onTopTax && authority === "fbr" ? order.held(key, "tax") - onTopTax.amount : 0).toBe(0);
        }
      }),
      { numRuns: 3000 },
    );
  }, 120_000);

  test("and whatever is added, cancelled, discounted and priced anew, the order ends up declared at its worth", () => {
    fc.assert(
      fc.property(anyCase([...MONEY, ...CHANGES, "void refund"]), (generated) => {
        const order = play(generated);
        const owed = order.lines().filter(({ authority }) => authority === "fbr");
        // A changed order may have money declared on another line than its own, so here a line
        // need only not fall below zero, and the total has to match.
        expect(owed.filter(({ key }) => order.held(key) < 0)).toEqual([]);
        expect(order.held()).toBe(sumOf(owed.map(({ value }) => value.amount)));
      }),
      { numRuns: 3000 },
    );
  }, 120_000);
});

test("a receipt's FBR state follows the tier and the outcome of its record", () => {
  const answered = (outcome: "accepted" | "rejected" | "unknown") => ({
    attempts: [{ at: minute(0), channel: "ims_local", outcome }] as const,
  });
  // At tier 2 even an accepted record gives "none". At tier 3 a missing record and an unknown
  // outcome look the same: "offline".
  expect([
    receiptFbrState(2, answered("accepted")),
    receiptFbrState(3),
    receiptFbrState(3, answered("unknown")),
    receiptFbrState(3, answered("accepted")),
    receiptFbrState(3, answered("rejected")),
  ]).toEqual(["none", "offline", "offline", "accepted", "rejected"]);
});
