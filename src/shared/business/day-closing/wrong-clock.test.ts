/*
 * Runs takenByWrongClock for one business day per row, with payments written as short receipt
 * strings. The strings become payments with a till, a number and a time, and the payments found
 * are turned back into strings in the order they come.
 */
import { expect, test } from "vitest";
import { takenByWrongClock } from "#shared/business/day-closing/wrong-clock.ts";

/** "A4@14" is the fourth payment of till A, taken when its clock showed 14 o'clock. */
function paymentOf(text: string, day: string) {
  // Without "@" a payment bears noon, so within one list only the numbers differ.
  const [receipt = "", hour = "12"] = text.split("@");
  return {
    deviceCode: receipt.slice(0, 1),
    paymentNumber: Number(receipt.slice(1)),
    paidAt: `${day}T${hour}:00:00.000Z`,
  };
}

const paymentsOf = (texts: string, day: string) =>
  texts
    .split(" ")
    .filter(Boolean)
    .map((text) => paymentOf(text, day));

const receiptsOf = (payments: ReturnType<typeof paymentsOf>) =>
  payments.map(({ deviceCode, paymentNumber }) => `${deviceCode}${paymentNumber}`).join(" ");

// Till A's clock was two days ahead on Tuesday morning, for A3, and a day behind on Friday afternoon, for A9.
test.each([
  { day: "Tuesday evening", before: "A1 A2 B8", on: "A4 B9", after: "A3", isToday: true, inDrawer: "A3" },
  { day: "Tuesday, closed late", before: "A1 A2", on: "A4", after: "A5 A3 B9", inDrawer: "A3" },
  { day: "Tuesday, if A3 was its only sale", before: "A1 B8", on: "", after: "A3", isToday: true, inDrawer: "A3" },
  { day: "Wednesday evening", before: "A2 A4", on: "A5", after: "A3", isToday: true },
  { day: "Thursday evening", before: "A4 A5 B9", on: "A3 A6 B10", after: "", isToday: true, inFigures: "A3" },
  { day: "Thursday, closed late", before: "A4 A5", on: "A3@9 A7@18 A9@14", after: "A8 A10", inFigures: "A3 A9" },
  { day: "Friday evening", before: "A6@10 A7@18 A9@14", on: "A8 A10", after: "", isToday: true, inDrawer: "A9" },
  { day: "an ordinary day", before: "A1 B8", on: "A2 B9", after: "A3 B10" },
])("$day", ({ before, on, after, isToday = false, inDrawer = "", inFigures = "" }) => {
  const found = takenByWrongClock({
    before: paymentsOf(before, "2026-03-09"),
    on: paymentsOf(on, "2026-03-10"),
    after: paymentsOf(after, "2026-03-12"),
    isToday,
  });
  // On Friday evening A9 bears an earlier time than A7, so the highest earlier number stays 7. A8
  // is then the day's own, and A9 follows it.
  expect(receiptsOf(found.inDrawer)).toBe(inDrawer);
  // On the Thursday closed late, A3 is below the earlier A5, and A9 follows A8, which was taken
  // after that night.
  expect(receiptsOf(found.inFigures)).toBe(inFigures);
});
