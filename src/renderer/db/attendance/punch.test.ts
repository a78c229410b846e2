import { describe, expect, test, vi } from "vitest";
import type { WorkPattern } from "#shared/collections/work-pattern/work-pattern.schema.ts";
import type { PunchKind } from "#shared/constants/attendance.ts";
import { clockOutFor, clockOwnFromSession, clockOwnWithPassword, correctPunch } from "#ui/db/attendance/punch.ts";
import { BRANCH, contextOf, openClock, refusedFor, tehran } from "#ui/db/attendance/testing.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const HASH = "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$aGFzaA";
const ALI = contextOf("Ali", "cashier");
const MANAGER = contextOf("Mina", "store_manager");
const OWNER = contextOf("Omid", "brand_admin");

async function openShop(now = "2026-03-10 18:00") {
  const clock = await openClock(now);
  await clock.addPeople({ id: "Ali" }, { id: "Mina", role: "store_manager" });
  const { database } = clock;
  return {
    ...clock,
    own: (kind: PunchKind, serverContactAt?: string) =>
      clockOwnFromSession(database, { clientPunchId: newClientId(), kind }, { ...ALI, serverContactAt }),
    correct: (text: string, replacesPunchId?: string, userId = "Ali", context = MANAGER) => {
      const [kind, time] = text.split(" ") as [PunchKind, string];
      const input = { userId, kind, at: tehran(`2026-03-10 ${time}`), reason: " Forgot ", replacesPunchId };
      return correctPunch(database, { ...input, clientPunchId: newClientId() }, context);
    },
  };
}

describe("the board", () => {
  test("lists the branch's active people who are tracked, by their pattern in force or else by their pay", async () => {
    const { database, addPeople, board } = await openClock("2026-03-10 12:00");
    const artisan = { role: "hand_designer" } as const;
    await addPeople(
      { id: "Salaried" },
      { id: "Retired", active: false },
      { id: "Elsewhere", storeIds: ["t"] },
      { id: "Owner", role: "brand_admin", storeIds: [] },
      { id: "Excused" },
      { id: "Per piece", ...artisan },
      { id: "Asked to", ...artisan },
      { id: "From tomorrow", ...artisan },
      { id: "Withdrawn", ...artisan },
    );
    const patterns: Partial<WorkPattern>[] = [
      { userId: "Excused", from: "2026-01-01", tracksAttendance: true },
      { userId: "Excused", from: "2026-03-10", tracksAttendance: false },
      { userId: "Asked to", from: "2026-03-01", tracksAttendance: true },
      { userId: "From tomorrow", from: "2026-03-11", tracksAttendance: true },
      { userId: "Withdrawn", from: "2026-03-01", tracksAttendance: true, cancelledAt: tehran("2026-02-01 10:00") },
    ];
    for (const pattern of patterns) {
      await database.work_patterns.insert(
        documentFor("work_patterns", { id: newId(), brandId: "b", week: [], ...pattern }),
      );
    }
    const names = async () => (await board())?.rows.map(({ user }) => user.name);
    expect(await names()).toEqual(["Asked to", "Salaried"]);

    const attendanceSettings = { tracksSalaried: false, tracksPerPiece: true, defaultDayOff: 5 } as const;
    await database.brands.modify("b", (brand) => ({ ...brand, attendanceSettings }));
    expect(await names()).toEqual(["Asked to", "From tomorrow", "Per piece", "Withdrawn"]);
  });

  test("a day that ends clocked in shows a missing clock-out for a week, and today starts clocked out", async () => {
    const { punch, board, own } = await openShop();
    await punch("Mina", ...["04", "05", "06", "07", "08", "09", "10"].map((day) => `in 08:00 2026-03-${day}`));
    await punch("Ali", "in 08:00 2026-03-03", "in 08:00 2026-03-04", "in 08:00 2026-03-08", "out 17:00 2026-03-08");
    await punch("Ali", "in 08:00 2026-03-09");
    expect((await board())?.rows[0]).toMatchObject({
      state: { clockedIn: false },
      missing: [{ date: "2026-03-09" }, { date: "2026-03-04" }],
    });
    await expect(own("out")).rejects.toMatchObject(refusedFor("punch_turn"));
  });

  test("a clock-out that was forgotten before the holidays is still missing when the shop opens again", async () => {
    const { punch, board } = await openShop("2026-06-04 09:00");
    const workOn = (day: string) => punch("Ali", `in 08:00 ${day}`, `out 17:00 ${day}`);
    await workOn("2026-03-18");
    await punch("Ali", "in 08:00 2026-03-19");
    const missingOn = async (day: string) => (await board(day))?.rows[0]?.missing.map(({ date }) => date);
    expect(await missingOn("2026-06-04")).toEqual(["2026-03-19"]);
    for (let day = 4; day < 10; day++) await workOn(`2026-06-0${day}`);
    expect(await missingOn("2026-06-09")).toEqual(["2026-03-19"]);
    await workOn("2026-06-10");
    expect(await missingOn("2026-06-10")).toEqual([]);
  });
});

describe("a live punch", () => {
  test("belongs to the branch's day, and records how far the till's clock can be trusted", async () => {
    const { own } = await openShop("2026-03-11 00:30");
    const first = await own("in");
    expect(first).toMatchObject({ at: "2026-03-10T21:00:00.000Z", businessDate: "2026-03-11", createdById: "Ali" });
    expect(first).not.toHaveProperty("trustedAt");
    const second = await own("out", tehran("2026-03-11 00:10"));
    expect(second.trustedAt).toBe(second.at);
    expect((await own("in", tehran("2026-03-11 00:42"))).trustedAt).toBe(tehran("2026-03-11 00:42"));
  });

  test("ends a shift past midnight as two days that each run from in to out", async () => {
    const { database, punch, board, own } = await openShop("2026-03-11 01:30");
    await punch("Ali", "in 16:00 2026-03-10");
    expect((await board())?.rows[0]).toMatchObject({
      state: { clockedIn: true, since: tehran("2026-03-10 16:00") },
      missing: [],
    });
    await expect(own("in")).rejects.toMatchObject(refusedFor("punch_turn"));
    await own("out", tehran("2026-03-11 01:00"));
    const stored = await database.time_punches.find({ sort: { at: "asc" } }).exec();
    expect(stored.map(({ kind, at, businessDate, trustedAt }) => [kind, at, businessDate, trustedAt])).toEqual([
      ["in", tehran("2026-03-10 16:00"), "2026-03-10", undefined],
      ["out", "2026-03-10T20:29:59.999Z", "2026-03-10", undefined],
      ["in", tehran("2026-03-11 00:00"), "2026-03-11", undefined],
      ["out", tehran("2026-03-11 01:30"), "2026-03-11", tehran("2026-03-11 01:30")],
    ]);
    expect((await board())?.rows[0]).toMatchObject({ state: { clockedIn: false }, missing: [] });
  });

  test("ends a shift until six in the morning, however early it began; after that its clock-out was forgotten", async () => {
    const { punch, board, own } = await openShop("2026-03-11 06:00");
    await punch("Ali", "in 08:00 2026-03-10");
    expect((await board())?.rows[0]).toMatchObject({ state: { clockedIn: false }, missing: [{ date: "2026-03-10" }] });
    await expect(own("out")).rejects.toMatchObject(refusedFor("punch_turn"));
    vi.setSystemTime(tehran("2026-03-11 05:59"));
    expect((await board())?.rows[0]).toMatchObject({ state: { clockedIn: true }, missing: [] });
    expect(await own("out")).toMatchObject({ businessDate: "2026-03-11" });
  });

  test("of two presses at once, one is stored", async () => {
    const { own, database } = await openShop();
    const [, second] = await Promise.allSettled([own("in"), own("in")]);
    expect(second).toMatchObject({ reason: refusedFor("punch_turn") });
    expect(await database.time_punches.find().exec()).toHaveLength(1);
  });

  test("counts after one that another till made with its clock a little ahead", async () => {
    const { punch, own, board } = await openShop("2026-03-10 12:58");
    await punch("Ali", "in 13:00");
    expect(await own("out")).toMatchObject({ at: new Date(Date.parse(tehran("2026-03-10 13:00")) + 1).toISOString() });
    expect((await board())?.rows[0]?.state).toEqual({ clockedIn: false });
  });

  test.each(["in 18:00", "in 02:00 2026-03-11"])(
    "leaves no work behind from a clock that was ahead and recorded %s",
    async (future) => {
      const { punch, own, board } = await openShop("2026-03-10 12:00");
      await punch("Ali", future);
      expect((await board())?.rows[0]?.state).toEqual({ clockedIn: false });
      await own("in");
      vi.setSystemTime(tehran("2026-03-10 17:00"));
      await own("out");
      vi.setSystemTime(tehran("2026-03-11 08:00"));
      expect((await board("2026-03-11"))?.rows[0]).toMatchObject({ state: { clockedIn: false }, missing: [] });
    },
  );

  test("needs the person's own password, which is asked for only if they may clock here", async () => {
    const { database, addPeople, board } = await openShop();
    await addPeople({ id: "Elsewhere", storeIds: ["t"] });
    await database.user_credentials.insert(
      documentFor("user_credentials", { id: "c", userId: "Ali", passwordHash: HASH, deletedAt: "" }),
    );
    const verify = vi.fn<Required<HostAnswers>["auth:verify-approver"]>(({ password, passwordHash }) => ({
      ok: password === "right" && passwordHash === HASH,
    }));
    standInForHost({ "auth:verify-approver": verify });
    const clockIn = (userId: string, password: string) =>
      clockOwnWithPassword(
        database,
        { clientPunchId: newClientId(), userId, kind: "in", password },
        { ...BRANCH, serverContactAt: undefined },
      );
    const wrong = { ok: false, reason: "credentials" };

    await expect(clockIn("Elsewhere", "right")).rejects.toMatchObject(refusedFor("not_listed_at_branch"));
    expect(await clockIn("Ali", "")).toEqual(wrong);
    expect(await clockIn("Mina", "right")).toEqual(wrong);
    expect(verify).not.toHaveBeenCalled();
    expect(await clockIn("Ali", "wrong")).toEqual(wrong);
    expect(await clockIn("Ali", "right")).toMatchObject({ ok: true, punch: { userName: "Ali", createdById: "Ali" } });
    expect(await database.time_punches.find().exec()).toHaveLength(1);

    await database.brands.modify("b", (brand) => ({ ...brand, attendanceEnabled: undefined }));
    await expect(clockIn("Ali", "right")).rejects.toMatchObject(refusedFor("attendance_not_enabled"));
    expect(await board()).toBeNull();
  });

  test("only a manager clocks others out, and may clock themselves out too", async () => {
    const { database, punch } = await openShop();
    await punch("Ali", "in 08:00");
    await punch("Mina", "in 08:00");
    const clockOut = (userId: string, context: typeof ALI) =>
      clockOutFor(database, { clientPunchId: newClientId(), userId }, context);
    await expect(clockOut("Mina", ALI)).rejects.toMatchObject(refusedFor("attendance_not_yours"));
    expect(await clockOut("Ali", MANAGER)).toMatchObject({ kind: "out", userId: "Ali", createdById: "Mina" });
    expect(await clockOut("Mina", MANAGER)).toMatchObject({ userId: "Mina" });
  });
});

describe("a correction", () => {
  test("takes the place of the punch that it replaces, in the order of the day", async () => {
    const { punch, correct, board } = await openShop();
    const [morning, noon, afternoon] = await punch("Ali", "in 08:00", "out 12:00", "in 13:00");
    const correction = await correct("out 12:30", noon);
    expect(correction).toMatchObject({ reason: "Forgot", createdById: "Mina", replacesPunchId: noon });

    const row = (await board())?.rows[0];
    expect(row?.today.map(({ id }) => id)).toEqual([morning, correction.id, afternoon]);
    expect(row?.recent.map(({ id }) => id)).toEqual([morning, noon, correction.id, afternoon]);
    expect(row?.state).toEqual({ clockedIn: true, since: tehran("2026-03-10 13:00") });
    await expect(correct("out 12:40", noon)).rejects.toMatchObject(refusedFor("punch_correction"));
    await correct("out 12:40", correction.id);
  });

  test("of equal punches from two tills the first counts, until a manager moves it or adds what lies between", async () => {
    const { punch, correct, board } = await openShop();
    const [, first] = await punch("Ali", "in 08:00", "out 16:00", "out 17:00");
    const standing = async () => (await board())?.rows[0]?.today.map(({ kind, at }) => [kind, at]);
    const day = (...punches: readonly string[]) =>
      punches.map((text) => [text.split(" ")[0], tehran(`2026-03-10 ${text.split(" ")[1]}`)]);
    expect(await standing()).toEqual(day("in 08:00", "out 16:00"));

    const later = await correct("out 17:30", first);
    expect(await standing()).toEqual(day("in 08:00", "out 17:30"));
    await correct("out 15:00", later.id);
    expect(await standing()).toEqual(day("in 08:00", "out 15:00"));
    await correct("in 15:30");
    expect(await standing()).toEqual(day("in 08:00", "out 15:00", "in 15:30", "out 17:00"));
  });

  test("of two clock-ins in a row, the person is in since the first", async () => {
    const { punch, board } = await openShop();
    await punch("Ali", "in 08:00", "in 08:05");
    expect((await board())?.rows[0]?.state).toEqual({ clockedIn: true, since: tehran("2026-03-10 08:00") });
  });

  test.each([
    ["in the future", "out 18:01"],
    ["at the time of another punch", "out 08:00"],
    ["before the first clock-in", "out 07:00"],
    ["out of turn", "in 09:00"],
  ])("is refused %s", async (_, text) => {
    const { punch, correct } = await openShop();
    await punch("Ali", "in 08:00");
    await expect(correct(text)).rejects.toMatchObject(refusedFor("punch_correction"));
  });

  test("cannot replace a punch of another day or person", async () => {
    const { punch, correct } = await openShop();
    for (const id of [...(await punch("Ali", "in 08:00 2026-03-09")), ...(await punch("Mina", "in 08:00"))]) {
      await expect(correct("in 09:00", id)).rejects.toMatchObject(refusedFor("punch_correction"));
    }
  });

  test("cannot be made for oneself, and only head office corrects managers and people who work brand-wide", async () => {
    const { addPeople, correct } = await openShop();
    await addPeople({ id: "Nima", role: "store_manager" }, { id: "Roya", role: "master", workScope: "brand" });
    await expect(correct("in 08:00", undefined, "Mina")).rejects.toThrow("Nobody corrects their own punches.");
    await expect(correct("in 08:00", undefined, "Ali", contextOf("Sara", "cashier"))).rejects.toMatchObject(
      refusedFor("attendance_not_yours"),
    );
    for (const name of ["Nima", "Roya"]) {
      await expect(correct("in 08:00", undefined, name)).rejects.toThrow("corrected by head office");
      await correct("in 08:00", undefined, name, OWNER);
    }
  });
});
