import { expect, test } from "vitest";
import type { Holiday } from "#shared/collections/holiday/holiday.schema.ts";
import { activeLeaveTypes, countLeave, type LeaveMarkInput, recordLeaveMark } from "#ui/db/attendance/leave.ts";
import { contextOf, openClock, refusedFor, tehran } from "#ui/db/attendance/testing.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

const MANAGER = contextOf("Mina", "store_manager");

async function openShop() {
  const { database, addPeople } = await openClock("2026-03-10 12:00");
  await addPeople(
    { id: "Ali" },
    { id: "Mina", role: "store_manager" },
    { id: "Two branches", storeIds: ["s", "t"] },
    { id: "Retired", active: false },
  );
  for (const [name, pay, active] of [
    ["Yearly", "paid", true],
    ["Sick", "ask", true],
    ["Old", "paid", false],
  ] as const) {
    await database.leave_types.insert(documentFor("leave_types", { id: name, brandId: "b", name, pay, active }));
  }
  const usual = { userId: "Ali", from: "2026-03-03", portion: "whole", leaveTypeId: "Yearly" } as const;
  const mark = (input: Partial<LeaveMarkInput> = {}) =>
    recordLeaveMark(database, { clientLeaveMarkId: newClientId(), ...usual, ...input }, MANAGER);
  return { database, mark };
}

test("a mark keeps the names and the pay that it was given", async () => {
  const { database, mark } = await openShop();
  expect((await activeLeaveTypes(database, "b")).map(({ name }) => name)).toEqual(["Sick", "Yearly"]);
  const plain = await mark({ note: "  " });
  expect(plain).toMatchObject({ to: "2026-03-03", paid: true, leaveTypeName: "Yearly", createdById: "Mina" });
  expect(plain).not.toHaveProperty("note");
  expect(await mark({ from: "2026-03-04", portion: "half", paid: false, note: " Dentist " })).toMatchObject({
    paid: false,
    portion: "half",
    note: "Dentist",
  });
});

test.each<[string, Partial<LeaveMarkInput>]>([
  ["attendance_not_yours", { userId: "Mina" }],
  ["attendance_not_yours", { userId: "Two branches" }],
  ["attendance_not_yours", { userId: "Retired" }],
  ["leave_type_inactive", { leaveTypeId: "Old" }],
  ["leave_range", { to: "2026-03-02" }],
  ["leave_range", { to: "2026-03-04", portion: "half" }],
  ["required_for_type", { leaveTypeId: "Sick" }],
])("refuses with %s: %o", async (constraint, input) => {
  await expect((await openShop()).mark(input)).rejects.toMatchObject(refusedFor(constraint));
});

test("a mark may not share a day with another, unless that was cancelled", async () => {
  const { database, mark } = await openShop();
  const { id } = await mark({ from: "2026-03-03", to: "2026-03-05" });
  await expect(mark({ from: "2026-03-01", to: "2026-03-03" })).rejects.toMatchObject(refusedFor("overlaps_leave"));
  await expect(mark({ from: "2026-03-05" })).rejects.toMatchObject(refusedFor("overlaps_leave"));
  await database.leave_marks.modify(id, (stored) => ({ ...stored, cancelledAt: tehran("2026-03-09 10:00") }));
  await mark({ from: "2026-03-01", to: "2026-03-03" });
});

test("holidays as the brand has changed them, closed days and days off are not counted", async () => {
  const { database } = await openShop();
  const on = (day: string) => ({ from: `2026-03-${day}`, to: `2026-03-${day}` });
  const country = { kind: "country", countryCode: "IR" } as const;
  const change = { kind: "brand_change", brandId: "b" } as const;
  const closed = { kind: "closed_day", brandId: "b" } as const;
  const holidays: Partial<Holiday>[] = [
    { ...country, ...on("02"), name: "Abroad", countryCode: "PK" },
    { ...country, ...on("03"), name: "Worked through", id: "removed" },
    { ...change, countryHolidayId: "removed", change: "remove" },
    { ...country, ...on("04"), name: "Moved", id: "moved" },
    { ...change, ...on("06"), countryHolidayId: "moved", change: "edit", name: "Our own" },
    { ...country, ...on("07"), name: "Restored", id: "restored" },
    { ...change, countryHolidayId: "restored", change: "remove", deletedAt: tehran("2026-02-01 10:00") },
    { ...closed, ...on("08"), name: "Another branch", storeId: "t" },
    { ...closed, from: "2026-03-09", to: "2026-03-10", name: "Painting", storeId: "s" },
  ];
  for (const fields of holidays) {
    await database.holidays.insert(documentFor("holidays", { id: newId(), deletedAt: "", ...fields }));
  }
  // Fridays are off: the 6th and the 13th, but not 27 February, before the pattern began.
  const week = ([1, 2, 3, 4, 6, 7] as const).map((weekday) => ({ weekday, start: "08:00", end: "17:00" }));
  await database.work_patterns.insert(
    documentFor("work_patterns", { id: "p", brandId: "b", userId: "Ali", from: "2026-03-01", week }),
  );

  const range = { userId: "Ali", from: "2026-02-27", to: "2026-03-13", portion: "whole" } as const;
  expect(await countLeave(database, range, MANAGER)).toEqual({
    days: 10,
    uncounted: [
      { date: "2026-03-06", reason: "holiday", name: "Our own" },
      { date: "2026-03-07", reason: "holiday", name: "Restored" },
      { date: "2026-03-09", reason: "holiday", name: "Painting" },
      { date: "2026-03-10", reason: "holiday", name: "Painting" },
      { date: "2026-03-13", reason: "day_off" },
    ],
  });
  expect((await countLeave(database, { ...range, ...on("05"), portion: "half" }, MANAGER)).days).toBe(0.5);
});
