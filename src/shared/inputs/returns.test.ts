/*
 * Checks the schemas for returns, for refunds without a sale and for the query that lists returns.
 * One complete, valid visit is built from small constants; the refusal cases replace some of its
 * fields and expect the exact list of issues. The constants refer to each other by id, so changing
 * one id can break the visit for every case.
 */
import { expect, test } from "vitest";
import { createReturnSchema, createUnlinkedRefundSchema, listReturnsSchema } from "#shared/inputs/returns.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";

const money = (amount: number) => ({ amount, currencyCode: "AED" });
/**
 * This reason needs no note; the case with "other" and a blank note shows when one is due.
 */
const line = { orderDetailId: "g1", entryId: "e1", quantity: 1.25, reason: "too_big", disposition: "restock" };
/**
 * The spaces around the title matter: the accepted visit must come back with them, as these texts
 * are not trimmed.
 */
const goodsLine = {
  variantId: "v1",
  productId: "p1",
  title: " Scarf ",
  sku: "S-1",
  unit: "pcs",
  quantityPrecision: 0,
  quantity: 1,
  unitPrice: money(0),
  tracked: true,
};
/**
 * Its entry id must match that of the returned line, or the visit would be refused as
 * unknown_entry.
 */
const exchange = { clientOrderDetailId: "g2", returnEntryIds: ["e1"], goodsLine };
/**
 * A refund names the payment it pays back. Changing only the type to "payment" makes that same
 * field forbidden.
 */
const refund = {
  clientPaymentId: "p1",
  paymentNumber: 7,
  type: "refund",
  method: "cash",
  amount: money(500),
  refundsPaymentId: "p0",
};
const visit = {
  clientReturnId: "r1",
  orderId: "o1",
  recordedById: "u1",
  lines: [line],
  exchangeLines: [exchange],
  payments: [refund],
};

test("accepts a return, and drops undeclared fields", () => {
  // The blank override reason must vanish altogether; a leftover key with undefined would fail the
  // strict comparison.
  expect(outcomeOf(createReturnSchema, { ...visit, other: 1, windowOverrideReason: " " })).toStrictEqual(visit);
});

// Each row lists only the fields it replaces. The row with 51 lines numbers its entries from e0 to
// e50, so e1 is still among them and the exchange adds no issue of its own.
test.each([
  [
    "no lines and no list of payments",
    { lines: [], exchangeLines: [], payments: undefined },
    ["lines: too_small", "payments: invalid_type"],
  ],
  ["one entry on two lines", { lines: [line, line] }, ["lines.0.entryId: duplicate", "lines.1.entryId: duplicate"]],
  ["another reason left blank", { lines: [{ ...line, reason: "other", note: " " }] }, ["lines.0.note: note_required"]],
  [
    "an undeclared key in its goods",
    { exchangeLines: [{ ...exchange, goodsLine: { ...goodsLine, movementId: "m" } }] },
    ["exchangeLines.0.goodsLine: unrecognized_keys"],
  ],
  [
    "an approver without a name",
    {
      exchangeLines: [
        { ...exchange, goodsLine: { ...goodsLine, overrideApprovedById: "u2", overrideReason: "count_wrong" } },
      ],
    },
    ["exchangeLines.0.goodsLine.overrideApprovedById: override_incomplete"],
  ],
  [
    "entries that no line or another exchange has",
    {
      exchangeLines: [
        { ...exchange, returnEntryIds: ["e1", "e9"] },
        { ...exchange, clientOrderDetailId: "g3" },
      ],
    },
    [
      "exchangeLines.0.returnEntryIds.0: duplicate",
      "exchangeLines.0.returnEntryIds.1: unknown_entry",
      "exchangeLines.1.returnEntryIds.0: duplicate",
    ],
  ],
  [
    "receipts that don't fit their payments",
    {
      payments: [
        { ...refund, refundsPaymentId: undefined },
        { ...refund, clientPaymentId: "p2", type: "payment" },
      ],
    },
    [
      "payments.0.refundsPaymentId: required",
      "payments.1.refundsPaymentId: not_allowed",
      "payments.0.paymentNumber: duplicate",
      "payments.1.paymentNumber: duplicate",
    ],
  ],
  [
    "an approver but no reason",
    { windowOverrideReason: " ", windowOverrideApproverId: "u2" },
    ["windowOverrideReason: override_pair"],
  ],
  [
    "a reason but no approver, on too many lines",
    {
      lines: Array.from({ length: 51 }, (_, index) => ({ ...line, entryId: `e${index}` })),
      windowOverrideReason: "Was abroad",
    },
    ["lines: too_big", "windowOverrideApproverId: override_pair"],
  ],
])("refuses a return with %s", (_, fields, issues) => {
  // The row is spread last so that it wins, even where it sets a field to undefined.
  expect(outcomeOf(createReturnSchema, { ...visit, ...fields })).toEqual(issues);
});

test("refuses a refund of 0 for goods without a sale", () => {
  // Drops the two ids that tie goods to an order and keeps quantity, reason and disposition.
  const { orderDetailId: _, entryId: __, ...goods } = line;
  const request = {
    clientRefundId: "r1",
    recordedById: "u1",
    approverId: "u2",
    variantId: "v1",
    method: "cash",
    ...goods,
  };
  // A price of 0 is fine for exchanged goods but not here, where it is the money paid back.
  expect(outcomeOf(createUnlinkedRefundSchema, { ...request, unitPrice: money(0) })).toEqual([
    "unitPrice: Amount must be more than zero.",
  ]);
  expect(outcomeOf(createUnlinkedRefundSchema, { ...request, unitPrice: money(1), reason: "other" })).toEqual([
    "note: note_required",
  ]);
});

test("reads a query's text", () => {
  // Query values arrive as text, and the schema turns them into a number and a boolean.
  expect(outcomeOf(listReturnsSchema, { limit: "200", windowOverride: "true" })).toStrictEqual({
    limit: 200,
    windowOverride: true,
  });
  // The issue falls on the end date, although either date could be the wrong one.
  expect(outcomeOf(listReturnsSchema, { from: "2026-03-05", to: "2026-03-01" })).toEqual(["to: before_from"]);
});
