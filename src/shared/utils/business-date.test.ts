/*
 * Checks the conversion between instants and business days, with cases chosen around clock
 * changes, leap years and invalid input. The zones are built once at the top and shared by several
 * tests. Expected instants are literals in UTC, so they depend neither on the code under test nor
 * on the machine's own zone.
 */
import { expect, test } from "vitest";
import {
  businessDateInZone,
  businessDateRangeInZone,
  businessDateSpan,
  instantAtTimeOfDayInZone,
  trialDateProblem,
} from "#shared/utils/business-date.ts";
import { brandTradingZone, ianaWallClock, storeTradingZone, type TradingZone } from "#shared/utils/trading-zone.ts";

const TEHRAN = brandTradingZone({ countryCode: "IR" });
const KARACHI = brandTradingZone({ countryCode: "PK" });
/**
 * The expected bounds lie at UTC+4, so the `timeZone` given here must have no effect for this
 * country.
 */
const DUBAI = brandTradingZone({ countryCode: "AE", timeZone: "America/Denver" });
const NEW_YORK = brandTradingZone({ countryCode: "US", timeZone: "America/New_York" });
/**
 * The store's zone takes precedence over the brand's.
 */
const PHOENIX = storeTradingZone({ countryCode: "US", timeZone: "America/New_York" }, { timeZone: "America/Phoenix" });
const HAVANA: TradingZone = { kind: "iana", name: "America/Havana" };

// In New York the change on 8 March moves the offset from -5 to -4 hours, so midnight is 05:00Z on
// that day and 04:00Z on the next, 23 hours later.
test.each([
  ["Tehran", TEHRAN, "2026-03-21", "2026-03-20T20:30:00.000Z", "2026-03-21T20:30:00.000Z"],
  ["Karachi", KARACHI, "2024-02-29", "2024-02-28T19:00:00.000Z", "2024-02-29T19:00:00.000Z"],
  ["Dubai", DUBAI, "2026-01-01", "2025-12-31T20:00:00.000Z", "2026-01-01T20:00:00.000Z"],
  ["New York, a day of 23 hours", NEW_YORK, "2026-03-08", "2026-03-08T05:00:00.000Z", "2026-03-09T04:00:00.000Z"],
  ["New York, a day of 25 hours", NEW_YORK, "2026-11-01", "2026-11-01T04:00:00.000Z", "2026-11-02T05:00:00.000Z"],
  ["Phoenix keeps its clocks", PHOENIX, "2026-03-08", "2026-03-08T07:00:00.000Z", "2026-03-09T07:00:00.000Z"],
  ["Havana, a day that begins at one", HAVANA, "2026-03-08", "2026-03-08T05:00:00.000Z", "2026-03-09T04:00:00.000Z"],
])("%s: a day holds exactly the instants between its bounds", (_, zone, date, from, to) => {
  expect(businessDateRangeInZone(date, zone)).toEqual({ from, to });
  expect(businessDateInZone(from, zone)).toBe(date);
  expect(businessDateInZone(new Date(Date.parse(to) - 1).toISOString(), zone)).toBe(date);
  expect(businessDateInZone(to, zone) > date).toBe(true);
  expect(businessDateInZone(new Date(Date.parse(from) - 1).toISOString(), zone) < date).toBe(true);
});

test("the wall clock skips the hour lost to daylight saving", () => {
  // 07:00Z is 02:00 at UTC-5, the moment at which the clocks jump to 03:00.
  const change = Date.parse("2026-03-08T07:00:00Z");
  expect(ianaWallClock(change - 1, "America/New_York")).toEqual({ hour: 1, minute: 59 });
  expect(ianaWallClock(change, "America/New_York")).toEqual({ hour: 3, minute: 0 });
});

// Both ends count, so a day to itself is 1. `toBe` compares with `Object.is`, by which NaN equals
// NaN.
test.each([
  ["2026-03-08", "2026-03-08", 1],
  ["2026-01-01", "2026-12-31", 365],
  ["2024-01-01", "2024-12-31", 366],
  ["2026-03-10", "2026-03-08", -1],
  ["2026-02-01", "2026-02-30", Number.NaN],
  ["", "2026-03-08", Number.NaN],
])("from %s to %s are %d days", (from, to, days) => {
  expect(businessDateSpan(from, to)).toBe(days);
});

// Without a promised day there is nothing to be late for.
test("a trial is allowed up to the promised day", () => {
  expect(trialDateProblem("2026-05-02", "2026-05-02")).toBeUndefined();
  expect(trialDateProblem("2026-05-03", "2026-05-02")).toBe("after_ready");
  expect(trialDateProblem("2026-05-03")).toBeUndefined();
});

// 01:30 on 1 November happens at 05:30Z and again at 06:30Z; the first is expected.
test.each([
  ["2026-03-10", "00:15", "IR", "2026-03-09T20:45:00.000Z"],
  ["2026-03-08", "03:30", "US", "2026-03-08T07:30:00.000Z"],
  // Skipped when the clocks go forward, and passed twice when they go back.
  ["2026-03-08", "02:30", "US", undefined],
  ["2026-11-01", "01:30", "US", "2026-11-01T05:30:00.000Z"],
  ["2026-03-10", "24:00", "IR", undefined],
  ["2026-02-30", "08:00", "US", undefined],
] as const)("%s at %s in %s is the instant %s", (date, time, country, instant) => {
  expect(instantAtTimeOfDayInZone(date, time, brandTradingZone({ countryCode: country }))).toBe(instant);
});
