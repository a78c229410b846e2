/*
 * Runs the backup services through the host's `invoke` channels and checks both the answers and
 * the files left on disk. Most tests take a host from `readyHost`, write backups with `write`, and
 * then change the surroundings: the pairing in `world.terminal`, the date through `setNow`, or the
 * backup folder itself, which is renamed or removed. Links to `/dev/full` stand in for full
 * drives. Waiting is driven by the host's own `clock`, which moves separately from the faked
 * `Date`, so a test about the schedule has to set both.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, test, vi } from "vitest";
import { dueSlot, nextScheduledAt, TICK_MS } from "#main/backup/schedule.ts";
import { filenameFor } from "#main/backup/store.ts";
import { PASSPHRASE, startBackupHost } from "#main/backup/testing.ts";
import { IDLE_LIMIT_MS } from "#main/backup/transfers.ts";
import { waitBeforeQuit } from "#main/lifecycle/before-quit.ts";
import { PAIRED } from "#main/testing/paired.ts";
import { documentDigests } from "#shared/backup/document-digests.ts";

// Without this, a faked date such as 2040 would carry over into the next test.
afterEach(() => void vi.useRealTimers());
/**
 * Fakes `Date` alone, so that file access and real timers go on working. The string has no zone
 * and is read as local time, which is what the slot times are compared with. A second call in the
 * same test moves the date again.
 */
const setNow = (local: string) => vi.useFakeTimers({ toFake: ["Date"], now: new Date(local) });
/**
 * The shape is matched with `toMatchObject`, which compares the length of arrays: an error that
 * lists a second problem does not match.
 */
const refused = (field: string, constraint: string) => ({ errors: [{ params: { field, constraint } }] });

async function readyHost() {
  const host = startBackupHost();
  await host.setUp();
  return host;
}

describe("settings", () => {
  test("start from the defaults, and concurrent changes do not overwrite each other", async () => {
    const { invoke, userData } = startBackupHost();
    expect(await invoke("backup:get-state")).toMatchObject({
      passphraseSet: false,
      folder: null,
      schedule: { enabled: false, times: [] },
      retention: { keepCount: 30, deleteAfterDays: 90 },
    });
    // Reading the state must not create the settings file; the defaults exist in memory until
    // something is changed.
    expect(existsSync(join(userData, "backup.json"))).toBe(false);

    const schedule = { enabled: true, times: ["20:00", "13:00"] };
    const retention = { keepCount: 1, deleteAfterDays: 365 };
    // The three changes start without waiting for each other. If each one read the settings,
    // changed its own part and saved the whole, the last to save would drop the other two. The
    // times also have to come back in the order given, 20:00 before 13:00.
    await Promise.all([
      invoke("backup:set-schedule", schedule),
      invoke("backup:set-retention", retention),
      invoke("backup:set-passphrase", { passphrase: PASSPHRASE }),
    ]);
    expect(await invoke("backup:get-state")).toMatchObject({ passphraseSet: true, schedule, retention });
    expect(readFileSync(join(userData, "backup.json"), "utf8")).not.toContain("thimble");
  });

  test("a blank passphrase is refused; setting the same one again marks earlier backups as older, but they still verify", async () => {
    const { invoke, write } = await readyHost();
    const setPassphrase = (passphrase: string) => invoke("backup:set-passphrase", { passphrase });
    // Fifteen blanks count as no passphrase at all, whatever their number, hence "required" and
    // not a complaint about length.
    await expect(setPassphrase(" ".repeat(15))).rejects.toMatchObject(refused("passphrase", "required"));
    expect((await write()).backups).toMatchObject([{ opensWithCurrentPassphrase: true }]);
    // The text is the same, yet the flag turns false, so it does not tell whether the words are
    // equal. `backup:validate` gets no passphrase here and still has to succeed for the older
    // backup.
    const [old] = (await setPassphrase(PASSPHRASE)).backups;
    expect(old?.opensWithCurrentPassphrase).toBe(false);
    expect(await invoke("backup:validate", { id: old?.id ?? "" })).toEqual({ ok: true });
  });
});

describe("writing", () => {
  test("is refused before any data is asked for, and the refusal is recorded", async () => {
    const { invoke, world, folder } = startBackupHost();
    // Calls `backup:begin` alone, so a refusal that came later, with the first bytes or at the
    // end, would fail the test. The same refusal must then be readable as the last backup.
    async function expectRefusal(field: string, constraint: string, failure: string) {
      await expect(invoke("backup:begin")).rejects.toMatchObject(refused(field, constraint));
      const { lastBackup } = await invoke("backup:get-state");
      expect(lastBackup).toMatchObject({ ok: false, failure: expect.stringContaining(failure) });
    }
    // The order of the checks is fixed by these steps. At first both passphrase and folder are
    // missing, and the passphrase is named. At the end the folder is still deleted, but the
    // missing pairing is reported ahead of it.
    await expectRefusal("passphrase", "required", "Set a backup passphrase");
    await invoke("backup:set-passphrase", { passphrase: PASSPHRASE });
    await expectRefusal("folder", "required", "Choose a folder");
    await invoke("backup:choose-folder");
    rmSync(folder, { recursive: true });
    await expectRefusal("folder", "unreachable", "cannot be reached");
    expect(await invoke("backup:get-state")).toMatchObject({ folderUnreadable: true, backups: [] });
    const { identity: _, ...unpaired } = PAIRED;
    world.terminal = unpaired;
    await expectRefusal("terminal", "unpaired", "not paired");
  });

  // `/dev/full` is a device that refuses each write for lack of space. Where the system has none,
  // the test is skipped.
  test.runIf(existsSync("/dev/full"))("a full disk or a vanishing folder leaves the older backups alone", async () => {
    const { invoke, write, files, folder, userData } = await readyHost();
    // With `keepCount` 1, the existing backup becomes surplus as soon as a new one counts, so it
    // is the one at risk if a write fails halfway.
    await invoke("backup:set-retention", { keepCount: 1, deleteAfterDays: 1 });
    await write();
    const before = files();

    setNow("2040-01-01T10:00");
    // The date is frozen, so the name of the next temporary file is known beforehand, and a link
    // to the full device can wait in its place.
    symlinkSync("/dev/full", join(folder, `${filenameFor("A1", new Date().toISOString())}.tmp`));
    await expect(write()).rejects.toMatchObject(refused("folder", "full"));
    expect(files()).toEqual(before);
    // Here the drive of the user data is full while the content is still being collected. The
    // backup folder is not to blame, so the system's own message is expected.
    symlinkSync("/dev/full", join(userData, "backup.spool"));
    await expect(write()).rejects.toThrow("no space left on device");

    const { transferId } = await invoke("backup:begin");
    // The folder was there for `backup:begin` and goes before the file is written. Renaming it
    // keeps its content, which is compared once it is back.
    renameSync(folder, `${folder}-taken-home`);
    const finishing = invoke("backup:write", { transferId, schemaHashes: {}, documentCounts: {}, slot: "09:00" });
    await expect(finishing).rejects.toMatchObject(refused("folder", "unreachable"));
    renameSync(`${folder}-taken-home`, folder);
    expect(files()).toEqual(before);
    // `existsSync` follows links, so the link made above would still be found if the failed
    // backups had left it behind.
    expect(existsSync(join(userData, "backup.spool"))).toBe(false);
    // A slot may be noted only for a backup that succeeded; otherwise the scheduler would take
    // 09:00 as done.
    expect(readFileSync(join(userData, "backup.json"), "utf8")).not.toContain("09:00");
    expect((await write()).lastBackup?.ok).toBe(true);
  });

  test.runIf(existsSync("/dev/full"))(
    "a full drive gets room from what would expire, and from backups that were cut off",
    async () => {
      const { invoke, write, read, files, folder, userData } = await readyHost();
      await invoke("backup:set-retention", { keepCount: 2, deleteAfterDays: 90 });
      // Sets the date first and then returns the name that a backup made at that moment gets. The
      // call that ignores the result is there for the date.
      const nameAt = (local: string) => (setNow(local), filenameFor("A1", new Date().toISOString()));
      nameAt("2040-01-01T10:00");
      await write();
      const second = nameAt("2040-01-02T10:00");
      await write();
      const cutOff = [
        `${nameAt("2040-01-02T20:00")}.tmp`,
        `${filenameFor("B2", new Date().toISOString())}.tmp`,
      ] as const;
      for (const name of cutOff) writeFileSync(join(folder, name), "half");

      const third = nameAt("2040-01-03T10:00");
      // The first attempt at the third backup meets a full drive. With `keepCount` 2 the first
      // backup makes way, and so does the half-written file of A1. The one of B2 belongs to
      // another till and stays.
      symlinkSync("/dev/full", join(folder, `${third}.tmp`));
      const { backups, lastBackup } = await write();
      expect(files()).toEqual([second, third, cutOff[1]]);
      expect(lastBackup?.ok).toBe(true);
      expect(await read(backups[0]?.id ?? "")).toContain("korvanest_pos");

      // The database that is being collected may fill the same drive.
      symlinkSync("/dev/full", join(userData, "backup.spool"));
      // Room is made for the backup to come: of the two allowed, one place is for the new file, so
      // `second` goes as well. It stays deleted even though this write fails.
      await expect(write()).rejects.toThrow("no space left on device");
      expect(files()).toEqual([third, cutOff[1]]);
    },
  );

  test("a drive that is pulled out while the file is written is named as the cause", async () => {
    const { backups, folder } = await readyHost();
    async function* content() {
      yield new Uint8Array(1);
      // Runs when the store asks for a second chunk, so the folder disappears after the first byte
      // has been handed over.
      renameSync(folder, `${folder}-taken-home`);
    }
    const writing = backups.store.writeBackupFile(folder, "x.kvbak", content);
    await expect(writing).rejects.toMatchObject(refused("folder", "unreachable"));
  });

  test("quitting waits for a running backup, but not for a page that has stopped responding", async () => {
    const { invoke, backups, clock, files } = await readyHost();
    // The limit for quitting is twice the idle limit. When only one idle limit passes below,
    // quitting can end only because the silent transfer was ended, not because its own time ran
    // out.
    const quit = () =>
      waitBeforeQuit([{ name: "", limitMs: 2 * IDLE_LIMIT_MS, until: backups.writer.whenIdle }], clock);

    // Quitting starts before `backup:begin` has answered, so a backup must count as running from
    // the moment of the call. The files are listed when quitting ends, and the finished one has to
    // be among them.
    const beginning = invoke("backup:begin");
    const filesAtQuit = quit().then(files);
    await invoke("backup:write", { ...(await beginning), schemaHashes: {}, documentCounts: {} });
    expect(await filesAtQuit).toHaveLength(1);

    const silent = await invoke("backup:begin");
    const quitting = quit();
    clock.pass(IDLE_LIMIT_MS);
    await quitting;
    expect((await invoke("backup:get-state")).lastBackup?.ok).toBe(false);
    // A page that wakes up late must not add bytes to a transfer that was already ended.
    await expect(invoke("backup:append", { ...silent, bytes: new Uint8Array(1) })).rejects.toThrow("interrupted");
  });
});

describe("reading", () => {
  test("a file is checked by brand, branch and the schemas that both sides have", async () => {
    const { invoke, write, world } = await readyHost();
    // `gone` exists in the backup alone and `added` in the reading side alone. Neither may affect
    // the verdict; `orders` is what gets compared.
    const id = (await write(undefined, { schemaHashes: { orders: "1", gone: "1" } })).backups[0]?.id ?? "";
    const inspect = (...orders: readonly string[]) =>
      invoke("backup:inspect", { id, passphrase: PASSPHRASE, schemaHashes: { orders: [...orders], added: ["1"] } });

    // Another device of the same store may read the file, and the manifest still names A1, which
    // wrote it. Several hashes can be accepted: `"2", "1"` fits the file's `"1"`, while `"2"`
    // alone does not.
    world.terminal = { ...PAIRED, identity: { ...PAIRED.identity, deviceCode: "B2" } };
    expect(await inspect("2", "1")).toMatchObject({ verdict: "ok", manifest: { deviceCode: "A1" } });
    expect(await inspect("2")).toMatchObject({ verdict: "incompatible", changedCollections: ["orders"] });
    // The schema differs here too, but the wrong store decides, and no changed collections are
    // listed.
    world.terminal = { ...PAIRED, identity: { ...PAIRED.identity, storeId: "other" } };
    expect(await inspect("2")).toMatchObject({ verdict: "wrong_terminal", changedCollections: [] });
  });

  test.each([
    [documentDigests().orders, false],
    ["an older version's", true],
  ])(
    "a backup with an order that this build refuses, written under the schema %s, passes verification: %s",
    async (schemaHash, ok) => {
      const { invoke, write } = await readyHost();
      // The document is the same in both cases. Under the current hash it is checked and fails;
      // under another hash this build cannot judge it, so it passes.
      const state = await write(JSON.stringify({ collections: [{ name: "orders", schemaHash, docs: [{ id: "1" }] }] }));
      expect(await invoke("backup:validate", { id: state.backups[0]?.id ?? "" })).toEqual({ ok });
    },
  );

  test("a backup whose drive is unplugged is missing, not damaged", async () => {
    const { invoke, write, read, folder } = await readyHost();
    const id = (await write()).backups[0]?.id ?? "";
    renameSync(folder, `${folder}-taken-home`);
    // Validation answers with `isMissing`, while reading and deleting reject. A damaged file would
    // give `ok: false` without that mark.
    expect(await invoke("backup:validate", { id })).toEqual({ ok: false, isMissing: true });
    await expect(read(id)).rejects.toMatchObject(refused("id", "missing"));
    await expect(invoke("backup:delete", { id })).rejects.toMatchObject(refused("id", "missing"));
  });

  test("a file outside the folder can be read but not deleted, and an unknown id is refused", async () => {
    const { invoke, write, read, world, folder, files, userData } = await readyHost();
    await write("the dump");
    expect(await invoke("backup:choose-file")).toBeNull();
    world.chosenFile = join(userData, "elsewhere.kvbak");
    // Takes the backup out of the folder. Choosing the file gives it an id that is good for
    // reading, but deletion is limited to files inside the folder.
    renameSync(join(folder, files()[0] ?? ""), world.chosenFile);
    const id = (await invoke("backup:choose-file"))?.id ?? "";
    expect(await read(id)).toBe("the dump");
    await expect(invoke("backup:delete", { id })).rejects.toMatchObject(refused("id", "containment"));
    await expect(read("0123456789abcdef")).rejects.toMatchObject(refused("id", "unknown"));
  });
});

describe("retention", () => {
  /** A backup is written as "<device code> <age in days>". A name with a dot is some other file. */
  test.each([
    ["the old go", 9, ["A1 1", "A1 100", "A1 101"], ["A1 1"]],
    ["the old and the surplus go", 2, ["A1 1", "A1 2", "A1 3", "A1 4", "A1 100"], ["A1 1", "A1 2"]],
    ["an unreadable file is the first surplus", 1, ["A1 1", "junk.kvbak", "x.kvbak.tmp"], ["A1 1", "x.kvbak.tmp"]],
    ["another till's files stay", 1, ["A1 1", "A1 2", "B2 3", "B2 100"], ["A1 1", "B2 3", "B2 100"]],
    ["this till's newest stays, however old", 1, ["B2 1", "A1 100", "A1 101"], ["B2 1", "A1 100"]],
    ["and so it does beside one that a wrong clock dated", 1, ["A1 -3650", "A1 1", "A1 2"], ["A1 -3650", "A1 1"]],
  ])("%s", async (_, keepCount, present, left) => {
    const { invoke, world, folder, files } = await readyHost();
    // Taken once, because `fileOf` runs again for the expected names, and both runs must give the
    // same dates.
    const now = Date.now();
    world.terminal = { ...PAIRED, lastServerContactAt: new Date(now).toISOString() };
    function fileOf(label: string) {
      if (label.includes(".")) return { name: label, bytes: Buffer.from("junk") };
      const [code = "", days] = label.split(" ");
      // A negative age lies in the future: -3650 days is about ten years ahead.
      const createdAt = new Date(now - Number(days) * 86_400_000).toISOString();
      // The header has 58 characters, and its length is written as a single character. That gives
      // one byte in UTF-8 as long as the length stays below 128, so a longer header would need
      // another encoding.
      const header = JSON.stringify({ formatVersion: 1, createdAt });
      return {
        name: filenameFor(code, createdAt),
        bytes: Buffer.from(`KVBK\0\0\0${String.fromCodePoint(header.length)}${header}`),
      };
    }
    for (const { name, bytes } of present.map(fileOf)) writeFileSync(join(folder, name), bytes);
    await invoke("backup:set-retention", { keepCount, deleteAfterDays: 90 });
    // In the second case five files are present and two stay, so three are deleted: the one of 100
    // days for its age, those of 3 and 4 days as surplus.
    expect((await invoke("backup:run-retention")).deleted).toBe(present.length - left.length);
    expect(files()).toEqual(left.map((label) => fileOf(label).name).sort());
  });

  test("keeps a file that is temporarily unreadable", async () => {
    const { invoke, write, folder, userData, files } = await readyHost();
    await invoke("backup:set-retention", { keepCount: 1, deleteAfterDays: 90 });
    mkdirSync(join(userData, "no-file"));
    // The link leads to a directory, so reading it fails with a system error instead of giving bad
    // content. Unlike `junk.kvbak` above, such a file must survive a `keepCount` of 1.
    symlinkSync(join(userData, "no-file"), join(folder, "locked.kvbak"), "junction");
    await write();
    expect(files()).toHaveLength(2);
  });

  test("a clock that is years ahead or behind makes no backup look old, and the last ones written stay", async () => {
    const { invoke, write, world } = await readyHost();
    world.terminal = { ...PAIRED, lastServerContactAt: "2026-03-10T08:00:00.000Z" };
    await invoke("backup:set-retention", { keepCount: 3, deleteAfterDays: 90 });
    async function writeIn(year: number) {
      setNow(`${year}-03-10T13:00`);
      return (await write()).backups.map(({ createdAt }) => Number(createdAt.slice(0, 4)));
    }
    await writeIn(2026);
    await writeIn(2027);
    // All three fit into `keepCount` 3. Though the clock is years from the last server contact,
    // none is deleted for its age.
    expect(await writeIn(2001)).toEqual([2027, 2026, 2001]);
    // The fourth backup makes one surplus. By date that would be 2001, but it was written just
    // before, so 2026 goes, the earliest written.
    expect(await writeIn(2028)).toEqual([2028, 2027, 2001]);
    await invoke("backup:set-retention", { keepCount: 2, deleteAfterDays: 90 });
    // Two may stay: the one just written and the 2028 one written before it. 2027 goes despite its
    // later date.
    expect(await writeIn(2026)).toEqual([2028, 2026]);
  });
});

describe("the schedule", () => {
  test.each([
    ["09:37", { "13:00": "2026-03-09", "20:00": "2026-03-09" }, null],
    ["13:00", { "13:00": "2026-03-09", "20:00": "2026-03-09" }, "13:00"],
    ["09:37", { "20:00": "2026-03-08", "13:00": "2026-03-08" }, "13:00"],
    ["15:00", { "23:00": "" }, "23:00"],
    ["00:00:30", { "00:00": "2026-03-09" }, "00:00"],
    ["14:00", { "13:00": "2036-03-10" }, "13:00"],
  ])("on 10 March at %s, with the last runs %j, the due slot is %s", (time, runs, due) => {
    // At 09:37 the slots of the day before count, and a run on 9 March settles them. With both
    // last run on the 8th, the earlier one, 13:00, is returned although it is listed second. A
    // slot is due from its exact minute, and a run dated 2036 does not block it.
    expect(dueSlot(Object.keys(runs), runs, new Date(`2026-03-10T${time}`))).toBe(due);
  });

  test.each([
    ["2026-03-31T14:59", "2026-03-31T15:00"],
    ["2026-03-31T15:00", "2026-04-01T09:00"],
  ])("at %s the next backup is scheduled for %s", (now, next) => {
    // At exactly 15:00 that slot is no longer the next one, though `dueSlot` would call it due.
    // The search then goes on to 09:00 of the next day, here across the end of the month.
    expect(nextScheduledAt(["15:00", "09:00"], true, new Date(now))).toBe(new Date(next).toISOString());
  });

  test("offers a slot until its backup is written, and records a missing folder only once", async () => {
    const { invoke, write, backups, clock, pushes, folder } = await readyHost();
    async function offeredAt(local: string) {
      setNow(local);
      pushes.length = 0;
      clock.pass(TICK_MS);
      // The scheduler waits for its next tick only after finishing the current one, so the pushes
      // are complete here.
      await clock.untilAwaited(TICK_MS);
      return pushes.map(([, payload]) => payload);
    }
    backups.scheduler.startBackupScheduler();
    await clock.untilAwaited(TICK_MS);
    await invoke("backup:set-schedule", { enabled: true, times: ["22:00"] });

    expect(await offeredAt("2026-03-10T09:37")).toEqual([{ slot: "22:00" }]);
    expect(await offeredAt("2026-03-10T09:38")).toEqual([{ slot: "22:00" }]);
    // Settles the slot of the evening before. The one at 22:00 on the same day still falls due
    // below.
    await write(undefined, { slot: "22:00" });
    expect(await offeredAt("2026-03-10T21:59")).toEqual([]);

    rmSync(folder, { recursive: true });
    expect(await offeredAt("2026-03-10T22:00")).toEqual([]);
    const { lastBackup } = await invoke("backup:get-state");
    expect(lastBackup?.ok).toBe(false);
    expect(await offeredAt("2026-03-10T22:01")).toEqual([]);
    // The tick at 22:01 finds the folder missing again but must leave the record of 22:00 as it
    // was.
    expect((await invoke("backup:get-state")).lastBackup).toEqual(lastBackup);
    mkdirSync(folder);
    // The failure did not use up the slot, so it is offered as soon as the folder is back.
    expect(await offeredAt("2026-03-10T22:02")).toEqual([{ slot: "22:00" }]);
  });
});
