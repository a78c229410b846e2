/*
 * Checks how a failed push is recorded in the outbox and which failures may pass with time.
 */
import { expect, test } from "vitest";
import { failureRecord, isTemporary, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";

// Whatever code comes in, the stored one must give back `isRefused` through `wasDeadLettered`. A
// code that would contradict it is moved into the reason, so it is not lost.
test.each([
  ["DUPLICATE", true, "DUPLICATE", "Taken."],
  // Permanent, but a row with this code counts as waiting.
  ["CURRENCY_MISMATCH", true, "VALIDATION_FAILED", "CURRENCY_MISMATCH: Taken."],
  ["TIMEOUT", false, "TIMEOUT", "Taken."],
  ["A_CODE_OF_NEXT_YEAR", false, undefined, "A_CODE_OF_NEXT_YEAR: Taken."],
  // The whole request was refused with it, and not this document.
  ["DUPLICATE", false, undefined, "DUPLICATE: Taken."],
])("the row of a failure with %s counts as refused: %s", (code, isRefused, failureCode, failureReason) => {
  const record = failureRecord(code, "Taken.", isRefused);
  expect(record).toEqual({ failureCode, failureReason });
  expect(wasDeadLettered(record.failureCode)).toBe(isRefused);
});

test.each([
  ["RATE_LIMITED", true],
  ["INTERNAL_ERROR", true],
  ["A_CODE_OF_NEXT_YEAR", true],
  ["IMMUTABLE_FIELD", false],
  ["SCHEMA_REJECTED", false],
])("a refusal with %s may be over later: %s", (code, expected) => {
  expect(isTemporary(code)).toBe(expected);
});

// The limit is 500 UTF-16 units and the emoji takes two: after 499 x's it would end at 501, so it
// is dropped whole.
test("a long reason is cut, and not through the middle of a character", () => {
  expect(failureRecord("DUPLICATE", "x".repeat(600), true).failureReason).toBe("x".repeat(500));
  expect(failureRecord("DUPLICATE", `${"x".repeat(499)}🧵🧵`, true).failureReason).toBe("x".repeat(499));
});
