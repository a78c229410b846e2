/*
 * Follows a wage from the stored rows that name its place, through the periods, to the shares of
 * an accrual. All cases use one cashier with a single branch, "a", and a monthly salary of 1000
 * from 1 January 2026. The last table checks the accrual by itself, because the shares must add up
 * to it.
 */
import { expect, test } from "vitest";
import { accrueSalary } from "#shared/business/pay/salary-accrual.ts";
import { HEAD_OFFICE, wagePlacePeriods } from "#shared/business/pay/wage-places.ts";
import { splitAccrualByPlace } from "#shared/business/pay/wage-shares.ts";
import type { SalaryAdjustment } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import type { WagePlace } from "#shared/collections/wage-place/wage-place.schema.ts";
import { money } from "#shared/utils/money.ts";

const START = "2026-01-01";
const SARA = { id: "sara", role: "cashier" as const, storeIds: ["a"], salaryStartDate: START };
const TERMS = { salaryAmount: money(1000, "PKR"), salaryStartDate: START, salaryChanges: [] };
const on = (today: string) => ({ today, calendarSystem: "gregorian", currencyCode: "PKR" }) as const;

/**
 * Names the person except on a brand row, which must not have one. `fields` comes last so that a
 * case can replace any default, and the cast lets malformed rows through.
 */
const row = (kind: WagePlace["kind"], from: string, fields: Partial<WagePlace> = {}) =>
  ({
    kind,
    from,
    createdAt: "2026-01-01T00:00:00Z",
    ...(kind !== "brand_choice" && { userId: "sara" }),
    ...fields,
  }) as WagePlace;
const bonus = (month: number, amount: number) =>
  ({ type: "bonus", year: 2026, month, amount: money(amount, "PKR") }) as SalaryAdjustment;

// Rows are listed out of date order on purpose, since sorting is part of what is tested. In the
// placement case 12:00+03:30 is 08:30 UTC, before 10:00 UTC, so "d" holds although its text sorts
// first.
test.each<[string, WagePlace[], string[]]>([
  ["no rows: their one branch", [], ["2026-01-01 a"]],
  [
    "the brand chooses, the person overrides it and then follows it again",
    [
      row("person_choice", "2026-04-01", { choice: "default" }),
      row("person_choice", "2026-03-01", { choice: "till" }),
      row("brand_choice", "2026-02-01", { choice: "head_office" }),
    ],
    ["2026-01-01 a", `2026-02-01 ${HEAD_OFFICE}`, "2026-03-01 a", `2026-04-01 ${HEAD_OFFICE}`],
  ],
  [
    "the earliest placement also covers the time before it, and of two on one day the later holds",
    [
      row("placement", "2026-02-10", { placementStoreId: "d", createdAt: "2026-02-10T10:00:00Z" }),
      row("placement", "2026-02-10", { placementStoreId: "c", createdAt: "2026-02-10T12:00:00+03:30" }),
      row("baseline", "2026-01-20", { placementStoreId: "b" }),
    ],
    ["2026-01-01 b", "2026-02-10 d"],
  ],
  [
    "without a single branch head office pays, whatever is chosen",
    [row("placement", START), row("person_choice", START, { choice: "till" })],
    [`2026-01-01 ${HEAD_OFFICE}`],
  ],
  [
    "cancelled rows and other people's change nothing",
    [
      row("brand_choice", "2026-02-01", { choice: "head_office", cancelledAt: "2026-01-05T00:00:00Z" }),
      row("placement", "2026-02-01", { userId: "other", placementStoreId: "b" }),
    ],
    ["2026-01-01 a"],
  ],
])("the place that pays a wage is found: %s", (_, rows, expected) => {
  expect(wagePlacePeriods(SARA, rows).map(({ from, place }) => `${from} ${place}`)).toEqual(expected);
});

// The first row belongs to someone else and is cancelled, yet it must still throw: rows are
// checked before they are filtered.
test.each([
  [row("placement", START, { userId: "other", cancelledAt: START }), "is never cancelled"],
  [row("brand_choice", START, { choice: "default" }), "A brand_choice row cannot say default."],
  [row("person_choice", START), "must carry a choice"],
  [row("person_choice", START, { choice: "till", placementStoreId: "a" }), "must not name a branch"],
])("a malformed row anywhere in the brand stops the computation: %#", (malformed, text) => {
  expect(() => wagePlacePeriods(SARA, [malformed])).toThrow(text);
});

// January has 31 days. "a" pays 10 of them, 322.58 rounded to 323, and "b" gets the other 677 plus
// the bonus of 50. February isn't over on the 27th, so "c" gets no salary yet, only the bonus of
// 7.
test("a split month loses no unit; its adjustments go to its last place, and the current month's to today's place", () => {
  const moves = [
    row("baseline", START, { placementStoreId: "a" }),
    row("placement", "2026-01-11", { placementStoreId: "b" }),
    row("placement", "2026-02-05", { placementStoreId: "c" }),
  ];
  const basis = on("2026-02-27");
  const accrual = accrueSalary(TERMS, [bonus(1, 50), bonus(2, 7)], basis);
  const shares = splitAccrualByPlace(accrual, wagePlacePeriods(SARA, moves), basis);
  expect(shares.map(({ place, total }) => [place, total.amount])).toEqual([
    ["a", 323],
    ["b", 727],
    ["c", 7],
  ]);
  // The only period starts on 2 January, which leaves the first of 31 paid days without a place.
  expect(() => splitAccrualByPlace(accrual, [{ from: "2026-01-02", place: "a" }], basis)).toThrow("cover 30 of them");
});

// A month counts from its last day, or from the leaving date if that comes first: 14 of February's
// 28 days add 500. Leaving before the start accrues nothing.
test.each([
  ["2026-01-30", undefined, 0],
  ["2026-01-31", undefined, 1000],
  ["2026-02-13", "2026-02-14", 1000],
  ["2026-02-14", "2026-02-14", 1500],
  ["2027-06-01", "2026-02-14", 1500],
  ["2027-06-01", "2025-12-31", 0],
])("on %s, with the leaving date %s, a salary of %i has accrued", (today, salaryEndDate, total) => {
  expect(accrueSalary({ ...TERMS, ...(salaryEndDate && { salaryEndDate }) }, [], on(today)).total.amount).toBe(total);
});
