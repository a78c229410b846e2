import { expect, test } from "vitest";
import type { Money } from "#shared/utils/money.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { anAlert } from "#ui/features/alerts/testing.ts";
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";
import { alertAction, alertSentence, alertTime, type AlertWordingContext } from "#ui/features/alerts/wording.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const context: AlertWordingContext = {
  t: stringsFor("en"),
  language: "en",
  branchName: "Oak",
  calendarSystem: "gregorian",
  countryCode: "US",
  zone: tradingZoneFor("US", "America/Chicago", undefined),
  now: Date.parse("2026-03-05T03:00:00.000Z"),
};

test.each<[string, TillAlert["params"], string, string?]>([
  [
    "garments_late",
    { count: 1, oldestDays: 4 },
    "1 garment is late at Oak",
    "The oldest is 4 days past its promised day.",
  ],
  ["garments_late", {}, "0 garments are late at Oak"],
  ["trial_missed", { count: "1200" }, "1200 garments missed their trial at Oak"],
  ["day_not_closed", { businessDate: "2026-03-01" }, "03/01/2026 was not closed at Oak"],
  ["day_not_closed", { businessDate: "Monday" }, "Monday was not closed at Oak"],
  ["day_not_closed", { businessDate: "2026-13-45" }, "2026-13-45 was not closed at Oak"],
  ["cash_mismatch", { businessDate: "x", direction: "over" }, "The cash-up for x at Oak is $12.50 over"],
  ["cash_mismatch", { businessDate: "x" }, "The cash-up for x at Oak is $12.50 short"],
  [
    "payment_voided",
    { paymentNumber: "T1-7", reason: "Twice" },
    "Payment T1-7 of $12.50 was voided at Oak",
    "Reason: Twice",
  ],
  ["payment_voided", { paymentNumber: "T1-7", reason: "  " }, "Payment T1-7 of $12.50 was voided at Oak"],
  [
    "cancelled_after_payment",
    { scope: "garment", orderNumber: "T1-9", detailNumber: 2 },
    "Garment T1-9-2 was cancelled after a payment at Oak",
  ],
  ["cancelled_after_payment", { orderNumber: "T1-9" }, "Order T1-9 was cancelled after a payment at Oak"],
  ["export_ready", {}, "Alerts"],
  ["from_a_newer_head_office", {}, "Alerts"],
])("gives the sentence for %s with %j", (type, params, title, detail) => {
  const alert = anAlert({ type, params, amount: { amount: 1250, currencyCode: "USD" } });
  expect(alertSentence(alert, context)).toEqual({ title, detail });
});

test("leaves out an amount in a currency that this build does not know", () => {
  const amount = JSON.parse('{ "amount": 5, "currencyCode": "XXX" }') as Money;
  expect(alertSentence(anAlert({ type: "refund_large", amount }), context).title).toBe("A refund of  was given at Oak");
});

test.each<[Partial<TillAlert>, string | false]>([
  [{ type: "till_silent", subjectId: "this" }, "/settings/sync"],
  [{ type: "till_silent", subjectId: "another" }, false],
  [{ type: "refund_large" }, false],
  [{ type: "low_stock" }, false],
  [{ type: "refund_large", subjectId: "o1" }, "/orders/o1"],
  [{ type: "cash_mismatch" }, "/day-closing"],
  [{ type: "cash_mismatch", params: { businessDate: "2026-03-01" } }, "/day-closing?view=2026-03-01"],
  [{ type: "day_not_closed", params: { businessDate: "2026-03-01" } }, "/day-closing?view=2026-03-01"],
  [{ type: "garments_late" }, "/garments?view=overdue"],
  [{ type: "trial_missed" }, "/trials?view=missed"],
])("links %j to %s", (fields, href) => {
  expect(alertAction(anAlert(fields), "this", context.t)?.href ?? false).toBe(href);
});

test.each([
  [-90, "just now"],
  [59, "just now"],
  [60, "1 min ago"],
  [3599, "59 min ago"],
  [3600, "1 hour ago"],
  [86_399, "23 hours ago"],
  [86_400, "yesterday"],
  [172_799, "yesterday"],
  // It is still the evening before in Chicago.
  [172_800, "03/02/2026"],
])("%d seconds ago is %s", (seconds, text) => {
  expect(alertTime(new Date(context.now - seconds * 1000).toISOString(), context)).toBe(text);
});
