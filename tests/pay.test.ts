/*
 * Drives a running till through its payouts screens and compares what they show with the records
 * that reach the office's archive. Both tests start a till of their own, and `onTestFinished`
 * stops it even when a step fails. `setFaults` cuts the till off from the office, and an empty
 * list reconnects it. Records arrive some time after that, so the archive is read through retrying
 * waits, while the screen is checked at once.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { fill } from "#ui/strings/fill.ts";
import { backupDesk } from "./backup-desk.ts";
import { Cashier } from "./cashier.ts";
import { startTill } from "./running-till.ts";
import { startStockedTill } from "./stocked-till.ts";

/**
 * Serves vitest's waits and Playwright's `waitFor` alike, as both take a `timeout` in
 * milliseconds.
 */
const WAIT = { timeout: 40_000 };

test("offline and by keyboard, a manager corrects a garment's pay, pays the artisan, and voids the payout", async () => {
  const till = await startTill({ country: "AE" });
  onTestFinished(() => till.stop());
  const { archive } = till.office;
  const manager = await Cashier.pairAndSignIn(till, "store_manager");
  const { page, t, dialog } = manager;
  const confirmation = page.getByRole("alertdialog");
  const { designerName: name } = archive.all("designer_assignments").findLast((spell) => spell.commissionAmount)!;
  const row = page.locator("#payouts-balances tbody tr").filter({ hasText: name });
  // Reads the fifth cell in hundredths by dropping all but the digits: 12.50 becomes 1250. A minus
  // sign would be lost too.
  const owed = async () => Number((await row.locator("td").nth(4).innerText()).replace(/\D/g, ""));

  async function giveReason(reason: string, action: string) {
    // Keys go to whatever has the focus, so typing must not start before the text area has it.
    await confirmation.locator("textarea:focus").waitFor();
    await manager.type(reason);
    await manager.use(confirmation.getByRole("button", { name: action }));
    await confirmation.waitFor({ state: "detached" });
  }

  async function correct(amount: string, reason: string) {
    await manager.use(manager.button(t.designCorrectPay).first());
    await dialog.locator("input:focus").waitFor();
    await manager.type(amount, "Tab");
    await manager.type(reason, "Tab", "Tab", "Enter");
    await page.locator("[data-slot=spells]").getByText(reason).waitFor();
    await dialog.waitFor({ state: "detached" });
  }

  // Set before the first change, so that all the steps up to `setFaults([])` happen without the
  // office.
  till.office.setFaults([{ kind: "gone" }]);
  await manager.use(page.getByRole("link", { name: t.navPayouts }).first());
  const before = await owed();

  await manager.use(row.getByRole("link"));
  await correct("99", "Typed by mistake");
  await manager.use(page.locator("p", { hasText: "Typed by mistake" }).getByRole("button"));
  await giveReason("Wrong amount", t.designCorrectionWithdrawConfirm);
  await correct("12.50", "Fine stitching");
  await manager.use(page.locator("[data-slot=owed] a"));
  // Just the 12.50 may remain. Had the withdrawn 99 still counted, the debt would have grown by
  // 11150.
  expect(await owed()).toBe(before + 1250);

  await manager.use(manager.button(fill(t.staffPayName, { name })));
  await manager.waitForFocus(dialog.locator("#payout-amount"));
  // Enter alone accepts the amount already filled in, which the archive check below expects to be
  // the whole debt.
  await manager.press("Enter");
  await row.getByText(t.payoutsSettled).waitFor();
  await dialog.waitFor({ state: "detached" });

  // Relies on the history listing the newest payout first.
  await manager.use(page.locator("#payouts-history tbody tr").first().getByRole("button"));
  await giveReason("Paid the wrong person", t.payoutVoidConfirm);
  expect(await owed()).toBe(before + 1250);

  till.office.setFaults([]);
  // Takes the first payment with a `cancelledAt`, so the sample archive must not already hold a
  // voided one.
  const voided = () => archive.all("designer_payments").find(({ cancelledAt }) => cancelledAt);
  expect(await vi.waitUntil(voided, WAIT)).toMatchObject({ designerName: name, amount: { amount: before + 1250 } });
  // The corrections may arrive later than the payment, so they get a wait of their own. They must
  // stand last, in the order they were made.
  await vi.waitFor(() => {
    expect(archive.all("designer_pay_corrections").slice(-2)).toMatchObject([
      { reason: "Typed by mistake", cancellationReason: "Wrong amount" },
      { reason: "Fine stitching", type: "bonus" },
    ]);
  }, WAIT);
  expect(till.pageErrors).toEqual([]);
});

test("a till that has gone back to the morning's snapshot does not offer the day's payout again", async () => {
  const till = await startStockedTill("small");
  onTestFinished(() => till.stop());
  const { archive } = till.office;
  const { changeSettings } = backupDesk(till, "fa");
  await till.quit();
  // Changed while the till is down. The old date makes a snapshot due at the next start, before
  // the payout is made.
  changeSettings({ lastSnapshotDate: "2020-01-01" });
  await till.start();

  const manager = await Cashier.signIn(till, "store_manager");
  const { t, dialog } = manager;
  // `till.page` is looked up on each call, because the till is restarted between uses.
  const openPayouts = () => till.page.getByRole("link", { name: t.navPayouts }).first().click();
  const rows = () => till.page.locator("#payouts-balances tbody tr");
  await openPayouts();
  await manager.use(rows().first().getByText(t.payoutsPay, { exact: true }));
  await manager.enter(dialog.locator("#payout-note"), "After the snapshot", "Enter");
  const payout = () => archive.all("designer_payments").find(({ notes }) => notes === "After the snapshot");
  // The payout must have reached the office before the till goes back, or nothing could tell the
  // restored till about it.
  const { designerName } = await vi.waitUntil(payout, WAIT);

  const [snapshot] = (await till.invoke("backup:get-state")).snapshots;
  await till.quit();
  changeSettings({ pendingSnapshotRestore: snapshot!.id });
  // Set before the start, so that the restored till can't fetch the payout its snapshot lacks. It
  // must then report the missing ledger.
  till.office.setFaults([{ kind: "gone" }]);
  await till.start();
  await openPayouts();
  await till.page.getByText(t.errorLedgerNotReceived).waitFor();

  till.office.setFaults([]);
  await rows().first().waitFor(WAIT);
  // Once the ledger has arrived, the artisan paid after the snapshot must show as settled.
  expect(await rows().filter({ hasText: designerName }).innerText()).toContain(t.payoutsSettled);
});
