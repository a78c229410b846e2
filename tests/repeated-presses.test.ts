/*
 * Presses places on the screen instead of controls, to prove that a quick second press does not
 * land on something that has moved under the hand. One long test leads a single till through
 * garments, pieces, a length, payment, a return and a refused order. Each part needs the state the
 * part before it left, such as the paid order that is then returned. Changes to the goods are
 * committed in the head office's archive, and the till is expected to follow them.
 */
import type { Locator } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { changed } from "#dev/head-office/devices.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { Cashier } from "./cashier.ts";
import { startTill } from "./running-till.ts";

/** As the hand does it: not on a control, but on the place where it was seen. */
async function placeOf(control: Locator, across = 0.5) {
  // The box is read once, now, and the returned function keeps clicking there even if the control
  // moves or disappears. With x 100, width 200 and across 0.9 that is 280.
  const { x = 0, y = 0, width = 0, height = 0 } = (await control.boundingBox()) ?? {};
  const page = control.page();
  return async (times = 1) => {
    for (let press = 0; press < times; press++) {
      await page.mouse.click(x + width * across, y + height / 2);
      // Gives the page time to settle, so the next press meets the layout that the last one
      // caused.
      await page.waitForTimeout(600);
    }
  };
}

test("what is pressed next is still where it was: pieces, the keys for a length, and goods that come back", async () => {
  const till = await startTill({ country: "US" });
  onTestFinished(() => till.stop());
  // The sample shop may have too little of anything at any hour.
  const { archive } = till.office;
  archive.commit(archive.all("products").map((one) => ["products", changed(one, { sellWhenOutOfStock: true })]));
  const cashier = await Cashier.pairAndSignIn(till);
  const { page, t, dialog } = cashier;
  const goods = page.getByRole("region", { name: t.goodsModeGoods });
  const titleOf = (isWanted: (unit: string, choices: number) => boolean) =>
    archive.all("products").find(({ unit, options }) => isWanted(unit, options.length))?.title ?? "";
  const submit = dialog.locator("[type=submit]");
  await cashier.openNewOrder();

  await cashier.chooseLine("alterations");
  await cashier.addGarment();
  await cashier.button(t.orderDuplicateGarment).click();
  const copy = page.getByRole("heading", { name: `${t.orderGarment} 2` });
  await copy.waitFor();
  const pressBin = await placeOf(cashier.button(t.orderRemoveGarment));
  // The second press falls where the bin was after the copy has gone, and must not take the
  // remaining garment as well.
  await pressBin(2);
  await copy.waitFor({ state: "detached" });
  expect(await cashier.button(t.orderRemoveGarment).count()).toBe(1);
  await cashier.button(t.orderRemoveGarment).click();

  await cashier.chooseLine("retail");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");

  await goods.getByText(titleOf((unit, choices) => unit === "pcs" && choices > 0)).click();
  const pressRow = await placeOf(dialog.locator("li button").first(), 0.9);
  await pressRow(3);
  await expect.poll(() => submit.innerText()).toContain("3");
  await submit.click();
  await dialog.waitFor({ state: "detached" });

  // Finds a variant whose product is sold by the metre, because scanning it brings up the keys for
  // a length.
  const cloth = archive.all("product_variants").find(({ productId }) => {
    return archive.get("products", productId)?.unit === "m";
  });
  await cashier.scan(cloth?.barcodes[0]?.value ?? "");
  const key = (name: string) => dialog.getByRole("button", { name, exact: true });
  await key("1").waitFor();
  const [one, two] = [await placeOf(key("1")), await placeOf(key("2"))];
  // Awaited only after the places were taken: text that arrives late must not push the keys away.
  await dialog.getByText(t.goodsOtherBranches).waitFor();
  await one();
  await two();
  await expect.poll(() => dialog.getByRole("textbox").inputValue()).toBe("12");
  await submit.click();
  await dialog.waitFor({ state: "detached" });

  await cashier.openPayment();
  const removeTender = dialog.getByRole("button", { name: t.paymentRemoveMethod });
  for (const count of [2, 3]) {
    await cashier.button(t.paymentAddMethod).click();
    await expect.poll(() => removeTender.count()).toBe(count);
  }
  const pressRemove = await placeOf(removeTender.nth(1));
  // Out of three payment methods the first press removes the middle one. The second must hit
  // nothing, so two remain and not one.
  await pressRemove(2);
  expect(await removeTender.count()).toBe(2);
  // The focus goes to an amount, where Enter pays.
  await cashier.use(removeTender.last());
  await cashier.press("Enter");
  // Nothing is expected to happen, so there is no event to wait for, only time.
  await page.waitForTimeout(1200);
  expect(await dialog.count()).toBe(1);
  const order = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  await cashier.openOrder(formatOrderNumber(order));
  await cashier.use(cashier.button(t.retAction));
  const more = cashier.button(t.stepperIncrease);
  await more.nth(1).waitFor();
  // Both places are taken before either press, so the test fails if the first press shifts the
  // second line.
  const [first, second] = [await placeOf(more.first()), await placeOf(more.last())];
  await first();
  await second();
  const reasons = cashier.button(t.retReasonDamaged);
  await expect.poll(() => reasons.count()).toBe(2);
  // Two lines now ask for a reason, and neither press may have chosen one by accident.
  expect(await reasons.and(page.locator("[aria-pressed=true]")).count()).toBe(0);

  await cashier.press("F1");
  await cashier.use(page.getByRole("alertdialog").getByRole("button").last());
  await cashier.chooseLine("retail");
  const [piece] = cashier.piecesForSale();
  await cashier.scan(piece?.barcode ?? "");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.reach(page.locator("li input[inputmode=numeric]"));
  await cashier.openPayment();
  // The goods are withdrawn while the payment dialog is open, so that the order is refused when it
  // is confirmed.
  archive.commit(archive.all("products").map((product) => ["products", changed(product, { status: "archived" })]));
  await page.locator("li[data-state=unavailable]").waitFor();
  // Once the order is refused, the quantity has the focus for a moment.
  const changesQuantity = page.evaluate<boolean>(`new Promise((resolve) => {
    const quantity = document.querySelector("li input[inputmode=numeric]");
    const isTyped = () => quantity.dispatchEvent(new KeyboardEvent("keydown", { key: "5", cancelable: true }));
    const press = () => resolve(document.activeElement === quantity && isTyped());
    quantity.addEventListener("focus", () => setTimeout(press));
  })`);
  // The listener above is set up first, because the focus passes too quickly to be caught
  // afterwards.
  await cashier.press("Enter");
  // False means that the focus had already moved on, or that the typed 5 was prevented.
  expect(await changesQuantity).toBe(false);
});
