import { expect, test } from "vitest";
import type { ReturnRecord } from "#shared/business/returns/return-record.ts";
import { goodsLine, goodsRow, minute, onTop, refund, rupees, sample } from "#shared/business/testing/documents.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import type { ReturnEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { composeTappeDesign } from "#ui/papers/design-sheet.ts";
import { composeUnlinkedRefundSlip, returnSlipFor } from "#ui/papers/return-slips.ts";
import { AE, contextOf, plain, type Sale } from "#ui/papers/testing/contexts.ts";

const entry = {
  id: "e",
  returnedAt: minute(5),
  quantity: 1,
  reason: "it itches",
  disposition: "restock",
} as ReturnEntry;
const piece = (price: number, quantity = 1) => goodsLine(price, quantity, { unit: "pcs" });
const INCLUDED = { taxRatePercent: 15, taxPricing: "included" } as const;

function slipOf(
  garments: OrderDetail[],
  totalBefore: number,
  fields: Partial<ReturnRecord> = {},
  sale: Partial<Sale> = {},
) {
  const context = contextOf({ ...sale, garments });
  const record: ReturnRecord = {
    id: "visit",
    orderId: "order",
    referenceNumber: "R-0001",
    occurredAt: minute(5),
    recordedByName: "Sara",
    entries: [{ orderDetailId: "g1", title: "Lawn", entry }],
    exchangeLines: [],
    payments: [],
    settlement: { kind: "collect" },
    totals: {
      totalBefore: rupees(totalBefore),
      totalAfter: rupees(0),
      balanceDueAfter: rupees(0),
      amountPaidAfter: rupees(800),
    },
    ...fields,
  };
  return plain(returnSlipFor({ ...context, ...context.view, record }));
}

test.each([
  ["no discount", goodsRow(1, piece(1150), INCLUDED), 1150, "1,000", "150"],
  ["a line discount", goodsRow(1, piece(1150), { ...INCLUDED, discount: rupees(230) }), 920, "800", "120"],
  ["an order discount", goodsRow(1, piece(1150, 2), INCLUDED), 1840, "800", "120"],
  ["an order discount and tax on top", goodsRow(1, piece(1000, 2), onTop(15)), 1840, "800", "120"],
])("the credit note reverses the tax that was charged, with %s", (_name, sold, totalBefore, excl, taxReversed) => {
  const later = { ...entry, id: "later", returnedAt: minute(9) };
  // Before the visit has reached this till, after it, and after another visit.
  for (const returns of [[], [entry], [entry, later]]) {
    expect(slipOf([{ ...sold, returns }], totalBefore).creditNote).toEqual({ excl, taxReversed });
  }
});

test("a refund through two receipts has a row for each", () => {
  const payments = [
    refund("a", 100, "x", { method: "cash", paymentNumber: 8 }),
    refund("b", 200, "y", { method: "card", paymentNumber: 9 }),
  ];
  const slip = slipOf([goodsRow(1, piece(300))], 300, {
    payments,
    settlement: { kind: "refund", amount: rupees(300) },
  });
  expect(slip.money).toEqual([
    { label: "Paid before", value: "1,100" },
    { label: "Refunded", value: "300", strong: true },
    { label: "Cash", value: "100", note: ["T1-0008"] },
    { label: "Card", value: "200", note: ["T1-0009"] },
    { label: "Balance due", value: "0", strong: true },
  ]);
  expect([slip.creditNote, slip.comingBack]).toEqual([
    undefined,
    [{ name: "Lawn", details: ["1 × 300", "Other reason", "Back in stock"], amount: "300" }],
  ]);
});

test("an even exchange names what it replaces, and its new piece does not count as sold before", () => {
  const exchanged = { ...entry, exchangeForOrderDetailId: "g2" };
  const slip = slipOf(
    [goodsRow(1, piece(1150), { ...INCLUDED, returns: [exchanged] }), goodsRow(2, piece(1150), INCLUDED)],
    1150,
    {
      exchangeLines: [{ returnEntryIds: ["e"], goodsLine: piece(1150), unitAmount: rupees(1150) }],
      settlement: { kind: "even" },
    },
  );
  expect(slip.goingOut[0]?.details).toEqual(["1 × 1,150", "In exchange for Lawn"]);
  expect([slip.money[1], slip.creditNote?.taxReversed]).toEqual([{ label: "Even exchange", value: "0" }, "150"]);
});

test.each([
  ["of a VAT credit note", AE, INCLUDED, { name: "Al Noor", strn: "100234", address: "Deira" }],
  ["of an untaxed piece", AE, {}, undefined],
  ["in Pakistan", {}, INCLUDED, undefined],
])("a slip names the business buyer only where required: a slip %s", (_name, brand, tax, buyer) => {
  const sale = { brand, businessBuyer: { name: " Al Noor ", strn: "100234 " }, buyerAddress: " Deira" };
  expect(slipOf([goodsRow(1, piece(1150), tax)], 1150, {}, sale).heading.buyer).toEqual(buyer);
});

test("the FBR block is that of the visit's own credit, and names the invoice that it corrects", () => {
  const record = (id: string, at: number, fields: Partial<FiscalInvoice>) =>
    sample("fiscal_invoices", { id, kind: "credit", issuedAt: minute(at), attempts: [], ...fields });
  const accepted = (fbrInvoiceNumber: string): FiscalInvoice["attempts"] => [
    { at: minute(6), channel: "ims_local", outcome: "accepted", fbrInvoiceNumber },
  ];
  const sold = record("U1", 0, { kind: "sale", paymentId: "x", attempts: accepted("FBR-1") });
  const credit = record("U2", 5, { paymentId: "a", refUsin: "U1" });
  const ofLaterVisit = record("U3", 9, { paymentId: "b", refUsin: "U1" });
  const blockOf = (...fiscalRecords: FiscalInvoice[]) =>
    slipOf([goodsRow(1, piece(300))], 300, { payments: [refund("a", 300, "x")] }, { fiscalRecords }).fiscal;

  expect(blockOf(sold, { ...credit, attempts: accepted("FBR-2") }, ofLaterVisit)).toMatchObject({
    kind: "credit",
    usin: "U2",
    standing: { state: "accepted", fbrNumber: { value: "FBR-2" } },
    refs: ["FBR-1"],
  });
  expect(blockOf(credit)).toMatchObject({ standing: { state: "offline" }, refs: ["U1"] });
  expect(blockOf(sold, ofLaterVisit)).toBeUndefined();
});

test("a refund without a ticket names its approver and no sale", () => {
  const facts = {
    referenceNumber: "U-1",
    occurredAt: minute(0),
    recordedByName: "Sara",
    approverName: "Tariq",
    reason: "too_big",
  };
  const refunded = {
    ...facts,
    goods: piece(300),
    disposition: "damaged",
    amount: rupees(300),
    method: "cash",
  } as const;
  const [slip] = plain(composeUnlinkedRefundSlip({ ...contextOf({ garments: [] }), refund: refunded })).documents;
  expect(slip).toMatchObject({
    heading: { approvedBy: "Tariq", recordedAt: expect.stringContaining("2026/05/04") },
    money: [{ value: "300", note: ["Cash"] }],
  });
  expect(slip).not.toHaveProperty("code");
});

test("a design sheet carries a large Persian picture whole, and each code once", () => {
  const svg = `<svg>${"تپه".repeat(100_000)}</svg>`;
  const { documents } = composeTappeDesign({
    ...contextOf({ garments: [] }),
    svg,
    codes: ["101", "202", "101"],
    now: minute(0),
  });
  expect(documents).toMatchObject([
    { codes: ["101", "202"], imageDataUrl: `data:image/svg+xml;base64,${Buffer.from(svg).toString("base64")}` },
  ]);
});
