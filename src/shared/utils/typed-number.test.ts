/*
 * Checks how `readNumber` turns typed text into a number or a reason for refusing it. Each table
 * row goes through `read`, which flattens the result to one cell: the number, the reason, or
 * "empty". The first two tables give every text one expected result per country, the third holds
 * texts on which three countries agree, and the last test leaves the country out.
 */
import { expect, test } from "vitest";
import type { CountryCode } from "#shared/constants/country-code.ts";
import { readNumber } from "#shared/utils/typed-number.ts";

type Rules = Omit<Parameters<typeof readNumber>[1], "country">;
/**
 * Expected cells are matched by position, so this order must stay that of the IR, PK, US and AE
 * columns.
 */
const COUNTRIES = ["IR", "PK", "US", "AE"] as const satisfies readonly CountryCode[];

/** The number, or why there is none. */
function read(text: string, country: CountryCode | undefined, rules: Rules) {
  const reading = readNumber(text, { country, ...rules });
  if (reading.kind === "value") return reading.value;
  return reading.kind === "refused" ? reading.reason : reading.kind;
}

const SIZE: Rules = { kind: "measurement" };
const GAP: Rules = { kind: "measurement", isSigned: true };
/**
 * "2 1/2" is refused here because a quantity takes no fractions, and "2." and ".5" because a point
 * at either end counts as unfinished.
 */
const METRES: Rules = { kind: "quantity", decimals: 2, max: 1000 };
/**
 * Written decimals count even when they are zeros: "2.0" has one place where none is allowed.
 */
const PIECES: Rules = { kind: "quantity", decimals: 0, min: 1, max: 8 };
const MONEY = {
  IR: { kind: "money", decimals: 0 },
  PK: { kind: "money", decimals: 0 },
  US: { kind: "money", decimals: 2 },
  AE: { kind: "money", decimals: 2 },
} as const satisfies Record<CountryCode, Rules>;

const no = "invalid";

// The slash shows the difference best. In Iran "3/8" is 3.8, elsewhere 3 ÷ 8 = 0.375. "3/125" has
// three digits after the slash, too many for a decimal there, and no whole number before it, so
// Iran refuses it.
test.each<[string, Rules, IR: unknown, PK: unknown, US: unknown, AE: unknown]>([
  ["46/5", SIZE, 46.5, no, no, no],
  ["۴۶/۵", SIZE, 46.5, no, no, no],
  ["۲/۵", METRES, 2.5, no, no, no],
  ["2,5", METRES, 2.5, 2.5, no, 2.5],
  ["41،5", SIZE, 41.5, 41.5, no, 41.5],
  ["1,250", SIZE, 1250, 1250, 1250, 1250],
  ["12,50,000", SIZE, no, 1_250_000, no, no],
  ["3/8", SIZE, 3.8, 0.375, 0.375, 0.375],
  ["3/125", SIZE, no, 0.024, 0.024, 0.024],
])("%j means %3$s in Iran, %4$s in Pakistan, %5$s in the US and %6$s in the Emirates", (text, rules, ...expected) => {
  expect(COUNTRIES.map((country) => read(text, country, rules))).toEqual(expected);
});

// "-1,250" is "negative" where a comma may group thousands, since 1,250 reads well without its
// sign. In the US and the Emirates the comma is still in the way, so the reason is "grouping".
test.each<[string, IR: unknown, PK: unknown, US: unknown, AE: unknown]>([
  ["1250", 1250, 1250, 1250, 1250],
  ["1/000/000", 1_000_000, no, no, no],
  ["1،250،000", 1_250_000, 1_250_000, "grouping", "grouping"],
  ["12,50,000", "grouping", 1_250_000, "grouping", "grouping"],
  ["1,250.00", 1250, 1250, "grouping", "grouping"],
  ["12,50", "grouping", "grouping", "grouping", "grouping"],
  ["1250/50", no, no, no, no],
  ["10.00", 10, 10, 10, 10],
  ["10.000", ...Array.from({ length: 4 }, () => "too_many_decimals")] as never,
  ["12.5", "too_many_decimals", "too_many_decimals", 12.5, 12.5],
  ["-200", ...Array.from({ length: 4 }, () => "negative")] as never,
  ["-1,250", "negative", "negative", "grouping", "grouping"],
  ["10%", no, no, no, no],
])("the amount %j means %s in Iran, %s in Pakistan, %s in the US and %s in the Emirates", (text, ...expected) => {
  expect(COUNTRIES.map((country) => read(text, country, MONEY[country]))).toEqual(expected);
});

// A signed zero must come back as plain 0, because `toBe` tells -0 from 0.
test.each<[string, Rules, unknown]>([
  ["  ", SIZE, "empty"],
  ["12.", SIZE, 12],
  ["۱۲٫۵", SIZE, 12.5],
  ["\u2066\u200E1250\u2069", SIZE, 1250],
  ["38-7/8", SIZE, 38.875],
  ["12 3/8", SIZE, 12.375],
  ["12½", SIZE, 12.5],
  ["¾", SIZE, 0.75],
  ["12 1/3", SIZE, 12.3333],
  ["2 1/2", METRES, no],
  // Unfinished, or without the space of 41 1/2.
  ["12 3/", SIZE, no],
  ["41/2", SIZE, no],
  ["12 9/8", SIZE, no],
  ["3/08", SIZE, no],
  [".", SIZE, no],
  // Two numbers, or a number with something else.
  ["12 3", SIZE, no],
  ["1250 1300", SIZE, no],
  ["1250 (2 عدد)", SIZE, no],
  ["1.2.3", SIZE, no],
  ["1/2/3", SIZE, no],
  ["1e3", SIZE, no],
  ["-1", SIZE, "negative"],
  ["-2.5", GAP, -2.5],
  ["\u2212۲٫۵", GAP, -2.5],
  ["-0", GAP, 0],
  ["-", GAP, no],
  ["--1", GAP, "negative"],
  ["9".repeat(22), SIZE, "too_large"],
  ["2.5", PIECES, "too_many_decimals"],
  ["2.0", PIECES, "too_many_decimals"],
  ["2.", METRES, no],
  [".5", METRES, no],
  ["0", PIECES, "too_small"],
  ["9", PIECES, "too_large"],
])("%j is the same everywhere but in Iran: %3$s", (text, rules, expected) => {
  // Iran is left out because its slash is a decimal sign: "41/2" would be 41.2 there.
  for (const country of ["PK", "US", "AE"] as const) expect(read(text, country, rules)).toBe(expected);
});

test("before the country is known only digits and a point are read", () => {
  // "1,250" is "invalid" and not "grouping", a reason given for money only.
  expect(["12.5", "2,5", "1,250"].map((text) => read(text, undefined, SIZE))).toEqual([12.5, no, no]);
});
