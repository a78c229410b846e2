import { expect, test } from "vitest";
import { parseLength, pressKey } from "#ui/features/goods/length.ts";

test.each([
  ["1.25", 2, 1.25],
  [" ۱٫۵ ", 2, 1.5],
  ["007", 2, 7],
  ["1000000", 2, 1_000_000],
  ["12", 0, 12],
])("%j at precision %i is the length %d", (text, precision, length) => {
  expect(parseLength(text, precision, "US")).toBe(length);
});

test("anything but a plain number above 0 within the precision is no length", () => {
  const texts = ["", "1.255", "1.", ".5", "1,5", "-1", "1e2", "0", "0.00", "1000000.01"];
  expect(texts.filter((text) => parseLength(text, 2, "US") !== undefined)).toEqual([]);
  expect(parseLength("12.0", 0, "US")).toBeUndefined();
});

test.each([
  ["", ".", 2, "0."],
  ["0", "5", 2, "5"],
  ["1.25", "3", 2, "1.25"],
  ["1.2", ".", 2, "1.2"],
  ["12", ".", 0, "12"],
  ["", "delete", 2, ""],
  ["۱٫", "5", 2, "1.5"],
  ["۱۲", "delete", 2, "۱"],
] as const)("the keypad turns %j with %j at precision %i into %j", (text, key, precision, after) => {
  expect(pressKey(text, key, precision)).toBe(after);
});
