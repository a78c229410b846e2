/*
 * Runs takenAheadAround for one business day per row, with payments written as short receipt
 * strings such as "A3". The strings are parsed into payments, and the payments found are turned
 * back into strings to compare with the row.
 */
import { expect, test } from "vitest";
import { takenAheadAround } from "#shared/business/day-closing/taken-ahead.ts";

const paymentOf = (receipt: string) => ({ deviceCode: receipt.slice(0, 1), paymentNumber: Number(receipt.slice(1)) });
const receiptOf = (payment: ReturnType<typeof paymentOf>) => `${payment.deviceCode}${payment.paymentNumber}`;

// Till A's clock was two days ahead on Tuesday morning, when it took A3.
test.each([
  { day: "Tuesday evening", before: "A1 A2 B8", on: "A4 B9", after: "A3", isToday: true, countedLater: "A3" },
  { day: "Tuesday, closed late", before: "A1 A2", on: "A4", after: "A5 A3 B9", countedLater: "A3" },
  {
    day: "Tuesday, if A3 was its only sale",
    before: "A1 A2 B8",
    on: "",
    after: "A3",
    isToday: true,
    countedLater: "A3",
  },
  { day: "Wednesday evening", before: "A2 A4", on: "A5", after: "A3", isToday: true },
  { day: "Thursday evening", before: "A4 A5 B9", on: "A3 A6 B10", after: "", isToday: true, countedHere: "A3" },
  { day: "an ordinary day", before: "A1 B8", on: "A2 B9", after: "A3 B10" },
])("$day", ({ before, on, after, isToday = false, countedHere = "", countedLater = "" }) => {
  // Splitting an empty string gives one empty piece, which would become a payment numbered 0 if
  // the filter did not drop it.
  const paymentsOf = (receipts: string) => receipts.split(" ").filter(Boolean).map(paymentOf);
  const found = takenAheadAround({ before: paymentsOf(before), on: paymentsOf(on), after: paymentsOf(after), isToday });
  expect(found.countedHere.map(receiptOf).join(" ")).toBe(countedHere);
  // On Wednesday evening A3 is below the earlier A4, so it is not reported again.
  expect(found.countedLater.map(receiptOf).join(" ")).toBe(countedLater);
});
