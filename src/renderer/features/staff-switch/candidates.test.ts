/*
 * Checks who is offered the till and in which order, by reading the first value of
 * `switchCandidates$` from an in-memory database. The first test covers the filter by role, branch
 * and active state, and the sorting by name. The second covers the order by arrival and the
 * missing clocks when attendance is turned off.
 */
import { firstValueFrom } from "rxjs";
import { expect, test } from "vitest";
import type { User } from "#shared/collections/user/user.schema.ts";
import { BRANCH, openClock } from "#ui/db/attendance/testing.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { switchCandidates$ } from "#ui/features/staff-switch/candidates.ts";

test("the till is offered to the counter's own people and to head office, and to nobody else", async () => {
  const database = await openTillDatabase(new MemoryPort());
  await database.brands.insert(documentFor("brands", { id: "b" }));
  await database.stores.insert(documentFor("stores", { id: "s", name: "Bazaar", brandId: "b" }));
  const people: readonly (Partial<User> & { readonly name: string })[] = [
    { name: "هما", role: "cashier" },
    { name: "وحید", role: "store_manager" },
    { name: "Omid", role: "brand_admin", storeIds: [] },
    { name: "Sent away", role: "cashier", active: false },
    { name: "Elsewhere", role: "cashier", storeIds: ["t"] },
    { name: "Cutter", role: "master" },
    { name: "Support", role: "platform_admin" },
  ];
  for (const fields of people) {
    const member = { brandId: "b", storeIds: ["s"], active: true, deletedAt: "" };
    // `fields` is spread last, so a person's own values win over the defaults: Omid ends up with
    // no stores at all and is still expected under head office.
    await database.users.insert(documentFor("users", { ...member, id: fields.name, username: fields.name, ...fields }));
  }
  const candidates = await firstValueFrom(switchCandidates$(database, { brandId: "b", storeId: "s", language: "fa" }));
  // The Persian alphabet has و before ه, while plain code point order would put هما first, so this
  // fails if the language is not used for sorting.
  expect(candidates?.branch.map(({ name }) => name)).toEqual(["وحید", "هما"]);
  expect(candidates?.headOffice.map(({ name }) => name)).toEqual(["Omid"]);
});

test("those who are clocked in come first, the earliest first; with attendance off nobody has a clock", async () => {
  const { database, addPeople, punch } = await openClock("2026-03-10 12:00");
  await addPeople({ id: "Ava" }, { id: "Cyrus" }, { id: "Bita" }, { id: "Dara" }, { id: "Zal" });
  // Ava has left again and counts as out, so she is sorted by name beside Cyrus, behind those who
  // are in.
  await punch("Ava", "in 07:00", "out 08:00");
  await punch("Bita", "in 09:10");
  await punch("Zal", "in 08:55");
  // Dara and Zal arrived at the same minute. The tie keeps the order by name, although Zal was
  // punched in first.
  await punch("Dara", "in 08:55");
  const branch = async () => (await firstValueFrom(switchCandidates$(database, { ...BRANCH, language: "en" })))?.branch;
  expect((await branch())?.map(({ name }) => name)).toEqual(["Dara", "Zal", "Bita", "Ava", "Cyrus"]);
  // Cyrus has no punches and still has a clock that says he is out, which differs from having no
  // clock.
  expect((await branch())?.at(-1)?.clock).toEqual({ clockedIn: false });

  await database.brands.modify("b", (brand) => ({ ...brand, attendanceEnabled: false }));
  expect((await branch())?.filter(({ clock }) => clock)).toEqual([]);
});
