/*
 * Runs two tills against one head office and amends the same order on both, to see which changes
 * merge, which are refused and what each person is told. `amending` wraps the amend screen of one
 * till, and the test compares what the screens show with the head office's records. Stages
 * alternate between online and cut off: a fault is set, both tills work apart, and `syncNow` lifts
 * the fault and syncs them. Each stage builds on the garments, payments and stock left by the one
 * before, so their order matters.
 */
import type { Locator } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { recordOfGarment } from "#shared/business/orders/amendments.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { computeOnHand } from "#shared/business/stock/ledger.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { Cashier } from "./cashier.ts";
import { type RunningTill, startSecondTill, startTill } from "./running-till.ts";

/**
 * For `vi.waitFor`, which repeats a check until it passes. A change may have to go from one till
 * through head office to the other before it does.
 */
const SYNCED = { timeout: 60_000, interval: 100 };

/** The cloth that the order's branch has most of. */
function plentifulCloth({ office: { archive } }: RunningTill, { storeId }: Order) {
  const onHand = (id: string) =>
    computeOnHand(archive.all("stock_movements").filter((row) => row.storeId === storeId && row.variantId === id));
  const [cloth] = archive
    .all("product_variants")
    .filter(({ tracked, productId }) => tracked && archive.get("products", productId)?.unit === "m")
    .sort((a, b) => onHand(b.id) - onHand(a.id));
  if (!cloth) throw new Error("The sample shop has no cloth.");
  // `onHand` adds up the movements anew at each call, so a caller can wait for it to change.
  return { sku: cloth.sku, onHand: () => onHand(cloth.id) };
}

/** A person on the amend screen of one order. */
function amending(cashier: Cashier, order: Order) {
  const { page, t } = cashier;
  // Ids containing a double underscore belong to the cloth and the notes, so this leaves the
  // measurements, in the order that `nth` relies on.
  const measurements = page.locator("[id^=garment-field-]:not([id*=__]) input[inputmode=decimal]");
  const notes = page.locator("#garment-field-__notes__ textarea");
  // `pushState` fires no event of its own, so `popstate` is sent by hand to tell the router. The
  // page is not reloaded, and what the till holds in memory survives.
  const goTo = (path: string) =>
    page.evaluate(`history.pushState(null, "", "${path}"), dispatchEvent(new PopStateEvent("popstate"))`);
  const rows = page.locator("[data-slot=screen] ol > li > button");
  return {
    measurements,
    notes,
    rows,
    goTo,
    totals: () => page.locator("[data-slot=screen] dl").first().innerText(),
    async open() {
      await goTo(pathTo(ROUTES.amendOrder, { orderId: order.id }));
      await page.getByRole("heading", { name: t.orderAmendTitle }).waitFor();
      await cashier.use(rows.first());
    },
    async changeLength(length: string) {
      const box = page.locator("#garment-field-__cloth__ input[inputmode=decimal]").first();
      await cashier.enter(box, length, "Tab");
    },
    /** Adds a copy of the open garment, which has cloth from stock. The copy gets none. */
    async addCopy() {
      await cashier.use(cashier.button(t.orderDuplicateGarment));
      await page.getByText(t.orderCopyDropped).waitFor();
      const cloth = page.locator("#garment-field-__cloth__");
      // The copy arrives without cloth, and this says that it needs none. So a copy changes the
      // garments and the total, but never the stock.
      await cloth.getByRole("button", { name: t.clothModeNone, exact: true }).click();
      await this.save();
    },
    /** On the order's own page. */
    async cancel(button: Locator) {
      await goTo(pathTo(ROUTES.orderSummary, { orderId: order.id }));
      await cashier.use(button);
      const dialog = page.getByRole("alertdialog");
      await cashier.waitForFocus(dialog.getByRole("textbox"));
      await cashier.type("Not wanted");
      await page.screenshot({ path: "artefacts/cancel.png" });
      await cashier.use(dialog.getByRole("button", { name: t.orderCancelConfirm }));
      await dialog.waitFor({ state: "detached" });
    },
    // Waits for the text that the save should lead to. A caller expecting a refusal passes that
    // message instead.
    async save(expected = t.orderGarmentSaved) {
      await cashier.use(cashier.button(t.orderSaveGarment));
      await page.getByText(expected).waitFor();
    },
  };
}

test("two tills amend one order, online and offline, and no change is lost silently", async () => {
  const first = await startTill();
  onTestFinished(() => first.stop());
  const { office } = first;
  const { archive } = office;
  const ali = await Cashier.pairAndSignIn(first, "store_manager");
  const second = await startSecondTill(first);
  onTestFinished(() => second.stop());
  const bita = await Cashier.pairAndSignIn(second, "store_manager");
  const order = await ali.takeOrder("mens");
  const [a, b] = [amending(ali, order), amending(bita, order)];
  // Read anew at each call, because head office gains garments during the test.
  const garments = () => archive.all("order_details").filter(({ orderId }) => orderId === order.id);
  const numbersAtHeadOffice = () => recordOfGarment(garments()[0]!).entries.map(({ numberValue }) => numberValue);
  // Lifts the fault before pressing the button on each till. Which till's changes arrive first is
  // left open, so the checks after it must hold either way.
  const syncNow = async () => {
    office.setFaults([]);
    for (const [cashier, screen] of [
      [ali, a],
      [bita, b],
    ] as const) {
      await screen.goTo(ROUTES.sync.path);
      await cashier.use(cashier.page.getByRole("button", { name: cashier.t.syncNow, exact: true }).first());
    }
  };

  await b.goTo(pathTo(ROUTES.amendOrder, { orderId: "no-such-order" }));
  await bita.page.getByRole("heading", { name: bita.t.orderNotFound }).waitFor();

  // An untouched garment follows the other till.
  const cloth = plentifulCloth(first, order);
  // The stock before any cloth is cut for this test. Later checks subtract from it, and the last
  // one expects it back in full.
  const uncut = cloth.onHand();
  // Both screens are open before the change, so the first till has to show 101 without being
  // reopened.
  await Promise.all([a.open(), b.open()]);
  await bita.enter(b.measurements.first(), "101");
  await bita.cutCloth(cloth.sku, "2");
  await b.save();
  await vi.waitFor(() => expect(cloth.onHand()).toBeCloseTo(uncut - 2), SYNCED);
  await vi.waitFor(async () => expect(await a.measurements.first().inputValue()).toBe("101"), SYNCED);

  // An edited one keeps what was typed, also when its row is pressed, and is not saved over the other till's change.
  await ali.enter(a.notes, "Wide cuffs");
  await ali.use(a.rows.first());
  expect(await a.notes.inputValue()).toBe("Wide cuffs");
  const before = await a.totals();
  await bita.enter(b.measurements.first(), "102");
  await b.save();
  await b.addCopy();
  // The copy raises the total, so a new total shows that the other till's changes have arrived
  // here. Saving earlier might meet no conflict at all.
  await vi.waitFor(async () => expect(await a.totals()).not.toBe(before), SYNCED);
  await a.save(ali.t.errorWriteConflict);
  await ali.page.screenshot({ path: "artefacts/amend-conflict.png" });
  await ali.use(ali.button(ali.t.orderDiscardChanges));
  // Discarding must bring up the other till's 102, not the 101 that was there when the typing
  // began.
  expect(await a.measurements.first().inputValue()).toBe("102");

  // Apart, each changes another measurement, both write the note and change the cloth, and both add a third garment.
  office.setFaults([{ kind: "gone" }]);
  // The second till added a copy last, so it goes back to the first garment, which both are to
  // change.
  await b.open();
  for (const [at, cashier, screen] of [
    [0, ali, a],
    [1, bita, b],
  ] as const) {
    // Ali sets the first measurement to 103 and Bita the second to 46. As they touch different
    // numbers, head office must end up with both.
    await cashier.enter(screen.measurements.nth(at), ["103", "46"][at] ?? "");
    await cashier.enter(screen.notes, `Note ${at}`);
    // 3 on one till and 4 on the other: only one can stand, unlike the measurements.
    await screen.changeLength(String(3 + at));
    await screen.save();
    await screen.addCopy();
  }
  await syncNow();
  await vi.waitFor(() => expect(numbersAtHeadOffice()).toEqual(expect.arrayContaining([103, 46])), SYNCED);
  // Gives the till that shows the text first, and fails only if neither does. The test can then go
  // on with whichever till was refused.
  const tillThatSays = (text: string) =>
    Promise.any(
      [ali, bita].map((one) =>
        one.page
          .getByText(text)
          .waitFor()
          .then(() => one),
      ),
    );
  await tillThatSays(ali.t.orderContestedAdvice);
  const refused = await tillThatSays(ali.t.garmentNumberTakenAdvice);
  await refused.page.screenshot({ path: "artefacts/amend-apart.png" });
  // The first garment, the copy made online, and one of the two third garments. The other one has
  // the same number and was refused.
  expect(garments()).toHaveLength(3);
  const twin = refused.page.getByRole("listitem").filter({ hasText: refused.t.garmentNumberTakenAdvice });
  expect(await twin.innerText()).toContain(formatOrderNumber({ ...order, detailNumber: 3 }));
  expect(await twin.getByRole("link").getAttribute("href")).toContain(order.id);
  expect(await twin.getByRole("button").count()).toBe(0);
  // Either length may have won, so the expected stock follows the quantity that head office holds:
  // uncut - 3 or uncut - 4.
  await vi.waitFor(() => expect(cloth.onHand()).toBeCloseTo(uncut - (garments()[0]?.cloth?.quantity ?? 0)), SYNCED);

  // Once the refused garment is cancelled, as the till advises, both show the same totals.
  const onRefusedTill = refused === ali ? a : b;
  await onRefusedTill.cancel(
    refused.page
      .getByRole("listitem")
      .filter({ hasText: refused.t.garmentNumberTaken })
      .getByRole("button", { name: refused.t.orderCancelGarment }),
  );
  await Promise.all([a.open(), b.open()]);
  await vi.waitFor(async () => expect(await a.totals()).toBe(await b.totals()), SYNCED);
  // Worked out from head office's own garments, so that two tills agreeing on a wrong total would
  // still fail.
  const { computedTotal } = orderTotals(order, garments(), [], "IRT");
  expect(await a.totals()).toContain(computedTotal.amount.toLocaleString("en"));

  // Apart, one takes all that is owed and the other adds a garment: the order is not filed as paid.
  office.setFaults([{ kind: "gone" }]);
  await b.addCopy();
  await a.goTo(pathTo(ROUTES.orderSummary, { orderId: order.id }));
  await ali.use(ali.button(ali.t.paymentTakeAction));
  // Enter accepts the amount in the box, so the box must have the focus first.
  await ali.dialog.locator("input:focus").waitFor();
  await ali.press("Enter");
  await ali.dialog.waitFor({ state: "detached" });
  await syncNow();
  const receipts = () => archive.all("payments").filter(({ orderId }) => orderId === order.id);
  // One payment was made with the order and one just now. The fourth garment is the copy added
  // while the tills were apart.
  await vi.waitFor(() => expect([receipts().length, garments().length]).toEqual([2, 4]), SYNCED);
  const whenPaid = Date.parse(receipts().at(-1)?.paidAt ?? "");
  await vi.waitFor(() => {
    const { paymentStatus, updatedAt = "" } = archive.get("orders", order.id) ?? {};
    // The status alone could be left from before the payment. An update later than `paidAt` shows
    // that the order was judged again with both the payment and the new garment.
    expect([paymentStatus, Date.parse(updatedAt) > whenPaid]).toEqual(["partially_paid", true]);
  }, SYNCED);

  // Apart, one cancels the order. The other changes the cloth and adds a garment, which both are then told of.
  office.setFaults([{ kind: "gone" }]);
  await a.cancel(ali.button(ali.t.orderCancelOrderAction));
  await b.open();
  // The order is already cancelled on the other till, but this one cannot know it yet.
  await b.changeLength("5");
  await b.save();
  await b.addCopy();
  await syncNow();
  const banners = [ali, bita].map(({ page, t }) => page.getByText(t.orderLeftoverGarment));
  await Promise.all(banners.map((banner) => banner.waitFor()));
  await bita.page.screenshot({ path: "artefacts/amend-leftover.png" });
  // Back to the full amount: neither the cancelled order nor the late change to 5 may keep any
  // cloth.
  await vi.waitFor(() => expect(cloth.onHand()).toBeCloseTo(uncut), SYNCED);
  // Both put the same cloth back, which is nothing for a person to settle. Only the garment from before is listed.
  const duplicates = await Promise.all([ali, bita].map(({ page, t }) => page.getByText(t.errorDuplicate).count()));
  // Added up over both tills, because the earlier refusal may have fallen on either.
  expect(sumOf(duplicates)).toBe(1);
  // Cancelled on one till only, yet the banner must go from both.
  await a.cancel(ali.button(ali.t.orderCancelGarment));
  await Promise.all(banners.map((banner) => banner.waitFor({ state: "detached" })));
  expect([...first.pageErrors, ...second.pageErrors]).toEqual([]);
});
