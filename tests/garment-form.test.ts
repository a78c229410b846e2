/*
 * Plays a cashier at a running till, with real keys and clicks, to check that the garment form
 * loses no input and shifts nothing under the hand. Each test starts a till of its own and stops
 * it at the end. The first drives the page directly: it holds the draft store shut, fills the form
 * by keyboard, then lets the writes through and compares the form after a reload. The others go
 * through a Cashier and largely compare places measured before and after a step.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { changed } from "#dev/head-office/devices.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { Cashier } from "./cashier.ts";
import { openOrderAsManager, startGarment } from "./garment-page.ts";
import { SCALED_WINDOW, startTill } from "./running-till.ts";

const PICTURES = join(import.meta.dirname, "..", "build", "screenshots");
mkdirSync(PICTURES, { recursive: true });

/** A transaction that stays open until `releaseDrafts()`: no write of a draft gets past it. */
const BLOCK_DRAFTS = `new Promise((blocked) => {
  indexedDB.open("korvanest_pos").onsuccess = ({ target: { result: database } }) => {
    const drafts = (mode) => database.transaction("order_drafts", mode).objectStore("order_drafts");
    const held = drafts("readwrite");
    let isHeld = true;
    const spin = () => isHeld && (held.count().onsuccess = () => (blocked(), spin()));
    spin();
    globalThis.releaseDrafts = () => new Promise((written) => {
      isHeld = false;
      drafts("readonly").count().onsuccess = () => (database.close(), written());
    });
  };
})`;

/**
 * ariaChecked is null on a control without that attribute, so a text field gives its value and a
 * tile gives true or false. Hidden inputs and fields with quantity in their id are left out.
 */
const FORM_STATE = `({
  total: document.querySelector("[data-slot=payable]").textContent,
  controls: [...document.querySelectorAll("[id^=garment-field-]:not([id*=quantity]) :is(input:not([aria-hidden]), textarea, [aria-checked])")]
    .map((control) => control.ariaChecked ?? control.value),
})`;

/** What the focused control takes. */
const FOCUSED_KIND = `[
  ["notes", "textarea"],
  ["tile", "[aria-checked=false]"],
  ["quantity", "[data-slot=input-group] input"],
  ["number", "input[inputmode]"],
  ["text", "input"],
].find(([, selector]) => document.activeElement.matches("[id^=garment-field-]:not([id*=cloth]) " + selector))?.[0]`;

/** Tabs through the form and answers everything, with no pause between keys. Returns the texts that were typed. */
async function fillByKeyboard(page: Page, t: Strings): Promise<string[]> {
  const typed: string[] = [];
  await page.getByRole("button", { name: t.orderCollapseAll }).focus();
  // The bound turns a focus that never reaches the notes into an error instead of an endless loop.
  for (let presses = 0; presses < 150; presses++) {
    await page.keyboard.press("Tab");
    // The kinds are tried from narrow selectors to wide ones, since a quantity input would also
    // match as text. Anything outside the garment fields, or in one with cloth in its id, gives
    // undefined and is tabbed past.
    const kind = await page.evaluate<string | undefined>(FOCUSED_KIND);
    if (kind === "tile") await page.keyboard.press("Space");
    if (kind === undefined || kind === "tile") continue;
    // Text and notes have no entry here and get the number of the press, as in zari 12, so a text
    // that is lost or lands in another field shows up in the comparison.
    const text = { quantity: "2", number: "41.5" }[kind] ?? `zari ${presses}`;
    await page.keyboard.type(text);
    typed.push(text);
    if (kind === "notes") return typed;
  }
  throw new Error("The tab key does not lead to the notes.");
}

test("a garment of every line is typed while the store does not answer, and nothing is lost", async () => {
  const till = await startTill();
  const { office, page } = till;
  try {
    await page.getByRole("textbox").fill(office.pairingCodes[0]?.code ?? "");
    await page.keyboard.press("Enter");
    const t = await openOrderAsManager(till);
    const formState = () => page.evaluate<{ total: string; controls: string[] }>(FORM_STATE);

    for (const line of office.archive.all("brands")[0]?.enabledBusinessLines ?? []) {
      // The shop's retail line sells goods only, and has no form.
      if (!office.archive.all("attribute_groups").some(({ businessLine }) => businessLine === line)) continue;
      await startGarment(page, line, t);
      const empty = await formState();
      // The held transaction keeps itself alive by making a new request in each success callback,
      // and IndexedDB lets a later write to the same store start only when it has ended. The
      // promise resolves on the first count, so the block is in force before a key is pressed.
      await page.evaluate(BLOCK_DRAFTS);
      const typed = await fillByKeyboard(page, t);
      const shown = await formState();
      // What remains after dropping tile states and empty fields must be the typed texts in tab
      // order: true, false, 41.5, zari 9 and an empty value leave 41.5 and zari 9.
      expect(shown.controls.filter((value) => !["true", "false", ""].includes(value))).toEqual(typed);
      expect(shown).not.toEqual(empty);

      // Its read-only count queues behind the drafts already waiting to be written, so the page is
      // not reloaded until they are stored.
      await page.evaluate("releaseDrafts()");
      await page.reload();
      await page.locator("#garment-field-__notes__").waitFor();
      await expect.poll(formState).toEqual(shown);
      await page.screenshot({ path: join(PICTURES, `garment-${line}.png`) });
      const pieces = page.locator("#garment-field-__quantity__ input");
      // Half a piece is refused once the field is left, so the Tab has to come before the check.
      await pieces.fill("2.5");
      await page.keyboard.press("Tab");
      // The message that appears must not take the focus back.
      expect(await pieces.and(page.locator("[aria-invalid=true]:not(:focus)")).count()).toBe(1);
      await page.getByRole("button", { name: t.orderRemoveGarment }).press("Enter");
      await page.locator("#order-business-line:enabled").waitFor();
    }
    expect(till.pageErrors).toEqual([]);
  } finally {
    await till.stop();
  }
});

test("the notice of a missing answer moves nothing as it goes, so a double click chooses one option", async () => {
  const till = await startTill({ country: "US" });
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  const { page, t } = cashier;
  await cashier.openNewOrder();
  await cashier.chooseLine("mens");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.addGarment();
  await cashier.press("F10");
  const notice = page.getByRole("status").filter({ hasText: t.orderBlockedAnnounce });
  await notice.waitFor();
  // The refusal puts the focus on an option, and the label around it is what gets clicked, so its
  // position may be read only after that.
  await cashier.waitForFocus(page.getByRole("radio"));
  const red = page.locator("[id^=garment-field-] [data-invalid=true]");
  expect(await red.count()).toBeGreaterThan(0);
  const missing = page.locator("label:has(:focus)");
  const wanted = await missing.innerText();
  // The point is fixed while the notice is still up. Both clicks use it, so if the form shifted
  // when the notice went, the second click would hit something else and the list of checked
  // options could differ.
  const { x = 0, y = 0 } = (await missing.boundingBox()) ?? {};
  await page.mouse.click(x + 20, y + 20);
  await notice.waitFor({ state: "detached" });
  await page.mouse.click(x + 20, y + 20);
  // Nothing tells that the second press has had its effect.
  await page.waitForTimeout(500);
  expect(await page.locator("label:has([role=radio][aria-checked=true])").allInnerTexts()).toEqual([wanted]);

  // Notices may lie over the form's lower edge, but an option that is pressed there stays under the hand.
  const option = page.locator("label:has([role=radio])").last();
  const place = async () => (await option.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const { y: top, height } = await place();
  // The option's lower edge ends up about 20 pixels above the window's: a top of 600 and a height
  // of 48.5 give a window 669 high.
  await till.resize({ width: 1366, height: Math.ceil(top + height) + 20 });
  const before = await place();
  await page.mouse.click(before.x + before.width / 2, before.y + height / 2);
  await option.locator("[aria-checked=true]").waitFor();
  expect(await place()).toEqual(before);

  // A garment that is added later was not refused.
  await cashier.addGarment();
  // Counting does not wait, so the second garment must be on the page before the red fields are
  // counted.
  await page.getByRole("heading", { name: `${t.orderGarment} 2` }).waitFor();
  expect(await red.count()).toBe(0);
});

test("in a small window a garment's price stands free of the note that something is to be put right", async () => {
  const till = await startTill();
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  const { page, t } = cashier;
  await till.resize({ width: 1024, height: 720 });
  await cashier.openNewOrder();
  await cashier.chooseLine("womens");
  await cashier.addGarment();
  await page.getByRole("radio").last().press("Space");
  await cashier.cutCloth("KH-BLK", "900");
  const card = page.locator("li button[aria-current=true]");
  const note = await card.getByText(t.orderIssuesToFix).boundingBox();
  // A missing note yields NaN for the limit, and no comparison with NaN holds, so the test cannot
  // pass without it. A note at 300 with a height of 20 wants the price at 320 or further down.
  const price = await card.locator("span[dir=ltr]").last().boundingBox();
  // Beside the note there is no room for a price in millions.
  expect(price?.y).toBeGreaterThanOrEqual((note?.y ?? Number.NaN) + (note?.height ?? 0));
});

test("in a small window nothing moves when saved measurements are used, and an order's terms are in sight", async () => {
  const till = await startTill({ country: "PK" });
  onTestFinished(() => till.stop());
  const cashier = await Cashier.pairAndSignIn(till);
  const { page, t } = cashier;
  const { archive } = till.office;
  await till.resize({ width: 1024, height: 720 });
  const saved = archive.all("customer_profiles").find(({ businessLine }) => businessLine === "mens");
  await cashier.openNewOrder();
  await cashier.chooseLine("mens");
  await cashier.findCustomer(archive.get("customers", saved?.customerId ?? "")?.phone ?? "");
  await cashier.addGarment();
  const places = () =>
    Promise.all(
      [page.getByRole("radio").first(), cashier.button(t.profileUse), cashier.button(t.orderDuplicateGarment)].map(
        (control) => control.boundingBox(),
      ),
    );
  const before = await places();
  await cashier.use(cashier.button(t.profileUse));
  await cashier.use(cashier.dialog.getByRole("button", { name: t.profileUse }));
  await cashier.dialog.waitFor({ state: "detached" });
  // The undo button marks that the measurements are in; places read before that could be equal
  // merely because nothing had happened yet.
  await cashier.button(t.profileUndo).waitFor();
  expect(await places()).toEqual(before);

  // Whoever corrects one of them can still take back the others.
  const sizes = page.locator("[id^=garment-field-]:not([id*=__]) [data-slot=field] input");
  const [first, last] = [sizes.first(), sizes.last()];
  await cashier.enter(first, "44");
  await cashier.use(last);
  // The last size is only visited, not changed, so undoing empties it, while the 44 typed into the
  // first is kept.
  await cashier.press("Tab");
  expect(await last.and(page.locator(":focus")).count()).toBe(0);
  await cashier.use(cashier.button(t.profileUndo));
  await expect.poll(() => last.inputValue()).toBe("");
  expect(await first.inputValue()).toBe("44");

  // A long name and what the shop owes push nothing out of sight that the order still needs.
  await till.resize(SCALED_WINDOW);
  const paid = archive.all("orders").findLast((order) => order.paymentStatus === "paid" && !order.cancelledAt);
  const garments = archive.all("order_details").filter(({ orderId }) => orderId === paid?.id);
  const owed = archive.get("customers", paid?.customerId ?? "");
  if (!owed) throw new Error("Nobody in the sample shop has paid.");
  // With each garment of a paid order cut to an amount of 1, the customer has paid more than the
  // order now costs, and the shop owes the rest.
  archive.commit([
    ["customers", changed(owed, { name: "Syed Muhammad Abdur Rehman Khan Bahadur Qureshi Al-Hashmi" })],
    ...garments.map(
      (one) => ["order_details", changed(one, { unitAmount: { ...one.unitAmount, amount: 1 } })] as const,
    ),
  ]);
  await cashier.press("F8");
  await cashier.openNewOrder();
  // The observer reports soon after it starts observing, with the share of the element that is
  // visible. A selector that matches nothing makes observe throw, which rejects the promise and
  // fails the test.
  const isInSight = (selector: string) =>
    page.evaluate<boolean>(`new Promise((answer) =>
      new IntersectionObserver(([{ intersectionRatio }]) => answer(intersectionRatio > 0.95))
        .observe(document.querySelector("[data-order-rail] ${selector}")))`);
  // Whoever looks elsewhere before registering somebody has closed the list of those found.
  await page.getByLabel(t.orderCustomerSearch).fill("Zubaida Khan");
  await page.getByRole("heading", { level: 1 }).click();
  await cashier.button(t.orderNewCustomer).click();
  await page.getByRole("form", { name: t.orderNewCustomer }).waitFor();
  await cashier.press("Escape");
  await cashier.findCustomer(owed.phone);
  // The link to the paid order shows that what is known of this customer has arrived, so the terms
  // are measured with it in place.
  await page.locator(`a[href*="${paid?.id}"]`).waitFor();
  const terms = [`[aria-label='${t.orderChangeCustomer}']`, "#order-business-line", "summary"];
  expect(await Promise.all(terms.map(isInSight))).toEqual([true, true, true]);
  await page.locator("summary").click();
  await expect.poll(() => isInSight("#order-promised-day button")).toBe(true);
  await page.locator("summary").click();

  // Whoever adds several garments presses the same place again.
  await cashier.chooseLine("zehdoozi");
  const add = cashier.button(t.orderAddGarment);
  await cashier.waitForFocus(add);
  const place = await add.boundingBox();
  await add.click();
  await page.getByRole("heading", { name: `${t.orderGarment} 1` }).waitFor();
  expect(await add.boundingBox()).toEqual(place);
});
