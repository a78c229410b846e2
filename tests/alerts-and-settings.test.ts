/*
 * Drives one running till through its pages, with a head office whose records and faults the tests
 * control. The first test voids a payment at head office and follows the alert from banner to
 * panel to the list of handled ones. The second changes settings, restarts the till, and then
 * makes saving fail. Both share the till and run in order, so the second starts with whoever the
 * first left signed in.
 */
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { STRIP_LIBRARY } from "#dev/shop/description.ts";
import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { fill } from "#ui/strings/fill.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import { Cashier } from "./cashier.ts";
import { canPrint, type PrintServer, startPrintServer } from "./print-server.ts";
import { type RunningTill, startTill } from "./running-till.ts";

/**
 * Stays undefined where `canPrint` says no. The printer steps of the second test are then skipped
 * and the rest still runs.
 */
let printServer: PrintServer | undefined;
let till: RunningTill;
let cashier: Cashier;

beforeAll(async () => {
  if (canPrint()) printServer = await startPrintServer();
  till = await startTill({ size: "small" });
  cashier = await Cashier.pairAndSignIn(till);
});

afterAll(async () => {
  await till.stop();
  await printServer?.stop();
});

test(
  "a voided payment alerts the manager and not the cashier, and only while online",
  { timeout: 120_000 },
  async () => {
    const { page, office } = till;
    const t = stringsFor("en");
    // The last device listed is taken for the till that was just paired. The manager and the
    // payment must both belong to its store, or the alert would not concern this till.
    const storeId = office.archive.all("devices").at(-1)?.storeId ?? "";
    const manager = office.signIns.find((one) => one.role === "store_manager" && one.storeIds.includes(storeId));
    const payment = office.archive.all("payments").findLast((one) => one.storeId === storeId && !one.cancelledAt);
    if (!manager || !payment) throw new Error("The sample shop lacks a manager or a payment.");
    const user = office.archive.get("users", manager.id) ?? manager;
    // The strings in `t` are English, so the manager must be too before taking over. Until then
    // the test looks only for names, the receipt number and the reason.
    office.archive.commit([["users", { ...user, languageCode: "en", version: user.version + 1 }]]);
    const voiding = { cancelledAt: new Date().toISOString(), cancellationReason: "Rung up twice" };
    office.archive.commit([["payments", { ...payment, ...voiding }]]);

    const bell = page.locator("header [data-slot=popover-trigger]:has(.lucide-bell)");
    const panel = page.locator("[data-slot=popover-content]");
    const banner = page.getByRole("alert").filter({ hasText: formatReceiptNumber(payment) });
    // Found by the reason and not by a button or a status, so the same locator still fits after
    // the alert is reviewed, and on the full list later.
    const row = page.getByRole("listitem").filter({ hasText: "Rung up twice" });

    await bell.press("Enter");
    // Counting does not wait. Only once the panel shows the manager's name does a count of 0 mean
    // that the cashier gets no alert.
    await panel.getByRole("button", { name: manager.name }).waitFor();
    expect(await row.or(banner).count()).toBe(0);

    await panel.getByRole("button", { name: manager.name }).press("Enter");
    await page.locator("input[type=password]:focus").waitFor();
    await cashier.type(STAFF_PASSWORD, "Enter");
    // The toast is in the language of the person who took over.
    await page.locator("[data-sonner-toast]", { hasText: fill(t.switchDone, { name: manager.name }) }).waitFor();
    await banner.waitFor();
    // On a new order nothing moves because a banner comes or goes.
    await cashier.press("F1");
    const search = page.getByLabel(t.orderCustomerSearch);
    await search.waitFor();
    // Measured while the banner is showing, and compared below once it is gone: equal boxes mean
    // that the banner moved nothing.
    const place = await search.boundingBox();

    office.setFaults([{ kind: "gone" }]);
    await bell.press("Enter");
    await panel.getByText(t.tlAlOffline, { exact: true }).waitFor();
    expect([await banner.count(), await search.boundingBox()]).toEqual([0, place]);
    office.setFaults([]);
    // The panel has stayed open since the fault was set, so the row must appear by itself once
    // head office answers again.
    await row.waitFor({ timeout: 60_000 });

    await row.getByRole("button", { name: t.alMarkReviewed }).press("Enter");
    await row.getByText(t.alReviewedByYou).waitFor();
    await banner.waitFor({ state: "detached" });
    // The pressed button is gone, but the keyboard is still in the panel.
    await panel.and(page.locator(":focus-within")).waitFor();

    await panel.getByRole("button", { name: t.tlAlSeeAll }).press("Enter");
    // The panel has to be gone first, or `row` could still match the alert in it instead of the
    // one on the full list.
    await panel.waitFor({ state: "detached" });
    await cashier.button(t.tlAlViewHandled).press("Enter");
    await row.getByText(t.alReviewedByYou).waitFor();
  },
);

test("theme, picture folder, printer and halt are kept over a restart", { timeout: 120_000 }, async () => {
  // Read from the page because the first test leaves the manager signed in, whose language may
  // differ from the cashier's.
  const t = stringsFor((await till.page.locator("html").getAttribute("lang")) ?? "");
  const openSettings = () => till.page.locator("nav a[href='/settings']").press("Enter");
  const pictures = join(till.userData, "pictures");
  mkdirSync(pictures);
  // Empty files will do, as only names are counted. Of these three, two give a code: the capitals
  // of "102.JPG" do not matter, and "notes.txt" is left out.
  for (const name of ["101.png", "102.JPG", "notes.txt"]) writeFileSync(join(pictures, name), "");
  till.answerDialogs(pictures);

  await openSettings();
  await cashier.button(t.settingsThemeDark).press("Enter");
  const library = () => till.page.getByRole("listitem").filter({ hasText: STRIP_LIBRARY });
  await library().getByRole("button").press("Enter");
  await library().getByText(`2 ${t.settingsLibraryCodes}`).waitFor();
  const receiptPrinter = () => till.page.getByRole("combobox", { name: t.settingsDocumentCustomerReceipt });
  if (printServer) {
    await receiptPrinter().press("Enter");
    await till.page.getByRole("option", { name: "Roll" }).click();
    await receiptPrinter().getByText("Roll").waitFor();
  }
  await till.page.getByRole("switch").press("Space");
  // The pill shows that the halt has taken effect. Quitting before that could lose it.
  await till.page.getByRole("link", { name: t.printingHaltedPill }).waitFor();

  await till.quit();
  await till.start();
  await openSettings();
  await library().getByText(pictures).waitFor();
  expect(await till.page.locator("html.dark").count()).toBe(1);
  if (printServer) await receiptPrinter().getByText("Roll").waitFor();

  // A folder in the place of the backup copy makes every write of the settings file fail.
  const { configPath } = await till.invoke("terminal:get-info");
  // Without `force` this throws if there is no backup copy, so it relies on the earlier changes
  // having written one.
  rmSync(`${configPath}.bak`);
  mkdirSync(`${configPath}.bak`);
  await till.page.getByRole("switch").press("Space");
  await till.page.getByText(t.settingsLoadFailed).waitFor();
  // The press would have ended the halt. As it could not be saved, the switch must still be on,
  // which also shows that the halt outlived the restart.
  expect(await till.page.getByRole("switch").isChecked()).toBe(true);
  await cashier.button(t.settingsClearFolder).press("Enter");
  // The message of the first failure may still be showing, so only a second one proves that
  // clearing the folder failed too.
  await till.page.getByText(t.settingsLoadFailed).nth(1).waitFor();
  await library().getByText(pictures).waitFor();
  expect(till.pageErrors).toEqual([]);
});
