/*
 * Pins which isolate characters wrap a value, and that empty values vanish.
 */
import { expect, it } from "vitest";
import { hasStrongDirectionalCharacter, isolateForDisplay, joinRowValues } from "#shared/utils/bidi.ts";

it("isolates every value and leaves the separator outside the isolates", () => {
  expect(isolateForDisplay("")).toBe("");
  expect(isolateForDisplay("123", true)).toBe("\u2067123\u2069");
  // The letters of the unit decide the direction, so the right-to-left fallback is not used.
  expect(isolateForDisplay("۱۲ متر", true)).toBe("\u2068۱۲ متر\u2069");
  expect(joinRowValues(["T3", "", "آستر"])).toBe("\u2068T3\u2069 + \u2068آستر\u2069");
  expect(["۱۲", "٤٥", "12%", "ہ"].map(hasStrongDirectionalCharacter)).toEqual([false, false, false, true]);
});
