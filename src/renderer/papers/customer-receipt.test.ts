/*
 * Puts whole sales through `receiptFor` and compares parts of the finished paper with literal
 * values, so lines, totals, tax, the tracking code and the FBR block are checked together with the
 * modules that compose them. A case describes only what matters to it as a `Sale`; `contextOf`
 * turns that into a context and `printed` composes the paper. In the FBR cases the ids and
 * `issuedAt` minutes carry the meaning: they link invoices, credits and payments, and decide which
 * record the receipt names.
 */
import { describe, expect, test } from "vitest";
import { DEFAULT_INVENTORY_SETTINGS } from "#shared/business/stock/inventory-settings.ts";
import {
  garment,
  goodsLine,
  goodsRow,
  minute,
  onTop,
  receipt,
  refund,
  rupees,
  sample,
  stockCloth,
} from "#shared/business/testing/documents.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { ReturnEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { DEFAULT_TAX_SETTINGS } from "#shared/schema/tax-blocks.ts";
import { money } from "#shared/utils/money.ts";
import { receiptFor } from "#ui/papers/customer-receipt.ts";
import { AE, contextOf, plain, type Sale, US } from "#ui/papers/testing/contexts.ts";

const printed = (sale: Sale) => plain(receiptFor(contextOf(sale)));
/**
 * The price already holds the tax: at 15 percent, 1150 is 1000 and 150 tax.
 */
const included = (taxRatePercent: number) => ({ taxRatePercent, taxPricing: "included" }) as const;

describe("lines", () => {
  test("are at list price, stock cloth follows its garment, and all discounts are one row", () => {
    // The first garment is 2 × 1000 and its cloth 2.5 m × 200, so the list total is 2500. The
    // second is cancelled, and its cloth must drop to zero with it.
    const garments = [
      garment(1, 1000, { quantity: 2, discount: rupees(100), cloth: stockCloth(200, 2.5, 50) }),
      garment(2, 700, { status: "cancelled", cloth: stockCloth(200, 1) }),
    ];
    const { lines, totals } = printed({ garments, order: { discount: rupees(30) } });
    expect(lines.map((line) => [line.detailNumber, line.quantity, line.lineTotal, line.cancelled])).toEqual([
      ["T1-0007-1", "2", "2,000", false],
      ["T1-0007-1", "2.5 m", "500", false],
      ["T1-0007-2", "1", "0", true],
      ["T1-0007-2", "1 m", "0", true],
    ]);
    // The discount row gathers 100 on the garment, 50 on its cloth and 30 on the order: 180, which
    // leaves 2320 of 2500.
    expect(totals).toEqual({
      grossTotal: "2,500",
      discount: "180",
      payable: "2,320",
      amountPaid: "0",
      balanceDue: "2,320",
    });
  });

  test("goods show what was kept, and the last of them the time limit for returns", () => {
    // One of three metres came back, so the first row must show 2 m at 100 each, not the 3 m that
    // were sold.
    const returns = [{ quantity: 1 } as ReturnEntry];
    const garments = [
      goodsRow(1, goodsLine(100, 3), { returns }),
      goodsRow(2, goodsLine(50, 2, { compareAtPrice: rupees(60) })),
    ];
    const brand = { inventorySettings: { ...DEFAULT_INVENTORY_SETTINGS, returnWindowDays: 7 } };
    const { lines } = printed({ garments, brand });
    // The value 120 is the compare-at price for the whole length, 2 × 60. The return terms stand
    // only under the second row, because `linesFor` adds them to the last goods that are not
    // cancelled.
    expect(
      lines.map(({ quantity, lineTotal, description }) => [
        `${quantity}: ${lineTotal}`,
        ...description.flatMap(({ values }) => values),
      ]),
    ).toEqual([
      ["2 m: 200", "Lawn"],
      ["2 m: 100", "Lawn", "120", "Returns within 7 days.", "Please keep this receipt."],
    ]);
  });

  test("on a Persian paper name a length's unit in Persian", () => {
    // Pieces are the exception: their quantity is printed without a unit in Persian too.
    const rows = (["m", "gaz", "cm", "pcs"] as const).map((unit, index) =>
      goodsRow(index + 1, goodsLine(100, 2, { unit })),
    );
    const { lines } = printed({ garments: rows, language: "fa" });
    expect(lines.map(({ quantity }) => quantity)).toEqual(["2 متر", "2 گز", "2 سانتیمتر", "2"]);
  });

  test("of a cancelled sale are cancelled, though they are stored as delivered", () => {
    // The cancellation is set on the order alone and the row is left as it was, so the paper has
    // to derive the cancelled state of each line from the order.
    const order = { businessLine: "retail", cancelledAt: minute(1) } as const;
    expect(printed({ order, garments: [goodsRow(1, goodsLine(100, 1))] }).lines).toMatchObject([
      { cancelled: true, lineTotal: "0" },
    ]);
  });

  test.each([
    ["2026-05-04", "2026/05/04", []],
    ["2026-05-06", undefined, ["2026/05/04", "2026/05/06"]],
  ])(
    "the trial date is printed once, or on each garment if they differ (second garment: %s)",
    (second, once, perGarment) => {
      // Equal dates give one date for the paper and no rows. Different dates leave `trialDate`
      // undefined and give each garment a row of its own.
      const paper = printed({
        garments: [garment(1, 1, { trialDate: "2026-05-04" }), garment(2, 1, { trialDate: second })],
      });
      expect([
        paper.trialDate,
        paper.lines.flatMap((line) => line.description.flatMap(({ values }) => values)),
      ]).toEqual([once, perGarment]);
    },
  );
});

test("cash rounding and a discount are printed in dollars and cents", () => {
  // The amounts are in cents. 32.03 less the 1.00 discount is 31.03; the customer hands over 31.00
  // in cash, and the rounding of 0.03 settles the rest. It is printed with a minus, like a
  // discount.
  const payments = [receipt("p", 0, { amount: money(3100, "USD"), method: "cash", cashRounding: money(3, "USD") })];
  expect(
    printed({ brand: US, garments: [garment(1, 3203)], order: { discount: money(100, "USD") }, payments }).totals,
  ).toMatchObject({
    discount: "-$1.00",
    amountPaid: "$31.00",
    cashRounding: "-$0.03",
    amountPaidIncludingRounding: "$31.03",
  });
});

test("payment methods are printed with their amounts, unless something was refunded", () => {
  // The later payment stands first in the array, yet cash is expected first, so the printed order
  // must not depend on the order of the array.
  const payments = [
    receipt("b", 700, { method: "card", paidAt: minute(2) }),
    receipt("a", 500, { method: "cash", paidAt: minute(1) }),
  ];
  const garments = [garment(1, 1200)];
  expect(printed({ garments, payments }).totals.paidVia).toBe("Cash 500 · Card 700");
  // A refund of just 1 is enough to drop the amounts, since 500 and 700 would no longer be what
  // was kept. The methods stay.
  expect(printed({ garments, payments: [...payments, refund("c", 1, "a")] }).totals.paidVia).toBe("Cash · Card");
});

// The second and third addresses are short, so they can only be turned down while the URL is
// built. The last one repeats 20 characters 12 times and fails on length instead. In all three
// cases the receipt is still composed, without a code.
test.each([
  ["https://track.example/o/", { value: "https://track.example/o/token" }],
  ["http://track.example", undefined],
  ["https://track.example/?shop=1", undefined],
  [`https://track.example/${"too-long-for-a-code/".repeat(12)}`, undefined],
])("the tracking code is printed only for a valid base address: %s", (orderTrackingBaseUrl, code) => {
  const sale = {
    garments: [garment(1, 1)],
    order: { trackingToken: "token" },
    platformSettings: { orderTrackingBaseUrl },
  };
  expect(printed(sale).heading.trackingCode).toEqual(code);
});

describe("tax", () => {
  const brand = { fbrTier: 2, taxRegistration: { strn: "today" } } as const;
  // The discount of 230 is a fifth of 1150. What remains is 920, of which 800 is the value and 120
  // the tax.
  const discounted = { brand, garments: [garment(1, 1150, included(15))], order: { discount: rupees(230) } };

  // The wording comes from the brand's currency and not from the tax on the bill, so it is there
  // even when nothing is taxed.
  test("an untaxed order has no block, but keeps its country's wording", () => {
    const paper = printed({ brand: { ...brand, ...AE }, garments: [garment(1, 100)] });
    expect([paper.taxRegistration, paper.taxWording]).toEqual([undefined, "vat"]);
  });

  test("a walk-in customer sees the tax included in the discounted price, and a business also gets the tax columns", () => {
    expect(printed(discounted)).toMatchObject({
      taxRegistration: { strn: "today" },
      taxIncluded: [{ rate: "15%", tax: "120" }],
    });
    const paper = printed({ ...discounted, businessBuyer: { name: "Mills" }, buyerAddress: "Mall Road" });
    // The columns show the garment before the order discount; `afterDiscount` then holds the
    // reduced value and tax. A business buyer gets these in place of `taxIncluded`, never both.
    const columns = { excl: "1,000", tax: "150", total: "1,150" };
    expect(paper.salesTaxInvoice).toEqual({
      buyerName: "Mills",
      rate: "15%",
      lines: [columns],
      ...columns,
      afterDiscount: { excl: "800", tax: "120" },
    });
    expect(paper.taxIncluded).toBeUndefined();
  });

  test("a reprint equals the first print, whatever the settings and the customer have become", () => {
    // The payment of 920 settles the bill and carries the tier and registration that applied when
    // it was taken. The reprint must use these, although the brand now has another tier, number
    // and pricing, and the customer has become a business.
    const payments = [receipt("p", 920, { fbrStanding: { tier: 2, registration: { strn: "today" } } })];
    const later = {
      fbrTier: 3,
      taxRegistration: { strn: "new" },
      taxSettings: { ...DEFAULT_TAX_SETTINGS, pricing: "on_top" },
    } as const;
    expect(printed({ ...discounted, payments, brand: later, businessBuyer: { name: "Mills" } })).toEqual(
      printed({ ...discounted, payments }),
    );
  });

  test("tax on top is listed under a subtotal that excludes it", () => {
    // The discount of 200 falls equally on both garments. 17 percent of 900 is 153 and 16 percent
    // of 900 is 144: 297 tax on 1800, and 2097 to pay.
    const garments = [garment(1, 1000, onTop(17)), garment(2, 1000, onTop(16))];
    const paper = printed({ brand, garments, order: { discount: rupees(200) } });
    expect(paper.totals).toMatchObject({ grossTotal: "2,000", payable: "2,097" });
    expect(paper.taxSummary).toEqual({ rate: "", tax: "297", excl: "1,800" });
  });

  test("garments sold with tax included and with tax on top each show their own, and add up", () => {
    // The first garment holds 150 tax within its 1150, and the second adds 100 to its 1000. The
    // subtotal is therefore 2150, and only the 100 on top raises it to 2250.
    const garments = [garment(1, 1150, included(15)), garment(2, 1000, onTop(10))];
    const paper = printed({ brand, garments });
    expect(paper.totals).toMatchObject({ grossTotal: "2,150", payable: "2,250" });
    expect([paper.taxSummary, paper.taxIncluded]).toEqual([{ rate: "10%", tax: "100" }, [{ rate: "15%", tax: "150" }]]);
    const { lines, total } = printed({ brand, garments, businessBuyer: { name: "Mills" } }).salesTaxInvoice ?? {};
    expect([lines?.map(({ tax }) => tax), total]).toEqual([["150", "100"], "2,250"]);
    // A value "without tax" that holds the tax of the other garment would be wrong.
    expect(printed({ brand, garments, order: { discount: rupees(215) } }).taxSummary).toEqual({
      rate: "10%",
      tax: "90",
    });
  });

  // 8.875 percent of $100.00 is 8.875 and is rounded to $8.88; with $4.00 that makes $12.88. The
  // lower rate is listed first, though its garment comes second.
  test("in the United States it is listed by rate", () => {
    const garments = [garment(1, 10_000, onTop(8.875)), garment(2, 10_000, onTop(4))];
    const byRate = [
      { rate: "4%", tax: "$4.00" },
      { rate: "8.875%", tax: "$8.88" },
    ];
    expect(printed({ brand: US, garments }).taxSummary).toEqual({ rate: "", tax: "$12.88", byRate });
  });
});

describe("the FBR block", () => {
  const fbrStanding = { tier: 3, registration: {} } as const;
  // Payment "a" is 300 and "b" is 200. Both carry tier 3, without which an invoice could not be
  // taken for one of an integrated branch.
  const payments = [
    receipt("a", 300, { method: "cash", fbrStanding }),
    receipt("b", 200, { method: "card", fbrStanding }),
  ];
  const acceptedAt = (at: number, fbrInvoiceNumber = "FBR-1"): FiscalInvoice["attempts"] => [
    { at: minute(at), channel: "ims_local", outcome: "accepted", fbrInvoiceNumber },
  ];
  // By default an advance for payment "a" with a fee of 1 and no attempts, so it has no FBR number
  // and is referred to by its own id.
  const record = (fields: Partial<FiscalInvoice>) =>
    sample("fiscal_invoices", {
      id: "U1",
      kind: "advance",
      paymentId: "a",
      issuedAt: minute(0),
      attempts: [],
      posFeeCharged: rupees(1),
      ...fields,
    });
  const blockOf = (...fiscalRecords: FiscalInvoice[]) =>
    printed({ garments: [garment(1, 1000)], payments, fiscalRecords }).fiscal;

  test("of a mixed visit names both methods and adds the fee", () => {
    // The record covers both payments, so the amount to pay is 300 + 200 + 1 = 501.
    expect(blockOf(record({ paymentMode: "mixed", paymentIds: ["a", "b"], attempts: acceptedAt(1) }))).toMatchObject({
      standing: { state: "accepted", fbrNumber: { value: "FBR-1" } },
      methods: ["cash", "card"],
      fee: { charged: "1", payToday: "501" },
    });
  });

  test("notes a number that came late, and prints a rejection as offline", () => {
    // The record is issued at minute 0. A number accepted at minute 1 still counts as on time, one
    // accepted at minute 3 as late.
    expect([1, 3].map((at) => blockOf(record({ attempts: acceptedAt(at) }))?.reprintedWithNumber)).toEqual([
      undefined,
      true,
    ]);
    const attempts = [{ at: minute(0), channel: "ims_local", outcome: "rejected" }] as const;
    expect(blockOf(record({ attempts }))).toMatchObject({ standing: { state: "offline" }, usin: "U1" });
  });

  test("of a final invoice refers to its advances", () => {
    const final = record({ id: "U3", kind: "final", advanceUsins: ["U1", "U2"] });
    // The first advance has an FBR number and is referred to by it; the second has none and falls
    // back to its id. It is also issued later than the final, but must not be picked, because the
    // final names it as completed.
    const advances = [record({ attempts: acceptedAt(0) }), record({ id: "U2", issuedAt: minute(9) })];
    expect(blockOf(...advances, final)).toMatchObject({ kind: "final", usin: "U3", refs: ["FBR-1", "U2"] });
  });

  test("of a garment that was added and paid after the final names its own invoice", () => {
    const final = record({ id: "U3", kind: "final", advanceUsins: ["U1"], issuedAt: minute(3) });
    // This record is newer than the final and not among its `advanceUsins`, so the final does not
    // stand for it.
    const added = record({ id: "U4", paymentId: "b", issuedAt: minute(7) });
    expect(blockOf(record({}), final, added)).toMatchObject({ kind: "invoice", usin: "U4" });
  });

  test("of a payment that was given back names the credit, and no longer what was paid", () => {
    const credit = record({
      id: "U2",
      kind: "credit",
      refUsin: "U1",
      issuedAt: minute(5),
      attempts: acceptedAt(5, "FBR-2"),
    });
    const { creditedBy, fee } = blockOf(record({}), credit) ?? {};
    // The credit is referred to by its FBR number, and the fee goes because the amount paid with
    // the invoice no longer holds.
    expect([creditedBy, fee]).toEqual([["FBR-2"], undefined]);
    // Where the money had gone to another authority's garment, nothing is credited.
    const refunded = [...payments, refund("c", 100, "a")];
    const sale = { garments: [garment(1, 1000)], fiscalRecords: [record({})] };
    // Here there is no credit record at all. The refund of 100 from payment "a" is by itself
    // enough to remove the 301.
    expect([payments, refunded].map((paid) => printed({ ...sale, payments: paid }).fiscal?.fee?.payToday)).toEqual([
      "301",
      undefined,
    ]);
  });

  const line = { key: "g1", name: "Suit", quantity: 1, ratePercent: 0, authority: "fbr", tax: rupees(0) } as const;
  // With zero tax, `excl` and `total` are the same. The block compares totals to tell whether an
  // invoice was declared again in full.
  const worth = (amount: number) => ({ lines: [{ ...line, excl: rupees(amount), total: rupees(amount) }] });

  test("names the same invoice after a refund was voided, unless all of it was declared again", () => {
    const advance = record(worth(300));
    // A refund and its voiding as two records: U2 credits the amount, and U3 declares it again by
    // pointing at U2. U3 belongs to a payment, which it needs in order to replace an invoice.
    const undone = (amount: number, refUsin = "U1") => [
      record({ id: "U2", kind: "credit", refUsin, issuedAt: minute(5), ...worth(amount) }),
      record({ id: "U3", refUsin: "U2", paymentId: "b", issuedAt: minute(6), ...worth(amount) }),
    ];
    // Only 100 of 300 was declared again, so U1 stays. U3 cancels out the credit U2, so no credit
    // is named and the amount is again 300 + 1.
    const part = blockOf(advance, ...undone(100));
    expect([part?.usin, part?.creditedBy, part?.fee?.payToday]).toEqual(["U1", undefined, "301"]);
    // Now the totals are equal, 300 and 300, and U3 takes the place of U1.
    expect(blockOf(advance, ...undone(300))?.usin).toBe("U3");

    const final = record({ id: "U4", kind: "final", advanceUsins: ["U1"], issuedAt: minute(3), ...worth(700) });
    // Once a final has completed U1, declaring U1 again in full changes nothing: U4 still stands
    // for it.
    expect(blockOf(advance, final, ...undone(300))).toMatchObject({ usin: "U4", refs: ["U1"] });
    // Even a final that was itself credited and declared again for its full 700 keeps its place,
    // since U3 would say nothing of the advances.
    expect(blockOf(advance, final, ...undone(700, "U4"))?.usin).toBe("U4");
  });

  test("names an invoice that still counts, after several tills' declarations were corrected", () => {
    // Corrections belong to no payment, unlike the records of a voided refund.
    const correcting = { paymentId: undefined, issuedAt: minute(9) };
    const ofOtherTill = record({ id: "U2", paymentId: "b", issuedAt: minute(1), ...worth(200) });
    const final = record({ id: "U3", kind: "final", advanceUsins: ["U1"], issuedAt: minute(3), ...worth(200) });
    const takenBack = record({ id: "U3-R1", kind: "credit", refUsin: "U3", ...correcting, ...worth(200) });
    // The final U3 is the newest invoice, but its whole 200 was taken back. U1 is completed by
    // that final, which leaves U2 from the other till.
    expect(blockOf(record(worth(300)), ofOtherTill, final, takenBack)?.usin).toBe("U2");

    const credit = record({ id: "U2", kind: "credit", refUsin: "U1", issuedAt: minute(5), ...worth(300) });
    const again = record({ id: "U2-R1", refUsin: "U2", ...correcting, ...worth(300) });
    // The amount matches in full, yet U2-R1 has no payment and so does not replace U1.
    expect(blockOf(record(worth(300)), credit, again)?.usin).toBe("U1");
  });

  test("is replaced by a note where all tax is provincial, unless the order was paid before the integration", () => {
    const sale = {
      brand: { fbrTier: 3, taxSettings: { ...DEFAULT_TAX_SETTINGS, authority: "pra" } },
      garments: [garment(1, 1000)],
    } as const;
    // The first payments carry tier 3, so the missing FBR invoice needs the note. The last receipt
    // carries no such standing, and the brand's present tier 3 must not bring the note onto it.
    expect([payments, [receipt("c", 1)]].map((paid) => printed({ ...sale, payments: paid }).notFbrInvoice)).toEqual([
      true,
      undefined,
    ]);
  });
});
