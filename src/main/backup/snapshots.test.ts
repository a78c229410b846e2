/*
 * Runs snapshots and restores on real folders, from the startup tasks to the requests a page
 * sends. `createTerminal` holds one user-data folder, and its `start` puts a fresh host on it, so
 * only the disk and the shared record carry over from one start to the next. The database is one
 * file with a word in it, which tells whose copy a folder is. Date, app version, free space and
 * the page's reports are set per start. The mocked `node:fs/promises` can stop answering after a
 * number of calls, which imitates a power cut.
 */
import { cpSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { type DatabaseState, isSoundCopy } from "#bridge/backup.ts";
import { startBackupHost } from "#main/backup/testing.ts";

/** After so many steps on the disk nothing happens any more, as if the plug had been pulled. */
const power = vi.hoisted(() => ({ steps: Infinity }));
// Vitest runs this factory before the file's own constants exist, which is why `power` is hoisted
// too. Only the promise API is cut off: the helpers below use the synchronous `node:fs`, so they
// still work while the power is out.
vi.mock("node:fs/promises", async (importOriginal) => {
  const real = await importOriginal<Readonly<Record<string, unknown>>>();
  // With `steps` at 2, two calls go through and the third brings the count to -1 and gets a
  // promise that never settles. The cut-off start therefore stays stuck there even when the power
  // is back. `Infinity` does not count down.
  const whilePowered =
    (step: (...input: unknown[]) => unknown) =>
    (...input: unknown[]) =>
      power.steps-- > 0 ? step(...input) : new Promise(() => {});
  return Object.fromEntries(
    Object.entries(real).map(([name, step]) => [name, typeof step === "function" ? whilePowered(step as never) : step]),
  );
});

afterEach(() => void vi.useRealTimers());

const MB = 1024 * 1024;

/** A terminal whose database is one file that holds a word. */
function createTerminal() {
  const { userData, invoke, relaunch, setUp, backups, world, record } = startBackupHost();
  const at = (...parts: string[]) => join(userData, ...parts);
  function put(folder: string, word: string): void {
    mkdirSync(at(folder, "store"), { recursive: true });
    writeFileSync(at(folder, "store", "data"), word);
  }
  const wordIn = (folder: string) => readFileSync(at(folder, "store", "data"), "utf8");
  const list = async () => (await invoke("backup:get-state")).snapshots;
  return {
    userData,
    at,
    put,
    invoke,
    // A second host on the same folder, so a request can be made with little free space without a
    // new start.
    invokeWith: (free: number) => startBackupHost({ userData, freeBytes: async () => free }).invoke,
    relaunch,
    setUp,
    world,
    whenIdle: backups.writer.whenIdle,
    list,
    store: (word: string) => put("session/IndexedDB", word),
    stored: () => wordIn("session/IndexedDB"),
    kept: async () => (await list()).map(({ id, reason }) => `${reason}: ${wordIn(`snapshots/${id}/IndexedDB`)}`),
    /** A page then says how it finds the database, unless it never gets that far. */
    start: async (
      local: string,
      appVersion = "1.0.0",
      free = Infinity,
      databases: readonly DatabaseState[] = ["whole"],
    ) => {
      // Only `Date` is faked, so timers such as the one in `untilOut` still fire. A date and time
      // without an offset is read as local time, so the days here are local days in whichever zone
      // the tests run.
      vi.useFakeTimers({ toFake: ["Date"], now: new Date(`2026-03-${local}`) });
      // The new host begins with no memory of a failed, restored or opened snapshot, as after a
      // real relaunch.
      const { backups } = startBackupHost({ record, userData, appVersion, freeBytes: async () => free });
      await backups.runStartupTasks();
      // The reports come in order, so `["whole", "damaged"]` is a database that opened and then
      // failed. With an empty list no page reports, and the copy just taken stays unopened.
      for (const found of databases) await backups.dataLoss.noteDatabase(found);
      return backups.snapshots.restoreOutcome();
    },
  };
}

/**
 * The first start only records the version and the date, as there is no earlier version to compare
 * with. The second one copies "morning", so the live data ends up newer than the only snapshot.
 */
async function terminalWithSnapshot() {
  const terminal = createTerminal();
  await terminal.start("01T09:00");
  terminal.store("morning");
  await terminal.start("02T09:00");
  terminal.store("twelve unsent orders");
  return { ...terminal, id: (await terminal.list())[0]?.id ?? "" };
}

test("a snapshot is taken on each day's first start and after an update, and the newest three are kept", async () => {
  const { start, store, kept } = createTerminal();
  for (const [time, version] of [
    ["01T09:00", "1.0.0"],
    ["02T09:00", "1.0.0"],
    ["03T09:00", "1.0.0"],
    ["03T15:00", "1.0.0"],
    ["04T09:00", "1.1.0"],
    ["04T15:00", "1.1.0"],
    ["05T09:00", "1.1.0"],
  ] as const) {
    store(time);
    await start(time, version);
    // Neither the very first start nor a second start on the same day with the same version takes
    // a copy.
    expect(await kept()).not.toContainEqual(expect.stringMatching(/01T|T15/));
  }
  // Copies were taken on the 2nd, 3rd, 4th and 5th. The one of the 2nd is the fourth newest and
  // goes. On the 4th both the day and the version are new, and the version gives the reason.
  expect(await kept()).toEqual([
    "first_launch_today: 05T09:00",
    "app_version_changed: 04T09:00",
    "first_launch_today: 03T09:00",
  ]);
});

test("a new snapshot stays although a wrong clock dated the others later", async () => {
  const { start, store, kept } = createTerminal();
  for (const time of ["01T09:00", "28T09:00", "29T09:00", "30T09:00", "02T09:00"]) {
    store(time);
    await start(time);
  }
  // Copies were written in the order 28, 29, 30, 02. Sorted by date, the 2nd would come last and
  // be deleted at once; by the noted order it is the newest, and the 28th goes.
  expect(await kept()).toEqual(["02T09:00", "30T09:00", "29T09:00"].map((time) => `first_launch_today: ${time}`));
});

test("data that no page can open is copied once and pushes out no sound copy, and the newest of those can replace it", async () => {
  const { start, store, stored, kept, list, invoke } = createTerminal();
  const startUnopened = (time: string) => start(time, "1.0.0", Infinity, []);
  for (const day of ["01", "02", "03", "04"]) {
    store(`day ${day}`);
    await start(`${day}T09:00`);
  }
  store("broken");
  // The start on the 5th copies the broken data. On the following days `unopenedSnapshot` still
  // names that copy, so no second one is taken, and nothing is pruned because no page has opened
  // the data.
  for (const day of ["05", "06", "07", "08"]) await startUnopened(`${day}T09:00`);
  const sound = ["04", "03", "02"].map((day) => `first_launch_today: day ${day}`);
  expect(await kept()).toEqual(["damaged: broken", ...sound]);

  const restoreNewest = async (time: string) => {
    const id = (await list()).find(isSoundCopy)?.id ?? "";
    await invoke("backup:restore-snapshot", { id, replacesDamage: true });
    await startUnopened(time);
  };
  await restoreNewest("08T10:00");
  // This one does not open either.
  await restoreNewest("08T10:05");
  // The first restore brought back day 04, which stayed unopened too. It is then listed as
  // damaged, so the second search for a sound copy finds day 03.
  expect(stored()).toBe("day 03");
  await start("09T09:00");
  // Each restore deletes the unopened copy, because the replaced database itself is kept as a
  // snapshot. That leaves "broken" and "day 04" as damaged, and they do not count towards the
  // three that pruning keeps.
  expect(await kept()).toEqual(["damaged: day 04", "damaged: broken", ...sound.slice(1)]);
});

test("a snapshot is sound once a page has opened the same data, at whichever start that is", async () => {
  const { start, store, kept } = createTerminal();
  await start("01T09:00");
  store("day 02");
  await start("02T09:00", "1.1.0", Infinity, []);
  // The manifest still says `app_version_changed`. The listing shows "damaged" over it for as long
  // as `unopenedSnapshot` names the copy.
  expect(await kept()).toEqual(["damaged: day 02"]);
  await start("03T09:00", "1.1.0");
  expect(await kept()).toEqual(["app_version_changed: day 02"]);
});

test("a power cut at any step of the day's first start leaves the day its snapshot", async () => {
  const { start, store, userData } = createTerminal();
  await start("01T09:00");
  store("day 02");
  // Cuts the start after one call, then after two, and so on, until a start completes before its
  // calls run out. That last round checks an uninterrupted start followed by another.
  for (let steps = 1, isFinished = false; !isFinished; steps++) {
    const copy = createTerminal();
    // Every round works on its own copy of the folder, because a cut-off start leaves changes
    // behind.
    cpSync(userData, copy.at(), { recursive: true });
    power.steps = steps;
    const starting = copy.start("02T09:00", "1.0.0", Infinity, []).then(() => true);
    isFinished = await Promise.race([starting, untilOut()]);
    power.steps = Infinity;
    await copy.start("02T09:05");
    // There must be exactly one. The date is recorded after the copy, so a cut before that makes
    // the next start try again. The copy is named in `unopenedSnapshot` before it gets its
    // manifest, so a complete one is recognised and not taken twice.
    expect(await copy.kept()).toEqual(["first_launch_today: day 02"]);
  }
});

test("a replaced database is kept until its unsent work is back or somebody deletes it", async () => {
  const { start, stored, kept, list, invoke, id } = await terminalWithSnapshot();
  const unsent = async () => (await list()).filter(({ holdsUnsentWork }) => holdsUnsentWork).map((one) => one.id);
  async function restore(snapshot = "", replacesUnsentWork: boolean): Promise<void> {
    await invoke("backup:restore-snapshot", { id: snapshot, replacesUnsentWork });
    // Snapshots are named after the time, so the hour moves on with their number: with one
    // snapshot the start is at 11:00, with two at 12:00.
    await start(`02T${10 + (await list()).length}:00`);
  }
  await restore(id, true);
  const [only] = await unsent();
  await restore(id, false);
  for (const day of ["03", "04", "05", "06"]) await start(`${day}T09:00`);
  // The newest three hold "morning". The older one with the unsent orders stays beyond that limit
  // because `replacesUnsentWork` was true when it was set aside.
  expect(await kept()).toEqual([
    "first_launch_today: morning",
    "first_launch_today: morning",
    "first_launch_today: morning",
    "before_restore: twelve unsent orders",
  ]);

  // Restoring it clears its `holdsUnsentWork`, since the live database now has the same orders.
  await restore(only, false);
  expect(stored()).toBe("twelve unsent orders");
  expect(await unsent()).toEqual([]);
  // Until now `restoredSnapshot` still protected it. Once a page opens the data behind the next
  // snapshot, that protection ends and the old one is pruned.
  await start("07T09:00");
  expect((await list()).map((one) => one.id)).not.toContain(only);
});

test("when the browser has deleted a damaged database, the newest sound snapshot stays until its work is back", async () => {
  const { start, store, kept, list, invoke } = createTerminal();
  for (const day of ["01", "02", "03"]) {
    store(`day ${day}`);
    await start(`${day}T09:00`);
  }
  // Damaged overnight, so the day's first snapshot is of no use.
  store("damaged");
  // The copy of the damaged data is taken before the page reports "new". That report marks this
  // copy as damaged and day 03, the newest sound one, as holding unsent work.
  await start("04T09:00", "1.0.0", Infinity, ["new", "whole"]);
  store("empty");
  const unsent = async () => (await list()).find(({ holdsUnsentWork }) => holdsUnsentWork)?.id ?? "";
  for (const day of ["05", "06", "07", "08"]) await start(`${day}T09:00`);
  expect(await kept()).toEqual([...Array<string>(3).fill("first_launch_today: empty"), "first_launch_today: day 03"]);

  await invoke("backup:restore-snapshot", { id: await unsent(), replacesUnsentWork: false });
  await start("08T10:00");
  expect(await unsent()).toBe("");
});

test("a snapshot that the browser cannot read either gives way to the one before", async () => {
  const { start, store, kept, list, invoke } = createTerminal();
  for (const day of ["01", "02", "03"]) {
    store(`day ${day}`);
    await start(`${day}T09:00`);
  }
  // It is still the same day and version, so no new copy is taken, and day 03 is the one marked as
  // holding unsent work.
  await start("03T10:00", "1.0.0", Infinity, ["new", "whole"]);
  await invoke("backup:restore-snapshot", { id: (await list())[0]?.id ?? "", replacesUnsentWork: false });
  // Damaged files can be found long after the database was opened.
  await start("03T10:05", "1.0.0", Infinity, ["whole", "new", "whole"]);
  expect(await kept()).toEqual(["before_restore: day 03", "damaged: day 03", "first_launch_today: day 02"]);
  // At the second "new" report the restored day 03 is marked as damaged. The database it replaced
  // is passed over as well, so the mark goes to day 02.
  expect((await list()).map(({ holdsUnsentWork }) => holdsUnsentWork)).toEqual([false, false, true]);
});

test("damage that is found late, and is in the newest copies too, leaves the older ones", async () => {
  const { start, store, kept, list, invoke } = createTerminal();
  for (const day of ["01", "02", "03", "04"]) {
    store(`day ${day}`);
    await start(`${day}T09:00`);
  }
  const restoreOffered = async (time: string) => {
    const id = (await list()).find(isSoundCopy)?.id ?? "";
    await invoke("backup:restore-snapshot", { id, replacesUnsentWork: false, replacesDamage: true });
    await start(time, "1.0.0", Infinity, ["whole", "new", "whole"]);
  };
  // No copy is tied to this start, so none is marked as damaged yet, and day 04 is offered first
  // although it has the same damage.
  await start("04T10:00", "1.0.0", Infinity, ["whole", "new", "whole"]);
  await restoreOffered("04T10:05");
  await restoreOffered("04T10:10");
  // The restore at 10:05 rules out day 04 and the one at 10:10 day 03. Copies marked as damaged do
  // not push out others, so day 02 is still there.
  expect((await kept()).filter((one) => !one.startsWith("damaged"))).toEqual(["first_launch_today: day 02"]);
});

test("if an upgrade cannot read what seemed whole, the copy from before it is no better; if it is cut off, the copy is sound", async () => {
  const { start, store, kept } = createTerminal();
  store("day 01");
  await start("01T09:00");
  store("day 02");
  await start("02T09:00");
  store("day 03");
  await start("03T09:00", "1.1.0", Infinity, ["whole", "damaged"]);
  // "whole" cleared `unopenedSnapshot`, but the host remembers in `opened` which copy that was.
  // "damaged" puts it back, so the copy from before the upgrade counts as unopened again.
  expect(await kept()).toEqual(["damaged: day 03", "first_launch_today: day 02"]);
  // The disk failed only for a moment.
  await start("03T09:05", "1.1.0", Infinity, ["whole", "damaged", "whole"]);
  expect(await kept()).toEqual(["app_version_changed: day 03", "first_launch_today: day 02"]);
  store("day 04");
  await start("04T09:00", "1.2.0");
  // Day 04 was found sound at the previous start. This host has not confirmed any copy itself, so
  // the late "damaged" does not touch it.
  await start("04T09:05", "1.2.0", Infinity, ["whole", "damaged"]);
  expect((await kept())[0]).toBe("app_version_changed: day 04");
});

test("a till that has lost its database says which numbers it had issued, until a manager has dealt with it", async () => {
  const { invoke, world } = startBackupHost();
  const find = (found: DatabaseState) => invoke("backup:note-database", { found });
  // The plug was pulled right after the pairing.
  expect(await find("new")).toBeNull();
  const issue = (lastIssuedOrderNumber: number) =>
    (world.terminal = { ...world.terminal, issuedNumbers: { "brand:A1": { lastIssuedOrderNumber } } });
  issue(7);
  expect(await find("whole")).toBeNull();
  expect(await find("new")).toEqual({ lastIssuedOrderNumber: 7 });
  issue(8);
  // The loss keeps the number from when it was found, 7, although 8 has been issued since and the
  // database now reads as whole.
  expect(await find("whole")).toEqual({ lastIssuedOrderNumber: 7 });
  await invoke("backup:accept-loss");
  expect(await find("whole")).toBeNull();
  // The page that has just replaced the database lacks the last write too, and the loss is known.
  expect(await find("behind")).toBeNull();
  await invoke("backup:note-write", { collection: "orders", id: "8" });
  expect(await find("behind")).toEqual({ lastIssuedOrderNumber: 8 });
});

test.each([
  [false, "which is no damage"],
  [true, "which are missing if the replaced data did not open"],
])("a restored snapshot lacks the latest orders (%s: %s)", async (replacesDamage) => {
  const { start, store, invoke, list, world } = createTerminal();
  const lastWrite = { collection: "orders", id: "7" } as const;
  store("morning");
  await start("01T09:00");
  await start("02T09:00");
  await invoke("backup:note-write", lastWrite);
  await invoke("backup:restore-snapshot", { id: (await list())[0]?.id ?? "", replacesDamage });
  // Queueing leaves the record alone; `lastWrite` is only dealt with when the next start swaps the
  // data.
  expect(world.terminal.lastWrite).toEqual(lastWrite);
  await start("02T12:00");
  // Without damage the swap clears `lastWrite`, so the page does not take the older data for a
  // loss. After damage it stays, so the page can find out that order 7 is missing.
  expect(world.terminal.lastWrite).toEqual(replacesDamage ? lastWrite : undefined);
});

test("where only the latest writes are missing no snapshot is recommended, as the till holds more than any", async () => {
  const { start, store, invoke, list, world } = createTerminal();
  store("morning");
  await start("01T09:00");
  await start("02T09:00");
  await invoke("backup:note-write", { collection: "orders", id: "7" });
  await start("02T10:00", "1.0.0", Infinity, ["behind"]);
  expect(world.terminal.dataLoss).toBeDefined();
  expect((await list()).map(({ holdsUnsentWork }) => holdsUnsentWork)).toEqual([false]);
});

test("no snapshot is taken where it would leave the database no room for its upgrade", async () => {
  const { start, store, kept } = createTerminal();
  await start("01T09:00");
  store("x".repeat(5 * MB));
  // The copy needs 5 MB, the room to rewrite 5 MB and 200 MB to spare. 213 MB falls short of that
  // sum and 216 MB covers it.
  await start("02T09:00", "1.1.0", 213 * MB);
  expect(await kept()).toEqual([]);
  // The version was recorded on the 2nd although the copy was skipped, so this one counts as the
  // first start of a day.
  await start("03T09:00", "1.1.0", 216 * MB);
  expect(await kept()).toHaveLength(1);
});

test("restores do not pile up, and the older snapshots give way to an upgrade, but not the one that was just restored", async () => {
  const { start, store, kept, invoke, list, stored } = createTerminal();
  for (const time of ["01T09:00", "02T09:00", "03T09:00", "04T09:00"]) {
    store(time);
    await start(time);
  }
  // The third in the list is the copy of the 2nd, the oldest one, which pruning would be the first
  // to delete.
  const id = (await list())[2]?.id ?? "";
  for (const time of ["04T10:00", "04T10:05", "04T10:10"]) {
    await invoke("backup:restore-snapshot", { id, replacesUnsentWork: false });
    await start(time);
    expect(stored()).toBe("02T09:00");
  }
  // The newest three, plus the restored one, which `restoredSnapshot` protects although it is the
  // oldest.
  expect(await list()).toHaveLength(4);
  await start("04T11:00", "1.1.0", 100 * MB);
  // With 100 MB free there is no room for a copy before the upgrade, so pruning keeps one snapshot
  // and the restored one. That frees too little in this test, where the free space is a fixed
  // figure, so no copy is added.
  expect(await kept()).toEqual(["before_restore: 02T09:00", "first_launch_today: 02T09:00"]);
});

test("on a full drive the older snapshots give way, except those with unsent work, or the till would not open", async () => {
  const { start, store, kept, invoke, list } = createTerminal();
  for (const time of ["01T09:00", "02T09:00", "03T09:00"]) {
    store(time);
    await start(time);
  }
  store("unsent");
  await invoke("backup:restore-snapshot", { id: (await list())[0]?.id ?? "", replacesUnsentWork: true });
  await start("03T10:00");
  for (const time of ["04T09:00", "05T09:00"]) await start(time);
  // The drive counts as full somewhere between 101 and 99 MB: the first start leaves the three
  // snapshots alone, the second prunes to one.
  await start("05T10:00", "1.0.0", 101 * MB);
  expect(await kept()).toHaveLength(3);
  await start("05T11:00", "1.0.0", 99 * MB);
  // The unsent work stays in addition to the newest one, so two are left.
  expect(await kept()).toEqual(["first_launch_today: 03T09:00", "before_restore: unsent"]);
  // Nor does a copy of what it could not open yet take the room.
  await start("06T09:00", "1.0.0", Infinity, []);
  expect(await kept()).toHaveLength(3);
  // The unopened copy is deleted before pruning. As this is the same day and version, it is not
  // taken again at this start.
  await start("06T10:00", "1.0.0", 99 * MB, []);
  expect(await kept()).toHaveLength(2);
});

test("a snapshot is restored only if it leaves room on the drive, also for its upgrade", async () => {
  const { start, store, stored, list, invokeWith, relaunch } = createTerminal();
  await start("01T09:00");
  store("x".repeat(5 * MB));
  await start("02T09:00");
  store("new");
  const id = (await list())[0]?.id ?? "";
  // Even without an upgrade, 5 MB and the spare 200 MB make 205 MB, so 203 MB is refused before
  // anything is queued.
  await expect(invokeWith(203 * MB)("backup:restore-snapshot", { id })).rejects.toThrow("ENOSPC");
  expect(relaunch).not.toHaveBeenCalled();

  const restore = async (appVersion: string, free: number) => {
    // Queued with unlimited space, so that the check made during the start is the one that
    // decides.
    await invokeWith(Infinity)("backup:restore-snapshot", { id });
    return start("02T10:00", appVersion, free);
  };
  // Something else may have taken the room since.
  expect(await restore("1.0.0", 203 * MB)).toEqual({ snapshotRestored: false });
  expect(await restore("1.1.0", 213 * MB)).toEqual({ snapshotRestored: false });
  expect(stored()).toBe("new");
  // The snapshot was taken by 1.0.0, so no room for an upgrade is needed and 206 MB covers the 205
  // MB. The try with 1.1.0 failed even with 213 MB.
  expect(await restore("1.0.0", 206 * MB)).toEqual({ snapshotRestored: true });
  expect(stored()).toHaveLength(5 * MB);
});

test("a restore keeps the replaced database, so that it can be undone", async () => {
  const { start, stored, kept, list, invoke, relaunch, id } = await terminalWithSnapshot();
  await expect(invoke("backup:restore-snapshot", { id: "2020-01-01T00-00-00-000Z" })).rejects.toThrow("no longer on");
  expect(relaunch).not.toHaveBeenCalled();

  await invoke("backup:restore-snapshot", { id });
  expect(relaunch).toHaveBeenCalledOnce();
  expect(await start("03T12:00")).toEqual({ snapshotRestored: true });
  expect(stored()).toBe("morning");
  // A start that restores takes no snapshot for the day, so there are two and not three.
  expect(await kept()).toEqual(["before_restore: twelve unsent orders", "first_launch_today: morning"]);

  await invoke("backup:restore-snapshot", { id: (await list())[0]?.id ?? "" });
  await start("03T12:05");
  expect(stored()).toBe("twelve unsent orders");
});

test("a restore stops a running backup, because the till would go on selling while it waits", async () => {
  const { invoke, relaunch, setUp, whenIdle, id } = await terminalWithSnapshot();
  await setUp();
  await invoke("backup:begin");
  await invoke("backup:restore-snapshot", { id });
  expect((await invoke("backup:get-state")).lastBackup?.ok).toBe(false);
  await whenIdle();
  expect(relaunch).toHaveBeenCalledOnce();
});

test.each(["is deleted", "cannot be copied"])("a queued snapshot that %s leaves the database alone", async (fate) => {
  const { start, stored, invoke, at, id } = await terminalWithSnapshot();
  await invoke("backup:restore-snapshot", { id });
  // The restore is queued first in both cases, so the fault shows only at the next start. The
  // dangling link leaves the folder listable, so it passes the first check and fails inside the
  // swap. A junction needs no special rights on Windows.
  if (fate === "is deleted") await invoke("backup:delete-snapshot", { id });
  else symlinkSync(at("nowhere"), at("snapshots", id, "IndexedDB", "unreadable"), "junction");
  expect(await start("02T12:00")).toEqual({ snapshotRestored: false });
  expect(stored()).toBe("twelve unsent orders");
  expect(readdirSync(at("session"))).toEqual(["IndexedDB"]);
  // The request is cleared before the swap begins, so a snapshot that cannot be restored is not
  // tried again at every start.
  expect(JSON.parse(readFileSync(at("backup.json"), "utf8"))).toMatchObject({ pendingSnapshotRestore: null });
});

test.each([
  ["during the copy", { IndexedDB: "old", "IndexedDB.incoming": "ne" }, "old", []],
  ["between the renames", { "IndexedDB.replaced": "old", "IndexedDB.incoming": "new" }, "old", []],
  ["after the renames", { "IndexedDB.replaced": "old", IndexedDB: "new" }, "new", ["before_restore: old"]],
])("a power cut %s loses nothing, even with unreadable settings", async (_, folders, word, snapshots) => {
  const { start, put, stored, kept, at } = createTerminal();
  for (const [name, content] of Object.entries(folders)) put(`session/${name}`, content);
  put("snapshots/2026-03-01T00-00-00-000Z/IndexedDB", "half a snapshot");
  writeFileSync(at("backup.json"), "{");
  // The start fails on the settings, but by then the interrupted swap and the half snapshot have
  // been dealt with. That order is what the checks below rely on.
  await expect(start("02T09:00")).rejects.toThrow("backup config");
  // Listing the snapshots reads the settings too, so the broken file has to go first.
  rmSync(at("backup.json"));

  expect(stored()).toBe(word);
  expect(readdirSync(at("session"))).toEqual(["IndexedDB"]);
  // In the last row the new data is already live, so the old database becomes a snapshot. With
  // unreadable settings it is taken to hold unsent work.
  expect(await kept()).toEqual(snapshots);
  expect(readdirSync(at("snapshots"))).toHaveLength(snapshots.length);
});

test("a restore that was cut off is reported once, at the next start", async () => {
  const { start, put } = createTerminal();
  put("session/IndexedDB", "old");
  put("session/IndexedDB.incoming", "ne");
  // The leftover incoming folder is the sign of the failure. This start removes it, so the next
  // one has nothing to report.
  expect(await start("02T09:00")).toEqual({ snapshotRestored: false });
  expect(await start("02T09:05")).toEqual({});
});

test("a restore that is cut off at any step leaves the old or the new data live, and keeps the other", async () => {
  const { invoke, id, userData } = await terminalWithSnapshot();
  await invoke("backup:restore-snapshot", { id });
  // Cuts before the request is cleared end in "morning", as the next start does the restore. Cuts
  // during the copy or between the renames end in the old orders, and later ones in "morning"
  // again, which the `Set` below folds into the first.
  const outcomes: string[] = [];
  for (let steps = 1; outcomes.at(-1) !== "finished"; steps++) {
    const copy = createTerminal();
    cpSync(userData, copy.at(), { recursive: true });
    power.steps = steps;
    const restoring = copy.start("02T12:00", "1.0.0", Infinity, []).then(() => true);
    const isFinished = await Promise.race([restoring, untilOut()]);
    power.steps = Infinity;
    await copy.start("02T12:05");
    // The live word and those of the snapshots together, because either set of data may be the
    // live one as long as the other is still kept.
    const words = [copy.stored(), ...(await copy.kept())].join();
    expect(words).toContain("morning");
    expect(words).toContain("twelve unsent orders");
    expect(readdirSync(copy.at("session"))).toEqual(["IndexedDB"]);
    outcomes.push(isFinished ? "finished" : copy.stored());
  }
  // Until the restore has begun, the next start makes up for it. Later it is not tried again.
  expect([...new Set(outcomes)]).toEqual(["morning", "twelve unsent orders", "finished"]);
});

/**
 * Resolves once a call has been refused, which is when the count drops below zero. At exactly zero
 * the last allowed call may have been the final one, so the start can still win the race.
 */
async function untilOut(): Promise<false> {
  while (power.steps >= 0) await new Promise((resolve) => setTimeout(resolve, 1));
  return false;
}
