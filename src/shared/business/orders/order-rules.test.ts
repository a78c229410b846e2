/*
 * Checks the small rules about an order and its garments: the status they add up to, whether it
 * can be cancelled, how pieces are numbered and counted, how a trial date is printed, who amended
 * last and what reads as a bare order number. The first argument of `garment` is its detail number
 * and also ends its id, as in `g1`. A higher argument to `minute` is a later time.
 */
import { expect, test } from "vitest";
import {
  bareOrderNumber,
  countPieces,
  resolveOrderEditor,
  pieceCountOf,
  ticketPieces,
  trialDatePlacement,
} from "#shared/business/orders/order-rules.ts";
import { canCancelOrder, deriveOrderStatus, orderStatusOf } from "#shared/business/orders/order-status.ts";
import { garment, minute } from "#shared/business/testing/documents.ts";
import type { GoodsLine, ReturnEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";

// Cancelled garments are set aside before the others are compared, so they change the result only
// when nothing else is left. A status without a rule of its own, such as `with_designer`, ends as
// `in_progress`.
test.each([
  [[], "pending"],
  [["cancelled", "cancelled"], "cancelled"],
  [["delivered", "cancelled"], "delivered"],
  [["delivered", "pending"], "partially_delivered"],
  [["ready_for_delivery", "cancelled"], "ready_for_delivery"],
  [["pending", "cancelled"], "pending"],
  [["ready_for_delivery", "pending"], "in_progress"],
  [["with_designer"], "in_progress"],
] as const)("garments %j make the order %s", (statuses, status) => {
  expect(deriveOrderStatus(statuses)).toBe(status);
});

test("a delivered sale of goods can be cancelled and then shows as cancelled; delivered work cannot", () => {
  expect(canCancelOrder("retail", ["delivered"])).toBe(true);
  expect(orderStatusOf({ cancelledAt: minute(0) }, [{ status: "delivered" }])).toBe("cancelled");
  expect(canCancelOrder("mens", ["delivered", "cancelled"])).toBe(false);
  // One garment that can still be cancelled is enough.
  expect(canCancelOrder("mens", ["delivered", "pending"])).toBe(true);
});

test("pieces are numbered across the order, one for each copy of a live garment", () => {
  // Passed out of order to show that pieces follow the detail number. Garment 1 gives two pieces,
  // the cancelled one none, and 2.5 is not a number of copies, so garment 3 gives one.
  const garments = [
    garment(3, 0, { quantity: 2.5 }),
    garment(2, 0, { quantity: 2, cancelledAt: minute(0) }),
    garment(1, 0, { quantity: 2 }),
  ];
  const pieces = ticketPieces(garments);
  expect(pieces.map(({ index, orderDetailId }) => `${index} ${orderDetailId}`)).toEqual(["1 g1", "2 g1", "3 g3"]);
  expect(pieceCountOf(garments)).toBe(3);
});

test("pieces are counted with garments and goods apart, and a length of cloth is one", () => {
  const goods = (unit: string, quantity: number) => garment(1, 0, { goodsLine: { unit, quantity } as GoodsLine });
  const returns = [{ quantity: 1 } as ReturnEntry];
  // Goods: 4 pieces less 1 returned are 3, then 1 more piece, and the 3 m of cloth count as one,
  // which makes 5.
  const lines = [garment(1, 0, { quantity: 2 }), { ...goods("pcs", 4), returns }, goods("pcs", 1), goods("m", 3)];
  expect(countPieces(lines)).toEqual({ garments: 2, goods: 5 });
});

test("a trial date prints once unless garments differ in it", () => {
  const monday = { trialDate: "2026-05-04" };
  expect(trialDatePlacement([{}])).toEqual({ kind: "none" });
  // A garment without a date does not count as differing.
  expect(trialDatePlacement([monday, {}, monday])).toEqual({ kind: "once", date: "2026-05-04" });
  expect(trialDatePlacement([monday, { trialDate: "2026-05-05" }])).toEqual({ kind: "per_garment" });
});

test("the editor is the named person who amended last, or the first of them on a tie", () => {
  const by = (amendedByName: string, at: number) => ({ amendedByName, amendedAt: minute(at) });
  // Sana's equal time does not replace Bilal's, because only a later one does. The latest entry
  // has no name and is passed over.
  const garments = [by("Bilal", 2), by("Sana", 2), by("", 3)];
  expect(resolveOrderEditor({ order: by("Asif", 1), garments })).toEqual({ name: "Bilal", at: minute(2) });
  expect(resolveOrderEditor({ order: {}, garments: [] })).toBeUndefined();
});

// Leading zeros are dropped from the value, nine digits are the most that is read, and zero is no
// order number.
test.each([
  [" ۰۰۴۶ ", 46],
  ["999999999", 999_999_999],
  ["0", undefined],
  ["1234567890", undefined],
  ["T3-46", undefined],
])("%j as a bare order number is %s", (term, number) => {
  expect(bareOrderNumber(term)).toBe(number);
});
