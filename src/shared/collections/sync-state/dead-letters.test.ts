import { expect, test } from "vitest";
import { refusalRecord, wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";

test.each([
  ["DUPLICATE", "DUPLICATE", "Taken."],
  ["A_CODE_OF_NEXT_YEAR", "VALIDATION_FAILED", "A_CODE_OF_NEXT_YEAR: Taken."],
  // A known code, but not a permanent refusal: a row with it would count as waiting and be cleared.
  ["CURRENCY_MISMATCH", "VALIDATION_FAILED", "CURRENCY_MISMATCH: Taken."],
])("a refusal with %s is kept as a refused write", (code, failureCode, failureReason) => {
  const record = refusalRecord(code, "Taken.");
  expect(record).toEqual({ failureCode, failureReason });
  expect(wasDeadLettered(record.failureCode)).toBe(true);
});

test("a long reason is cut, and not through the middle of a character", () => {
  expect(refusalRecord("DUPLICATE", "x".repeat(600)).failureReason).toBe("x".repeat(500));
  expect(refusalRecord("DUPLICATE", `${"x".repeat(499)}🧵🧵`).failureReason).toBe("x".repeat(499));
});
