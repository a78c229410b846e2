/*
 * Checks backup and restore end to end at a running till. The first test quits during a backup,
 * deletes the till's data, pairs anew and restores that file, then goes back and forth between a
 * restore and the snapshot of what it replaced. The second cuts the power at random moments of a
 * backup, a restore and a snapshot swap. Both compare a count and a hash of each collection, so a
 * change applied by half matches neither the old state nor the new.
 */
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { logoRecords } from "#dev/head-office/logo.ts";
import { openByHand } from "#main/backup/testing.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { fill } from "#ui/strings/fill.ts";
import { backupDesk, PASSPHRASE } from "./backup-desk.ts";
import { Cashier } from "./cashier.ts";
import { startStockedTill } from "./stocked-till.ts";

const PICTURES = join(import.meta.dirname, "..", "artefacts", "backup");
/** The language of the first test's pictures, and how often the second pulls the plug on each operation. */
const { BACKUP_LANGUAGE = "fa", BACKUP_KILLS = "2" } = process.env;

/** A manager at the backup screen of a brand that has a logo, with the line down, so that nothing but the test changes the database. */
async function openDesk(language: LanguageCode) {
  const till = await startStockedTill("small");
  onTestFinished(() => till.stop());
  const { office } = till;
  const manager = office.archive.all("users").find(({ role }) => role === "store_manager");
  if (!manager) throw new Error("The sample shop has no manager.");
  office.archive.commit([["users", { ...manager, languageCode: language, version: manager.version + 1 }]]);
  office.archive.commit(
    office.archive.all("brands").flatMap((brand) => logoRecords({ ...brand, version: brand.version + 1 })),
  );
  const desk = backupDesk(till, language);
  const cashier = await Cashier.signInAs(till, { username: manager.username, languageCode: language });
  await desk.openScreen();
  // The logo must have arrived before the line goes down, or the first test would have nothing to
  // compare with at its end.
  await expect.poll(desk.attachedFiles, { timeout: 60_000 }).not.toEqual([]);
  const goOffline = async () => {
    office.setFaults([{ kind: "gone" }]);
    await till.page.locator("header [data-slot=badge]", { hasText: desk.t.syncOffline }).waitFor();
  };
  await goOffline();
  return { till, office, desk, cashier, goOffline };
}

test(
  "a new computer takes over from a dead one's last backup, unsent work included",
  { timeout: 480_000 },
  async () => {
    const { till, office, desk, cashier, goOffline } = await openDesk(BACKUP_LANGUAGE as LanguageCode);
    const { t } = desk;
    mkdirSync(PICTURES, { recursive: true });
    async function picture(name: string): Promise<void> {
      await till.page.screenshot({ path: join(PICTURES, `${BACKUP_LANGUAGE}-${name}.png`), animations: "disabled" });
    }

    await picture("new");
    await desk.setUp(() => picture("passphrase"));
    await desk.registerCustomer("Zarina Balouch", "09351112233");
    async function takeOrder(): Promise<string> {
      await cashier.openNewOrder();
      await cashier.chooseLine("mens");
      await cashier.findCustomer("09351112233");
      await cashier.addGarment();
      await cashier.openPayment();
      return cashier.confirmPayment();
    }
    const unsentOrder = await takeOrder();
    await desk.openScreen();
    await till.page.getByLabel(t.backupScheduleAdd).fill("22:00");
    await desk.press(t.backupScheduleAdd);
    await till.page.getByRole("button", { name: `${t.backupScheduleRemove} 22:00` }).waitFor();
    const first = await desk.backUp();
    await picture("top");
    await desk.press(`${t.backupVerify} ${first}`);
    await till.page.getByText(fill(t.backupVerifyOk, { file: first })).waitFor();
    await till.page.getByText(t.snapshotsIntro).scrollIntoViewIfNeeded();
    await picture("lists");
    await desk.prepareRestore(first);
    await picture("restore");
    await desk.press(t.restoreKeep);
    const contents = await desk.contents();
    const logos = await desk.attachedFiles();

    // Closing time comes in the middle of a backup.
    const underWay = till.page.evaluate(`new Promise((done) => korvanest.on("backup:progress", done))`);
    await Promise.all([underWay, desk.press(t.backupNow)]);
    await till.quit();
    // The second name in the sorted list belongs to the backup that was running at the quit, which
    // must have been finished nonetheless.
    const [, last = ""] = desk.files();
    const { payload, manifest } = await openByHand(readFileSync(join(desk.folder, last)), PASSPHRASE);
    expect(payload.length).toBeGreaterThan(1);
    // Joined first, since the name may be split between two parts of the payload.
    expect(Buffer.concat(payload).toString()).toContain("Zarina Balouch");
    // The entry is a count and a hash, such as "12 3456", of which the manifest must show the 12.
    expect(manifest).toContain(`"customers":${contents["customers"]?.split(" ")[0]}`);

    rmSync(till.userData, { recursive: true });
    // Without its data the till has to be paired again, and for that the line must be up.
    office.setFaults([]);
    await till.start();
    await till.page.getByRole("textbox").fill(office.pairingCodes[0]?.code ?? "");
    await till.page.keyboard.press("Enter");
    await desk.signIn();
    // Down again before the restore, or the restored order could be sent and change the contents
    // while they are compared.
    await goOffline();
    await desk.prepareRestore(last);
    await desk.restore();
    // The new computer keeps its own device document.
    expect(await desk.contents()).toEqual({ ...contents, devices: expect.any(String) });
    const nextOrder = await takeOrder();
    // The counter must have moved past the restored order's number, or two orders would share one.
    expect(nextOrder).not.toBe(unsentOrder);

    // The file is restored once more, although the new order was not sent.
    const sinceThen = { ...(await desk.contents()), devices: expect.any(String) };
    await desk.openScreen();
    await desk.prepareRestore(last);
    await picture("restore-unsent");
    await desk.restore();
    expect(await desk.contents()).toEqual({ ...contents, devices: expect.any(String) });
    await till.page.getByText(t.snapshotUnsent).scrollIntoViewIfNeeded();
    await picture("replaced");
    // The restore just done replaced data that held the new order. The snapshot of that data
    // brings the order back, although it was never sent.
    await desk.restore(t.snapshotRestore);
    expect(await desk.contents()).toEqual(sinceThen);

    office.setFaults([]);
    const arrived = () => office.archive.all("customers").filter(({ name }) => name === "Zarina Balouch");
    await expect.poll(arrived, { timeout: 60_000 }).toHaveLength(1);
    for (const number of [unsentOrder, nextOrder]) {
      const { id } = await cashier.orderAtHeadOffice(number);
      const payments = () => office.archive.all("payments").filter(({ orderId }) => orderId === id);
      await expect.poll(payments, { timeout: 60_000 }).toHaveLength(1);
    }
    // A backup carries no attached files, so the logos have to come from the head office again
    // once the line is up.
    await expect.poll(desk.attachedFiles, { timeout: 60_000 }).toEqual(logos);
    expect(till.pageErrors).toEqual([]);
  },
);

test("a power cut at any moment leaves all the old data or all the new", { timeout: 900_000 }, async () => {
  const { till, desk } = await openDesk("fa");
  const { t } = desk;
  await desk.setUp();
  let startedAt = performance.now();
  const file = await desk.backUp();
  const backupMs = performance.now() - startedAt;
  const backedUp = await desk.contents();
  await desk.prepareRestore(file);
  startedAt = performance.now();
  await desk.restore();
  const restoreMs = performance.now() - startedAt;

  await till.quit();
  // An old date makes the next start take a snapshot, which then holds the same as the backup just
  // restored.
  desk.changeSettings({ lastSnapshotDate: "2020-01-01" });
  await till.start();
  await desk.openScreen();
  const snapshot = (await till.invoke("backup:get-state")).snapshots[0]?.id ?? "";

  let customers = 0;
  /** Returns the contents, which now differ from the backup's and the snapshot's. */
  async function workOn() {
    // The first call gives "Customer 1" the number 09351112001. Both are new in each call, so
    // every round starts from contents not seen before.
    await desk.registerCustomer(`Customer ${++customers}`, `0935111${2000 + customers}`);
    return desk.contents();
  }
  /** The pause only picks the moment of the crash. The test must pass whichever it is. */
  async function cutPowerWithin(ms: number, what: string, before = () => {}) {
    const after = Math.round(Math.random() * ms);
    await pause(after);
    before();
    await till.crash();
    await till.start();
    await desk.openScreen();
    const contents = await desk.contents();
    console.log(`${what}, cut after ${after} of ${Math.round(ms)} ms: customers ${contents["customers"]}`);
    return contents;
  }

  for (let round = 0; round < Number(BACKUP_KILLS); round++) {
    let old = await workOn();
    await desk.press(t.backupNow);
    // Unlike the two cuts below, this one allows a single outcome, because a backup must not
    // change the data it reads.
    expect(await cutPowerWithin(backupMs, "backup")).toEqual(old);

    await desk.prepareRestore(file);
    await desk.press(t.restoreGo);
    // A restore keeps the till's own device document.
    const restored = { ...backedUp, devices: expect.any(String) };
    expect(await cutPowerWithin(restoreMs, "restore")).toBeOneOf([old, restored]);

    // The cut may have left the restored contents. A further customer makes them differ again, or
    // the two outcomes of the next cut could not be told apart.
    old = await workOn();
    await till.quit();
    desk.changeSettings({ pendingSnapshotRestore: snapshot });
    const swapping = till.launchAgain();
    // The cut is timed from the moment this setting is cleared. The swap takes about 80 ms, and
    // the usual 50 ms between polls could use up more than half of that, so it polls every
    // millisecond.
    await vi.waitUntil(() => desk.settings().pendingSnapshotRestore === null, { timeout: 30_000, interval: 1 });
    expect(await cutPowerWithin(SWAP_MS, "swap", () => swapping.kill("SIGKILL"))).toBeOneOf([old, backedUp]);
  }

  // Whatever the cuts left in the list must still be a complete, readable backup.
  for (const { id } of (await till.invoke("backup:get-state")).backups) {
    expect(await till.invoke("backup:validate", { id })).toEqual({ ok: true });
  }
});

/** About what the small shop's swap takes. */
const SWAP_MS = 80;
