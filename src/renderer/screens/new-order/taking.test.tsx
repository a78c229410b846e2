/*
 * Drives the new-order screen against a till database, from F10 through the payment dialog to the
 * order, its payments and what the screen says afterwards. Many tests begin with the dialog open
 * on a small retail order, then change the database or refuse certain writes before they confirm.
 * Others open the screen themselves, because they need garments, trial days or a person with fewer
 * rights. The screen follows the database with a delay, so the tests wait for words, focus or
 * elements before they go on. What was really stored is read back from the collections.
 */
import { act } from "react";
import { toast } from "sonner";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { money } from "#shared/utils/money.ts";
import { pressKeys, typeInto, untilShown } from "#ui/components/testing.tsx";
import { retireCustomer } from "#ui/db/customers/update-customer.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { commitDraft } from "#ui/db/orders/commit-draft.ts";
import { setDraftCloth } from "#ui/db/orders/draft-cloth.ts";
import { addDraftGarment } from "#ui/db/orders/draft-garments.ts";
import { readDraft, setDraftTrialDate, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import { noteRestore } from "#ui/db/replication/pull-state.ts";
import { SHIRT } from "#ui/db/testing/counter.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import { BRAND_ID, MARYAM } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { CUSTOMER_BOX_ID } from "#ui/features/customers/CustomerPicker.tsx";
import { focusGoodsScan, TAKE_BUTTON_ID } from "#ui/screens/new-order/focus.ts";
import { BARCODES, CUSTOMER_ID, dialog, openScreen } from "#ui/screens/new-order/testing.tsx";
import { findUnprintedOrder, notePrinted } from "#ui/screens/new-order/unprinted-order.ts";
import { WORDS } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { formatMoney } from "#ui/utils/amounts.ts";
import { weekdayDayText } from "#ui/utils/brand-dates.ts";

// The page's own memory would outlive the test's till.
afterEach(() => localStorage.clear());

/** A belt and a cap for 400, with the payment dialog open. */
async function openPayment(can?: SessionValue["can"]) {
  // `can` decides which rights the person at the till has. The tests that pass it take away a
  // single right.
  const screen = await openScreen("retail", {}, can);
  const { database, draftId, scan, press, click } = screen;
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  scan(BARCODES.belt);
  scan(BARCODES.cap);
  // This button shows that the screen has read the customer and not just their id.
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  async function take() {
    press("F10");
    await untilShown(WORDS.paymentTakeAndPay);
  }
  // The dialog is opened once here. Tests that cancel it call `take` again.
  await take();
  return {
    ...screen,
    take,
    confirm: () => click(WORDS.paymentTakeAndPay),
    orders: () => database.orders.find({ index: ["brandId", "deviceCode", "orderNumber"] }).exec(),
    // Amounts are reduced to plain numbers, so one payment of the whole order reads as [400].
    paid: async () =>
      (await database.payments.find({ index: ["clientPaymentId"] }).exec()).map(({ amount }) => amount.amount),
    /** Writes the draft's order behind the screen's back, by a run that does not remove this draft. */
    leaveDraftBehind: async () => {
      // Only the draft's own id is replaced. Its orderId stays, so the draft on the screen now
      // belongs to an order that exists.
      await commitDraft(database, { ...(await screen.stored()), id: "another" }, await screen.commitContext());
    },
  };
}

/**
 * Picks out the cap's stock movements whatever their reason. Those of the belt pass.
 */
const isSaleOfCap = (collection: string, document: Readonly<Record<string, unknown>>) =>
  collection === "stock_movements" && document["variantId"] === "cap";

test("stock that is sold elsewhere while the customer pays blocks the order, and its line gets the focus", async () => {
  const { move, confirm, orders, paid } = await openPayment();
  // The dialog is open already, so the check before the payment has passed by the time these five
  // are sold.
  await move("cap", { reason: "sale", quantity: 5 });
  await confirm();
  await untilShown(WORDS.orderBlockedAnnounce);
  await vi.waitFor(() => expect(document.activeElement?.matches("li[data-state=blocked]")).toBe(true));
  // The dialog has closed and neither an order nor a payment was written.
  expect([dialog(), await orders(), await paid()]).toEqual([null, [], []]);
});

test("when a price rises while the customer pays, the till's own amount follows, and the dialog says so", async () => {
  const { database, confirm, orders, paid } = await openPayment();
  // The price changes in the database and not on the screen, so the open dialog has to pick it up
  // by itself.
  await act(() =>
    database.product_variants.modify("cap", (cap) => ({
      ...cap,
      price: { ...cap.price, amount: cap.price.amount + 50 },
    })),
  );
  const [before, now] = [400, 450].map((amount) => formatMoney(money(amount, "IRT"))) as [string, string];
  await untilShown(fill(WORDS.paymentDueChanged, { before, now }));
  await confirm();
  // Nobody typed an amount, so the one filled in by the till moves from 400 to 450 and covers the
  // order in full.
  await vi.waitFor(async () => expect([(await orders())[0]?.paymentStatus, await paid()]).toEqual(["paid", [450]]));
});

test("an amount that lacks a digit is noticed beside the button, by what remains", async () => {
  await openPayment();
  // One zero is missing from 400, which leaves 360 open.
  typeInto(await vi.waitUntil(() => dialog()?.querySelector<HTMLInputElement>("input[inputmode]")), "40");
  const notices = dialog()?.querySelector("[data-slot=dialog-notices]");
  // The pattern lets anything but digits stand between the word and the number. The word boundary
  // at the end keeps 3600 from passing as 360.
  expect(notices?.textContent).toMatch(new RegExp(`${WORDS.paymentRemaining}\\D*360\\b`));
});

test("goods that are scanned while the customer pays are said not to be on the order", async () => {
  const { stored } = await openPayment();
  // The codes are typed as keys, so the focus has to be inside the dialog before they come.
  await vi.waitUntil(() => dialog()?.contains(document.activeElement));
  pressKeys(BARCODES.cap);
  pressKeys(BARCODES.belt);
  await untilShown(fill(WORDS.paymentScanned, { codes: `${BARCODES.cap} · ${BARCODES.belt}` }));
  // Both lines keep a quantity of one: the second scan of each code raised nothing.
  expect((await stored()).garments.map(({ goods }) => goods?.quantity)).toEqual([1, 1]);
});

test("the change to give back is shown until the next order has begun", async () => {
  const { database, click, take, confirm, scan } = await openPayment();
  await click(WORDS.paymentCancel);
  // The field for the cash received is wanted, so cash becomes the default while the dialog is
  // closed. Opening it again picks that up.
  await database.brands.modify(BRAND_ID, (brand) => ({ ...brand, defaultPaymentMethod: "cash" }));
  await take();
  const received = await vi.waitUntil(() =>
    document.querySelector<HTMLInputElement>(`[aria-label^="${WORDS.paymentCashReceived}"]`),
  );
  // 500 received for an order of 400 leaves 100 to give back.
  typeInto(received, "500");
  await confirm();
  await vi.waitUntil(() => document.querySelector("[data-slot=taken-number]"));
  // Not every entry in the list of toasts need have a title, hence the check before it is
  // compared.
  const isShown = () => toast.getToasts().some((one) => "title" in one && one.title === WORDS.paymentChangeDue);
  expect(isShown()).toBe(true);
  // This scan begins the next order, which is what takes the notice away.
  scan(BARCODES.belt);
  await vi.waitFor(() => expect(isShown()).toBe(false));
});

test("an order that costs nothing is not called unpaid, and is taken with the next Enter", async () => {
  const { database, draftId, press } = await openScreen("mens");
  // Both the normal and the rush price are zero, so the garment costs nothing either way.
  const price = { normal: money(0, "IRT"), rush: money(0, "IRT") };
  await database.attribute_options.modify("shirt", (shirt) => ({ ...shirt, price }));
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await addDraftGarment(database, draftId, "normal", SHIRT);
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  press("F10");
  await untilShown(WORDS.paymentNothingOwed);
  const focused = () => document.activeElement as HTMLElement;
  // The focus has to be on the button by itself, or Enter would not take the order.
  await vi.waitFor(() => expect(focused().textContent).toBe(WORDS.orderTake));
  expect(dialog()?.textContent).not.toContain(WORDS.paymentPayLaterHint);
  // A click on the focused button does what Enter does to it in a browser.
  act(() => focused().click());
  await untilShown(WORDS.orderTakenBanner);
});

test("the promised day can be read beside the folded details, and again before the order is taken", async () => {
  const { database, draftId, press, container } = await openScreen("mens");
  // The expected text is built with the same formatter and the brand's own record, so the test
  // does not depend on how the day is written.
  const day = weekdayDayText("2099-05-17", (await database.brands.get(BRAND_ID)) as Brand, "fa");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID, promisedDeliveryDate: "2099-05-17" });
  await addDraftGarment(database, draftId, "normal", SHIRT);
  // The summary is the part of the folded details that stays visible.
  await vi.waitFor(() => expect(container.querySelector("summary")?.textContent).toContain(day));
  press("F10");
  await vi.waitFor(() => expect(dialog()?.textContent).toContain(day));
});

test("a till that is revoked while the customer pays takes neither order nor money", async () => {
  const { database, context } = await openPayment();
  // The till is revoked in its own database while the dialog is open, after F10 has been let
  // through.
  await act(() => database.devices.modify(context.deviceId, (device) => ({ ...device, status: "revoked" })));
  await untilShown(WORDS.syncDeviceRevoked);
  const take = [...(dialog()?.querySelectorAll("button") ?? [])].find(({ textContent }) =>
    textContent.includes(WORDS.paymentTakeAndPay),
  );
  // A disabled button is enough here, since nothing can be confirmed with it.
  expect(take?.disabled).toBe(true);
});

test("what is typed while the order is taken goes into the next one", async () => {
  const { scanBox, confirm } = await openPayment();
  // Each entry keeps the text and the element that had the focus at that moment. The stub below
  // returns true, as a successful command would, because push gives the new length.
  const inserted: unknown[] = [];
  // The test's document has no editing commands.
  document.execCommand = (_command, _, text) => inserted.push([text, document.activeElement]) > 0;
  await confirm();
  // The keys come one by one and go to whatever has the focus, while no next order is there to
  // receive them yet.
  for (const key of "0912") {
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  }
  await untilShown(WORDS.orderTakenBanner);
  // All four digits arrive in one piece and in order, in the scan box.
  await vi.waitFor(() => expect(inserted).toEqual([["0912", scanBox()]]));
});

test("an order that was undone says so, takes no money, and can be taken again", async () => {
  const { database, container, take, confirm, orders, paid } = await openPayment();
  // Refusing one stock movement makes the commit fail partway, so that what it had written has to
  // be undone.
  const refusal = refuseWrites(database, isSaleOfCap);
  await confirm();
  await untilShown(WORDS.orderRolledBack);
  expect([dialog(), await paid()]).toEqual([null, []]);

  // The refusal has to end before the second attempt, or that one would be undone as well.
  refusal.mockRestore();
  await take();
  await confirm();
  await untilShown(WORDS.orderTakenBanner);
  expect(container.textContent).not.toContain(WORDS.orderRolledBack);
  // An undone order may stay in the collection with a reason for its cancellation, so only those
  // without one are counted.
  expect((await orders()).filter(({ cancellationReason }) => !cancellationReason)).toHaveLength(1);
  // The first attempt has left no payment behind, so the customer is charged once.
  expect(await paid()).toEqual([400]);
});

test("an order that could not be undone is reported as needing attention, and its lines stay", async () => {
  const { database, confirm, stored, paid } = await openPayment();
  // Besides the cap's movements, those that would reverse a sale are refused too, so the undo
  // fails as well. The document is the second argument of a write.
  refuseWrites(database, (...write) => isSaleOfCap(...write) || write[1]["reason"] === "sale_cancelled");
  await confirm();
  await untilShown(WORDS.orderNeedsAttention);
  // The two lines are still in the stored draft, and no money was recorded.
  expect([(await stored()).garments.length, await paid()]).toEqual([2, []]);
});

// The columns are the name, which payment methods fail, the flags in the address and the amounts
// that remain. In the second row only the cash tender fails, so the 300 stay and `partial` is set.
test.each([
  ["none", () => true, "?taken=1&unpaid=1", []],
  ["one", (method: unknown) => method === "cash", "?taken=1&unpaid=1&partial=1", [300]],
])("when %s of two tenders is recorded, the order's page opens to collect the rest", async (_, fails, flags, sums) => {
  const { database, click, confirm, address, orders, paid } = await openPayment();
  // 300 of the 400 go to the first tender, and the rest is left for the method added next.
  typeInto(dialog()?.querySelector("input[inputmode]") as HTMLInputElement, "300");
  await click(WORDS.paymentAddMethod);
  refuseWrites(database, (collection, { method }) => collection === "payments" && fails(method));
  await confirm();
  // The order's id is not known beforehand, so the address is compared with whatever order has
  // been stored by then.
  await vi.waitFor(async () => expect(address()).toBe(`/orders/${(await orders())[0]?.id}${flags}`));
  expect(await paid()).toEqual(sums);
});

test("who may not see orders is told on the spot that a payment was not recorded", async () => {
  const { database, confirm, address, orders } = await openPayment((right) => right !== "order.view");
  const before = address();
  // Only payments are refused, so the order itself goes through.
  refuseWrites(database, (collection) => collection === "payments");
  await confirm();
  await untilShown(WORDS.paymentNotRecorded);
  // The path is the same as before, because this person could not open the order's page. The flags
  // behind it are not compared.
  expect([dialog(), (await orders()).length, address()?.split("?")[0]]).toEqual([null, 1, before?.split("?")[0]]);
});

test("who may not take payments is told whom to ask, and takes the order unpaid", async () => {
  // Every right but the one to record payments is granted.
  const mayRest = (right: string) => right !== "payment.record";
  const { database, draftId, scan, press, click } = await openScreen("retail", {}, mayRest);
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  scan(BARCODES.belt);
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  press("F10");
  await untilShown(WORDS.paymentNoCapability);
  // Without that right there is no field for an amount at all, only the way to take the order
  // unpaid.
  expect(dialog()?.querySelector("input[inputmode]")).toBeNull();
  await click(WORDS.paymentTakeUnpaid);
  await untilShown(WORDS.orderTakenBanner);
});

/**
 * Imitates a restart. With the modules reset, the import gives a fresh copy without anything the
 * page remembered, while the database and localStorage stay. The copy imported at the top keeps
 * its memory, so the two can be compared.
 */
async function findAfterRestart(database: TillDatabase) {
  vi.resetModules();
  const restarted = await import("#ui/screens/new-order/unprinted-order.ts");
  return restarted.findUnprintedOrder(database);
}

test("an order that was taken as the till stopped is named after the restart, until it is printed", async () => {
  // Without the right to see orders the screen can offer no link, so the number itself has to be
  // shown.
  const { database, draftId, scan, take, reopen } = await openScreen("retail", {}, (right) => right !== "order.view");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  scan(BARCODES.belt);
  // The order is taken from the stored draft, so the scan has to be written there first.
  await vi.waitFor(async () => expect((await readDraft(database, draftId)).garments).toHaveLength(1));
  // This `take` comes with the screen's helpers and wants the draft's id. It is not the one that
  // openPayment returns.
  await take(draftId);
  reopen();
  await untilShown(WORDS.orderNotPrinted);
  expect(document.querySelector("[data-slot=taken-number]")?.textContent).toBe("T1-0001");
  // This person may not see orders.
  expect(document.querySelector("a[href^='/orders/']")).toBeNull();

  const print = [...document.querySelectorAll("button")].find((one) => one.textContent === WORDS.orderPrintFull);
  act(() => print?.click());
  // The running page forgets the order at once. The note that outlives a restart comes later,
  // which is why the next line waits.
  expect(await findUnprintedOrder(database)).toBeUndefined();
  await vi.waitFor(async () => expect(await findAfterRestart(database)).toBeUndefined());
});

test("a till that stops while it prints names the order after the restart", async () => {
  const { database, draftId, scan, take } = await openScreen("retail");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  scan(BARCODES.belt);
  await vi.waitFor(async () => expect((await readDraft(database, draftId)).garments).toHaveLength(1));
  await take(draftId);
  const taken = await vi.waitUntil(() => findUnprintedOrder(database));
  const { orderId } = taken;

  // This promise never settles, like a print that is cut off. Awaiting the call could hang the
  // test, hence `void`.
  void notePrinted(taken, new Promise(() => {}));
  // While it prints, the page itself no longer names the order, but a restarted one still does.
  // Only a finished print settles it for both.
  expect(await findUnprintedOrder(database)).toBeUndefined();
  expect(await findAfterRestart(database)).toMatchObject({ orderId });
  await notePrinted(taken, Promise.resolve());
  expect(await findAfterRestart(database)).toBeUndefined();

  // A restored snapshot ends with an earlier order.
  await notePrinted({ ...taken, orderId: "later", orderNumber: taken.orderNumber + 1 }, Promise.resolve());
  // The note now carries a number one above the last stored order. That must not bring the earlier
  // order back as unprinted.
  expect(await findAfterRestart(database)).toBeUndefined();
});

test("a draft whose order turns out to exist is left at once, and not taken twice", async () => {
  const { click, container, orders, leaveDraftBehind } = await openPayment();
  // With the dialog closed and nothing being typed, the screen can leave the draft without being
  // asked.
  await click(WORDS.paymentCancel);
  await leaveDraftBehind();
  await untilShown(WORDS.orderAlreadyTaken);
  // The order was taken by another run, so this screen does not report its papers as missing.
  expect(container.textContent).not.toContain(WORDS.orderNotPrinted);
  expect([dialog(), (await orders()).length]).toEqual([null, 1]);
});

test("what somebody is typing stays when its order turns out to exist, until they take it", async () => {
  const { click, press, container, database, draftId, orders, leaveDraftBehind } = await openPayment();
  await click(WORDS.paymentCancel);
  // A last change far in the future makes the draft newer than its order, as if somebody were
  // still working on it.
  await database.order_drafts.modify(draftId, (draft) => ({ ...draft, updatedAt: "2999-01-01T00:00:00.000Z" }));
  await leaveDraftBehind();
  // That something does not appear can't be waited for, so the screen gets a fixed 50 ms to react.
  await act(() => new Promise((done) => setTimeout(done, 50)));
  expect(container.textContent).not.toContain(WORDS.orderAlreadyTaken);
  // Taking the order is the moment at which the screen has to say that it exists.
  press("F10");
  await untilShown(WORDS.orderAlreadyTaken);
  expect([dialog(), (await orders()).length]).toEqual([null, 1]);
});

test("tenders typed for an order that exists already are not recorded, and its page opens", async () => {
  const { confirm, address, orders, paid, leaveDraftBehind } = await openPayment();
  // The dialog stays open this time, so its tender is confirmed for an order that has been written
  // already, without any payment.
  await leaveDraftBehind();
  await confirm();
  // takeOrder reports "none" as recorded, which leads to the same flags as when every payment is
  // refused.
  await vi.waitFor(async () => expect(address()).toBe(`/orders/${(await orders())[0]?.id}?taken=1&unpaid=1`));
  expect([(await orders()).length, await paid()]).toEqual([1, []]);
});

test.each([
  ["a draft that came with a restore is taken under new ids", true],
  ["any other draft keeps its ids", false],
])("%s", async (_, isRestored) => {
  const { database, click, take, confirm, orders, stored } = await openPayment();
  // The restore is noted while the dialog is open, before the order is confirmed.
  if (isRestored) await noteRestore(database, nowAsDateString());
  // The id is remembered before anything is taken, to compare it with the draft's and the order's
  // later.
  const { orderId } = await stored();
  await click(WORDS.paymentCancel);
  await take();
  // Opening the dialog again changes nothing yet. New ids may come only with the confirmation.
  expect((await stored()).orderId).toBe(orderId);
  await confirm();
  await untilShown(WORDS.orderTakenBanner);
  // There is one order in both cases. It has the draft's first id unless a restore was noted.
  expect((await orders()).map(({ id }) => id === orderId)).toEqual([!isRestored]);
});

test("an order that was taken is not called missing when the next one cannot be started at once", async () => {
  const { database, container, confirm } = await openPayment();
  // The real method is kept bound, because the spy that replaces it has to pass the writes on.
  const write = database.write.bind(database);
  const spy = vi.spyOn(database, "write").mockImplementation((names, steps) => {
    // The write is started before the spies are exchanged, so the payment itself still goes
    // through.
    const writing = write(names, steps);
    // The payments mark the end of this order. The write after them is the one that fails, and
    // only once.
    if (names.some((name) => name === "payments")) {
      spy.mockRestore();
      vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk is full."));
    }
    return writing;
  });
  await confirm();
  await untilShown(WORDS.orderTakenBanner);
  // The amount payable is back at zero, so the screen has left the order that was taken.
  await vi.waitFor(() => expect(container.querySelector("[data-slot=payable]")?.textContent).toMatch(/^0/));
  expect(container.textContent).not.toContain(WORDS.orderDraftGone);
});

test.each(["its button", "Enter"])("paying later takes the order without a payment, by %s", async (way) => {
  const { click, press, orders, paid } = await openPayment();
  await click(WORDS.paymentPayLater);
  // Enter is pressed on the chosen radio button and not on the button that takes the order, so the
  // dialog has to handle the key itself.
  if (way === "Enter") press("Enter", dialog()?.querySelector("[role=radio][aria-checked=true]") as Element);
  else await click(WORDS.paymentTakeUnpaid);
  await untilShown(WORDS.orderTakenBanner);
  // toMatchObject compares the lengths of arrays, so this also proves that there is exactly one
  // order.
  expect([await orders(), await paid()]).toMatchObject([[{ paymentStatus: "unpaid" }], []]);
});

test("Enter confirms the payment although the order was submitted again just as the dialog opened", async () => {
  const { press, paid } = await openPayment();
  // The button behind the dialog is pressed a second time, which a quick double press can do.
  act(() => document.getElementById(TAKE_BUTTON_ID)?.click());
  press("Enter", dialog()?.querySelector("input[inputmode]") as Element);
  await untilShown(WORDS.orderTakenBanner);
  // A single payment of 400 shows that the second submission neither blocked the first nor doubled
  // it.
  expect(await paid()).toEqual([400]);
});

test("a focus move whose frame comes late does not take the focus from the payment dialog", async () => {
  await openPayment();
  const frames: FrameRequestCallback[] = [];
  // Frames are collected instead of run, so the test decides when they come. The new length serves
  // as the handle.
  const held = vi.spyOn(globalThis, "requestAnimationFrame").mockImplementation((frame) => frames.push(frame));
  onTestFinished(() => held.mockRestore());
  // The move is asked for while the dialog is open, and its frame is held back.
  act(focusGoodsScan);
  // splice empties the list before the frames run, so a frame that asks for another does not
  // extend this round.
  act(() => frames.splice(0).forEach((frame) => frame(0)));
  expect(dialog()?.contains(document.activeElement)).toBe(true);
});

test("a trial after the promised day is refused before the payment, and its garment is shown", async () => {
  // The workflow has to offer a trial, since the test needs a garment with a trial day.
  const businessLineWorkflow = { mens: { requiresDesignerStep: true, offersTrial: true } };
  const { database, draftId, press } = await openScreen("mens", { promisedDeliveryDate: "2099-01-02" });
  await database.brands.modify(BRAND_ID, (brand) => ({ ...brand, businessLineWorkflow }));
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await addDraftGarment(database, draftId, "normal", SHIRT);
  // One day after the promised 2nd of January.
  await setDraftTrialDate(database, draftId, "2099-01-03");
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  // The hint at the garment shows that the screen has read the new day. F10 before that could
  // still see the old state.
  await untilShown(WORDS.trialAfterReady);
  press("F10");
  await untilShown(WORDS.errorTrialAfterReady);
  expect(dialog()).toBeNull();
  expect(document.activeElement?.closest("[id^=garment-field]")?.textContent).toContain(WORDS.trialAfterReady);

  // A trial on the promised day itself is allowed, so the same order now reaches the payment.
  await setDraftTrialDate(database, draftId, "2099-01-02");
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("a customer who was archived meanwhile is restored before the order is taken", async () => {
  const { database, confirm, take, press, click, orders } = await openPayment();
  // Archived directly in the database, as if it had been done elsewhere while the dialog is open.
  const archive = () => act(() => retireCustomer(database, CUSTOMER_ID, MARYAM));
  await archive();
  await confirm();
  await vi.waitUntil(() => !dialog());
  // The dialog has closed without an order, although the customer was fine when it opened.
  expect(await orders()).toEqual([]);
  // The first one can come while the dialog is still closing.
  await vi.waitFor(() => {
    // The key is pressed again on each try until the focus reaches the button that restores the
    // customer.
    press("F10");
    expect(document.activeElement?.textContent).toContain(WORDS.restoreCustomer);
  });
  expect(dialog()).toBeNull();

  await click(WORDS.restoreCustomer);
  // The button goes once the restored customer has been read, and only then is the order tried
  // again.
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(WORDS.restoreCustomer));
  expect(document.body.textContent).not.toContain(WORDS.orderCustomerArchived);
  await take();
  await confirm();
  await vi.waitFor(async () => expect(await orders()).toHaveLength(1));
});

test("a parked order whose days have passed is refused before the payment", async () => {
  const businessLineWorkflow = { mens: { requiresDesignerStep: true, offersTrial: true } };
  const { database, draftId, press } = await openScreen("mens");
  await database.brands.modify(BRAND_ID, (brand) => ({ ...brand, businessLineWorkflow }));
  await addDraftGarment(database, draftId, "normal", SHIRT);
  await setDraftTrialDate(database, draftId, "2020-01-02");
  // Both days lie in the past. firstObstacle looks at the promised day first, so the trial is
  // reported only after that one is mended.
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID, promisedDeliveryDate: "2020-01-02" });
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  press("F10");
  await untilShown(`${WORDS.orderPromisedDate}: ${WORDS.orderDayPassed}`);
  // The details are folded at first. They have to be open for the focus to land on the day.
  await vi.waitFor(() =>
    expect(document.activeElement?.closest("details[open] #order-promised-day")?.textContent).toContain(
      WORDS.orderDayPassed,
    ),
  );

  // With the promise moved to 2099 the old trial is not late, but it has still passed, and that is
  // the next refusal.
  await updateDraftHeader(database, draftId, { promisedDeliveryDate: "2099-01-02" });
  press("F10");
  await untilShown(`${WORDS.trialGarmentLabel}: ${WORDS.orderDayPassed}`);
  expect(dialog()).toBeNull();
  expect(document.activeElement?.closest("[id^=garment-field]")?.textContent).toContain(WORDS.orderDayPassed);

  await setDraftTrialDate(database, draftId, "2099-01-02");
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("an order is not paid for without the scan just before F10 that could not be written", async () => {
  const { database, scan, press, click } = await openPayment();
  await click(WORDS.paymentCancel);
  // Only the next write fails, which is the one for the scan that follows.
  vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk is full."));
  scan(BARCODES.belt);
  press("F10");
  // The dialog must stay away, so running into the time limit is the expected result.
  await expect(vi.waitUntil(dialog, { timeout: 300 })).rejects.toThrow("Timed out");
  expect(document.getElementById("goods-scan-status")?.textContent).toContain("INTERNAL_ERROR");
  // The failed scan has been reported by now, so a second F10 goes on with the lines that are
  // stored.
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("F10 waits for a customer who has just been chosen and is still being read", async () => {
  const { database, draftId, scan, press, stored } = await openScreen("retail");
  scan(BARCODES.belt);
  await vi.waitUntil(async () => (await stored()).garments.length === 1);
  // The promise hands out its resolver at once, so the test can let the reads go on when it likes.
  let goOn = () => {};
  const isBusy = new Promise<void>((resolve) => (goOn = resolve));
  const read = database.read.bind(database);
  // Every read from here on waits for `goOn`, so the customer's record is not there yet when the
  // draft already names them.
  vi.spyOn(database, "read").mockImplementation((...request) => isBusy.then(() => read(...request)));
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  // The search can't be used any more: the screen knows that somebody was chosen, and not yet whom.
  await vi.waitUntil(() => document.querySelector(`#${CUSTOMER_BOX_ID}:disabled`));
  press("F10");
  // F10 has no effect that can be seen while the reads are held.
  await expect(vi.waitUntil(dialog, { timeout: 100 })).rejects.toThrow("Timed out");
  goOn();
  // The key is not pressed again: the first F10 was kept and carried out once the customer was
  // known.
  await untilShown(WORDS.paymentTakeAndPay);
});

test("a manager's discount on cloth is refused before the payment when somebody else takes the order", async () => {
  // The person at the till lacks the right to give discounts, while the draft gets one written
  // directly below.
  const { database, draftId, press, click, stored } = await openScreen(
    "mens",
    {},
    (right) => right !== "order.discount",
  );
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  const lineId = await addDraftGarment(database, draftId, "normal", SHIRT);
  await setDraftCloth(database, draftId, lineId, { kind: "stock", variantId: "silk", quantity: 2, discountAmount: 50 });
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  press("F10");
  await untilShown(WORDS.orderDiscountNotAllowed);
  expect(dialog()).toBeNull();

  // The notice leads to a button that removes the discount, which this person may press although
  // they may not grant one.
  await click(WORDS.orderDiscountRemove);
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
  const [garment] = (await stored()).garments;
  // Only the discount is gone. The silk is still chosen for the garment.
  expect([garment?.cloth?.variantId, garment?.cloth?.discountAmount]).toEqual(["silk", undefined]);
});

test("goods of a brand that has stopped keeping stock are refused before the payment", async () => {
  const { database, scanBox, click, press } = await openPayment();
  await click(WORDS.paymentCancel);
  await database.brands.modify(BRAND_ID, (brand) => ({ ...brand, inventoryEnabled: false }));
  // The scan box disappears once the screen has read the brand's change, so F10 then meets the new
  // setting.
  await vi.waitUntil(() => !scanBox());
  press("F10");
  await untilShown(WORDS.goodsIssueInventoryOff);
  expect(dialog()).toBeNull();
});

test("an order whose total no receipt can hold is refused before the payment, and stays as typed", async () => {
  const { database, click, press, stored, orders } = await openPayment();
  await click(WORDS.paymentCancel);
  // With the cap at 1e12 and the belt at 200 the total is 1,000,000,000,200, which is past the
  // limit.
  await database.product_variants.modify("cap", (cap) => ({ ...cap, price: { ...cap.price, amount: 1e12 } }));
  await untilShown("1,000,000,000,200");
  press("F10");
  await untilShown(WORDS.orderTotalTooLarge);
  // Nothing was taken, and both lines are still in the stored draft.
  expect([dialog(), await orders(), (await stored()).garments.length]).toEqual([null, [], 2]);
});
