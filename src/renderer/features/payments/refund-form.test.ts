/*
 * Checks how the refund form judges an amount, on orders whose numbers can be followed by hand.
 * Both tests build an order, its garments and one receipt, derive the totals and refund targets
 * from them, spread an amount over the targets and read the result of `refundFigures`. The first
 * covers an order that is still live, the second a cancelled one, where the limit is stricter.
 */
import { expect, test } from "vitest";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { refundTargets } from "#shared/business/payments/refund-split.ts";
import { garment, minute, receipt, rupees } from "#shared/business/testing/documents.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { mostToRefund, refundFigures, spreadTotal } from "#ui/features/payments/refund-form.ts";

// The garment that counts is worth 903, and 1000 was paid with a rounding of 3. After a refund of
// 100, the 900 kept and the 3 of rounding make 903, so nothing is owed. After 101 they make 902,
// and 1 is owed again. That is still not too much, because a live order can be paid again.
test.each([
  ["settles", 100, 0],
  ["leaves a debt on", 101, 1],
])(
  "a refund that %s an order paid in rounded cash is judged with the rounding and without what was cancelled",
  (_case, refund, owedAgain) => {
    const order = documentFor("orders", { id: "order", businessLine: "mens" });
    const garments = [garment(1, 903), garment(2, 500, { status: "cancelled" })];
    const payments = [receipt("p", 1000, { cashRounding: rupees(3) })];
    const targets = refundTargets(payments);
    const view = { order, garments, payments, totals: orderTotals(order, garments, payments, "PKR") };
    expect(refundFigures(spreadTotal(refund, targets), targets, view)).toMatchObject({ owedAgain, isTooMuch: false });
  },
);

// The order keeps the 900 of its delivered garment out of the 1000 paid, so 100 is the limit and
// 101 is already refused.
test("a cancelled order gives back no more than it owes, because it could not take the money again", () => {
  const order = documentFor("orders", { id: "order", businessLine: "mens", cancelledAt: minute(1) });
  const garments = [garment(1, 900, { status: "delivered" }), garment(2, 100, { status: "cancelled" })];
  const payments = [receipt("p", 1000)];
  const targets = refundTargets(payments);
  const view = { order, garments, payments, totals: orderTotals(order, garments, payments, "PKR") };
  const isTooMuch = (amount: number) => refundFigures(spreadTotal(amount, targets), targets, view).isTooMuch;
  expect([mostToRefund(view), isTooMuch(100), isTooMuch(101)]).toEqual([rupees(100), false, true]);
});
