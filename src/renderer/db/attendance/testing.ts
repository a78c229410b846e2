/*
 * Sets up a small branch for attendance tests, with an in-memory database, a fixed clock and short
 * ways to add people and punches. Times are written as Tehran wall time and stored in UTC.
 * `openClock` has to be called within a running test, because it registers its cleanup there.
 */
import { firstValueFrom } from "rxjs";
import { onTestFinished, vi } from "vitest";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { PunchKind } from "#shared/constants/attendance.ts";
import type { UserRole } from "#shared/constants/roles.ts";
import { clockBoard$ } from "#ui/db/attendance/board.ts";
import { asUserId, newId } from "#ui/db/ids.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";

export const BRANCH = { brandId: "b", storeId: "s" };

/** The instant of "2026-03-10 08:00" in Tehran. */
export const tehran = (dayAndTime: string): string => new Date(`${dayAndTime.replace(" ", "T")}+03:30`).toISOString();

/**
 * The given fields are spread last, so a test can override any default.
 */
export const personWith = (fields: Partial<User> & { readonly id: string }): User =>
  documentFor("users", {
    brandId: "b",
    storeIds: ["s"],
    active: true,
    deletedAt: "",
    role: "cashier",
    name: fields.id,
    username: fields.id.toLowerCase(),
    ...fields,
  });

/**
 * The user is built here and not stored. A test must still add the person with `addPeople` before
 * `load` can find them.
 */
export const contextOf = (id: string, role: UserRole) => ({
  ...BRANCH,
  actor: { userId: asUserId(id), name: id },
  user: personWith({ id, role }),
  roleConfigs: [],
  countryCode: "IR" as const,
  serverContactAt: undefined,
});

/** A branch in Tehran with attendance on. The computer's clock is fixed at `now` until the test ends. */
export async function openClock(now: string) {
  // Without fake timers this mocks the date alone, so real timers keep running. "2026-03-10 08:00"
  // becomes 04:30 UTC.
  vi.setSystemTime(tehran(now));
  onTestFinished(() => void vi.useRealTimers());
  const today = now.slice(0, 10);
  const database = await openTillDatabase(new MemoryPort());
  await database.brands.insert(
    documentFor("brands", { id: "b", countryCode: "IR", calendarSystem: "gregorian", attendanceEnabled: true }),
  );
  await database.stores.insert(documentFor("stores", { id: "s", brandId: "b" }));
  return {
    database,
    board: (day = today) => firstValueFrom(clockBoard$(database, { ...BRANCH, today: day })),
    addPeople: async (...people: readonly Parameters<typeof personWith>[0][]) => {
      for (const person of people) await database.users.insert(personWith(person));
    },
    /** Stores punches written as "in 08:00" for today, or "in 08:00 2026-03-09". Returns their ids. */
    punch: async (userId: string, ...punches: readonly string[]) => {
      // The rows go straight into the collection, past the punch rules, so a test can also store
      // sequences that a live punch would be refused for.
      const ids: string[] = [];
      for (const text of punches) {
        // "in 08:00" has no third part, so the date falls back to `today`.
        const [kind, time, businessDate = today] = text.split(" ") as [PunchKind, string, string?];
        const at = tehran(`${businessDate} ${time}`);
        const punch = documentFor("time_punches", { id: newId(), ...BRANCH, userId, kind, at, businessDate });
        ids.push((await database.time_punches.insert(punch)).id);
      }
      return ids;
    },
  };
}

export const refusedFor = (constraint: string) => ({ primary: { code: "VALIDATION_FAILED", params: { constraint } } });
