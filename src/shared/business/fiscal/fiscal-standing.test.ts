/*
 * Checks that a fiscal record's standing follows from its list of attempts alone. The table puts
 * each list through both the status and the queue action looked up from it; the later tests add
 * the issue time, kind and payment ids. Times are fixed strings and the current time is passed in,
 * so no result depends on the clock.
 */
import { expect, test } from "vitest";
import {
  fbrNumberOf,
  fiscalRecordCovers,
  fiscalStatus,
  isFiscalOverdue,
  lateFbrNumberAt,
  nextFiscalAction,
} from "#shared/business/fiscal/fiscal-standing.ts";
import type { FiscalAttempt, FiscalOutcome } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";

const issuedAt = "2026-03-01T10:00:00.000Z";
const attempt = (outcome: FiscalOutcome, time: string, fbrInvoiceNumber?: string): FiscalAttempt => ({
  at: `2026-03-01T${time}Z`,
  channel: "ims_local",
  outcome,
  ...(fbrInvoiceNumber && { fbrInvoiceNumber }),
});

// The latest time decides, not the place in the list, except that an acceptance outweighs a later
// refusal.
test.each([
  ["no attempt", [], "pending", "send"],
  ["a claim without an answer", [attempt("unknown", "10:01:00.000")], "unknown", "reconcile"],
  [
    "a claim that never left the computer",
    [attempt("unknown", "10:01:00.000"), attempt("unreachable", "10:01:00.001")],
    "pending",
    "send",
  ],
  [
    "a union that put the later refusal first",
    [attempt("rejected", "10:02:00.000"), attempt("unknown", "10:01:00.000")],
    "rejected",
    "none",
  ],
  [
    "an acceptance followed by a refusal",
    [attempt("accepted", "10:01:00.000"), attempt("rejected", "10:02:00.000")],
    "accepted",
    "none",
  ],
] as const)("%s", (_, attempts, status, action) => {
  expect(fiscalStatus({ attempts })).toBe(status);
  expect(nextFiscalAction({ attempts })).toBe(action);
});

test("a record is overdue after twenty hours, unless it was accepted", () => {
  expect(isFiscalOverdue({ issuedAt, attempts: [] }, "2026-03-02T05:59:59.999Z")).toBe(false);
  // The limit is inclusive: 10:00 plus twenty hours is exactly 06:00 the next day.
  expect(isFiscalOverdue({ issuedAt, attempts: [] }, "2026-03-02T06:00:00.000Z")).toBe(true);
  const attempts = [attempt("accepted", "10:01:00.000")];
  expect(isFiscalOverdue({ issuedAt, attempts }, "2026-03-09T06:00:00.000Z")).toBe(false);
});

test("only a number that came after the receipt was printed is late, and never a credit's", () => {
  // Accepted 120,001 ms after issue, one more than the limit allows.
  const late = [attempt("unknown", "10:01:00.000"), attempt("accepted", "10:02:00.001", "77")];
  expect(fbrNumberOf({ attempts: late })).toBe("77");
  expect(lateFbrNumberAt({ kind: "sale", issuedAt, attempts: late })).toBe("2026-03-01T10:02:00.001Z");
  expect(lateFbrNumberAt({ kind: "credit", issuedAt, attempts: late })).toBeUndefined();
  // The earliest acceptance counts, although it stands last here, and exactly 120,000 ms is still
  // in time.
  const inTime = [...late, attempt("accepted", "10:02:00.000", "77")];
  expect(lateFbrNumberAt({ kind: "sale", issuedAt, attempts: inTime })).toBeUndefined();
});

test("a record covers each payment of its visit", () => {
  const record = { paymentId: "a", paymentIds: ["a", "b"] };
  expect(["a", "b", "c"].map((id) => fiscalRecordCovers(record, id))).toEqual([true, true, false]);
  // Without either id field, a record covers nothing.
  expect(fiscalRecordCovers({}, "a")).toBe(false);
});
