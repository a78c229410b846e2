import { readdirSync, rmSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { isSoundCopy } from "#bridge/backup.ts";
import { DATABASE } from "#main/backup/snapshots.ts";
import { MAIN_PROFILE, USER_FOLDER } from "#main/shell/chromium/profile.ts";
import { backupDesk } from "./backup-desk.ts";
import { Cashier } from "./cashier.ts";
import { type RunningTill, startTill } from "./running-till.ts";

test("a till whose database was damaged says what is missing, offers the newest sound copy, and repeats no number", async () => {
  const till = await startTill({ size: "small" });
  onTestFinished(() => till.stop());
  const { office } = till;
  const cashier = await Cashier.pairAndSignIn(till);
  const { t } = cashier;
  const desk = backupDesk(till);
  const [customer] = cashier.customers();
  async function takeOrder(): Promise<string> {
    await cashier.openNewOrder();
    await cashier.chooseLine("mens");
    await cashier.findCustomer(customer?.phone ?? "");
    await cashier.addGarment();
    await cashier.openPayment();
    return cashier.confirmPayment();
  }
  /** What the button does, which also starts the till again. */
  async function restoreOffered(replacesDamage: boolean): Promise<void> {
    await till.page.getByRole("button", { name: t.snapshotRestore }).waitFor();
    const { snapshots } = await till.invoke("backup:get-state");
    await till.quit();
    const id = snapshots.find(isSoundCopy)?.id ?? "";
    desk.changeSettings({ pendingSnapshotRestore: id, replacesUnsentWork: replacesDamage, replacesDamage });
    await till.start();
  }

  office.setFaults([{ kind: "gone" }]);
  const first = await takeOrder();
  await till.quit();
  desk.changeSettings({ lastSnapshotDate: "2020-01-01" });
  await till.start();
  await cashier.waitForShell();
  const second = await takeOrder();
  await till.quit();
  // After a power cut, the file of the latest writes can be empty. The browser takes it as it is.
  for (const path of databaseFiles(till, /\d\.log$/)) truncateSync(path);
  await till.start();
  await till.page.getByText(t.dataLossTitle).waitFor();
  await till.page.getByText(second).first().waitFor();
  const third = await takeOrder();
  await till.quit();
  // Without this one it can neither open nor delete the database.
  for (const path of databaseFiles(till, /MANIFEST/)) rmSync(path);
  desk.changeSettings({ lastSnapshotDate: "2020-01-01" });
  await till.start();
  await till.page.getByRole("heading", { name: t.startupFailedTitle }).waitFor();
  await restoreOffered(true);
  await till.page.getByText(`${second} – ${third}`).first().waitFor();
  await till.quit();
  // Without this file the browser takes the database for a new one, and says nothing.
  for (const path of databaseFiles(till, /CURRENT$/)) rmSync(path);

  await till.start();
  await till.page.getByRole("heading", { name: t.dataLossTitle }).waitFor();
  await till.page.getByText(third).first().waitFor();
  expect(await desk.contents()).toMatchObject({ orders: "0 " });
  await restoreOffered(false);
  await Cashier.signIn(till);
  await till.page.getByText(t.dataLossTitle).waitFor();
  office.setFaults([]);
  await cashier.orderAtHeadOffice(first);
  expect([first, second, third]).not.toContain(await takeOrder());
}, 600_000);

function databaseFiles({ userData }: RunningTill, names: RegExp): string[] {
  const storage = join(userData, MAIN_PROFILE, USER_FOLDER, DATABASE);
  const files = readdirSync(storage, { recursive: true, encoding: "utf8" });
  return files.filter((name) => names.test(name)).map((name) => join(storage, name));
}
