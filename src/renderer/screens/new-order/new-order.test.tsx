/*
 * Drives the new-order screen through its keys, buttons and fields, and compares what it shows
 * with the draft that the database holds. A test opens the screen on a business line, acts by
 * scan, press, click or typeInto, and reads the result from the stored draft, the visible texts or
 * the focused element. Writes, renders and focus moves finish later, so checks that depend on them
 * wait with untilShown or vi.waitFor. F10 is the usual probe: a complete order leads to the
 * payment, an incomplete one to the reason why it stops. The last test calls ageLabel directly.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { dropTypedAhead } from "#ui/components/focus/type-ahead.ts";
import { pressKeys, typeInto, untilShown } from "#ui/components/testing.tsx";
import { createCustomerProfile, updateCustomerProfile } from "#ui/db/customer-profiles/profiles.ts";
import { setDraftCloth } from "#ui/db/orders/draft-cloth.ts";
import {
  addConfiguredGarment,
  addDraftGarment,
  copyForNewOrder,
  removeGarment,
  updateGarment,
} from "#ui/db/orders/draft-garments.ts";
import { setDraftTrialDate, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import { SHIRT } from "#ui/db/testing/counter.ts";
import { delayWrites } from "#ui/db/testing/delayed-writes.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID } from "#ui/db/testing/till.ts";
import { CUSTOMER_BOX_ID } from "#ui/features/customers/CustomerPicker.tsx";
import { ADD_GARMENT_ID } from "#ui/features/order-rail/GarmentList.tsx";
import { ageLabel } from "#ui/screens/new-order/age-label.ts";
import { LINE_SELECT_ID } from "#ui/screens/new-order/focus.ts";
import { BARCODES, CUSTOMER_ID, dialog, openScreen } from "#ui/screens/new-order/testing.tsx";
import { WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";

/**
 * Worked out once when the module loads. The dates in the tests are shifted from it, so they agree
 * with each other.
 */
const TODAY = todayBusinessDate(tradingZoneFor("IR", undefined, undefined));

/** The folded section's header has the same words. */
function chooseNoCloth(container: HTMLElement) {
  // The search is limited to the buttons of the segmented control. If none matches, nothing is
  // clicked, and the failure shows in the check that follows the call.
  const choices = [...container.querySelectorAll<HTMLElement>("[data-segmented] button")];
  act(() => choices.find(({ textContent }) => textContent === WORDS.clothModeNone)?.click());
}

test("no scan is lost while the store is slow, and F10 checks the order with all of them", async () => {
  const { database, scan, press, stored } = await openScreen("retail");
  let answer: (() => void) | undefined;
  // All writes wait for this one promise, so none of the scans is stored yet when F10 is pressed.
  const answered = new Promise<void>((resolve) => (answer = resolve));
  // The real method is bound before the spy takes its place. A call to database.write from inside
  // the mock would reach the mock again.
  const write = database.write.bind(database);
  vi.spyOn(database, "write").mockImplementation(async (...call) => answered.then(() => write(...call)));

  // Six belts and one cap make seven scans but two lines, because a repeated product raises the
  // quantity of its line.
  for (const code of [...Array<string>(6).fill(BARCODES.belt), BARCODES.cap]) scan(code);
  press("F10");
  answer?.();

  // The order stops because of a goods line, so the F10 that was pressed before any write had
  // landed still judged an order with goods in it.
  await untilShown(WORDS.goodsBlockedFooterOne);
  await vi.waitFor(() => expect(document.activeElement?.getAttribute("data-state")).toBe("blocked"));
  expect((await stored()).garments.map(({ goods }) => [goods?.variantId, goods?.quantity])).toEqual([
    ["belt", 6],
    ["cap", 1],
  ]);
});

test("goods that are scanned while the order shows its other items are added, wherever the cursor is", async () => {
  const { click, container, stored } = await openScreen("retail");
  const belts = async () => (await stored()).garments.map(({ goods }) => goods?.quantity);
  // entries() gives 0 for the customer box and 1 for the pressed button. The same belt is scanned
  // from both places, so the one line has a quantity of 1 after the first round and 2 after the
  // second.
  for (const [at, find] of [`#${CUSTOMER_BOX_ID}`, "button[aria-pressed]"].entries()) {
    await click(WORDS.goodsModeOther);
    container.querySelector<HTMLElement>(find)?.focus();
    pressKeys(BARCODES.belt);
    await vi.waitFor(async () => expect(await belts()).toEqual([at + 1]));
  }
  // The customer box had the focus during the first scan, and none of the digits may be left in
  // it.
  expect(container.querySelector<HTMLInputElement>(`#${CUSTOMER_BOX_ID}`)?.value).toBe("");
});

test("scans wait until the products are loaded, also while another screen is open, and F10 waits for them", async () => {
  // With the last argument set, the products are held back until loadGoods is called.
  const screen = await openScreen("retail", {}, undefined, true);
  const { database, loadGoods, draftId, scan, press, click, reopen, stored } = screen;
  // Two belts and a cap that can be added, a barcode that no product has, and silk, which asks for
  // a length: five scans wait.
  for (const code of [BARCODES.cap, BARCODES.belt, "2999999999994", BARCODES.belt, "silk"]) scan(code);
  await untilShown(`${WORDS.goodsScansWaiting} 5`);
  press("F10");
  await untilShown(WORDS.goodsScansWaitingStop);

  // The waiting scans must outlive the screen, so the count is still 5 after it has been opened
  // again.
  reopen();
  await untilShown(`${WORDS.goodsScansWaiting} 5`);
  loadGoods();
  // The customer is written while the scans are being added, and neither may undo the other. The
  // payment at the end needs this customer.
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await vi.waitFor(async () =>
    expect((await stored()).garments.map(({ goods }) => [goods?.variantId, goods?.quantity])).toEqual([
      ["cap", 1],
      ["belt", 2],
    ]),
  );
  // The unknown barcode and the silk need somebody to look at them. These 2 go on waiting, and F10
  // still refuses the order.
  await untilShown(`${WORDS.goodsScansWaiting} 2`);
  press("F10");
  await untilShown(WORDS.goodsScansWaitingStop);

  // A waiting scan is settled by pressing it. The unknown code is reported, and the silk opens a
  // dialog. Closing that dialog settles the silk although no length was given, so nothing waits
  // any more and F10 reaches the payment.
  await click("2999999999994");
  await untilShown(fill(WORDS.goodsUnknownBarcode, { code: "2999999999994" }));
  await click("silk");
  await vi.waitUntil(dialog);
  await click(WORDS.goodsClose);
  expect(document.body.textContent).not.toContain(WORDS.goodsScansWaiting);
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("a scan that cannot be written says so and is back in the box, for the next scan to replace", async () => {
  const { database, scanBox, scan, stored } = await openScreen("retail");
  scan(BARCODES.cap);
  await untilShown(fill(WORDS.goodsLeftAfter, { qty: "4" }));
  // Only the next write fails. The cap is waited for above, so that the failure hits the belt and
  // not the cap.
  vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk is full."));
  scan(BARCODES.belt);
  await untilShown(`${WORDS.errorUnexpected} (INTERNAL_ERROR)`);
  // The selection covers all 13 digits, so the next scan overwrites them. Without it the new
  // digits would be added to the old ones.
  expect(scanBox()).toMatchObject({ value: BARCODES.belt, selectionStart: 0, selectionEnd: 13 });
  expect((await stored()).garments).toHaveLength(1);
});

test("a scan after a press of a button goes into the scan box, and does not press that button again", async () => {
  const { container, scan, scanBox, press } = await openScreen("retail");
  scan(BARCODES.cap);
  const more = await vi.waitUntil(() =>
    container.querySelector<HTMLElement>(`button[aria-label^="${WORDS.stepperIncrease}"]`),
  );
  more.focus();
  // One digit is enough for the check. The focus has to leave the button at the first key, because
  // an Enter at the end of the code would press the button again.
  press("2", more);
  expect(document.activeElement).toBe(scanBox());
});

test("a scan into a line's quantity adds the scanned product and leaves the quantity", async () => {
  const { container, scan, scanBox, stored } = await openScreen("retail");
  scan(BARCODES.cap);
  // The wait ends when the cap's line is rendered with its quantity box, which then takes the
  // focus for the scan.
  const quantity = await vi.waitUntil(() => container.querySelector<HTMLInputElement>("li input[inputmode=numeric]"));
  act(() => quantity.focus());
  pressKeys(BARCODES.belt);
  // The cap still has a quantity of 1, so the digits did not become its quantity, and the belt has
  // a line of its own.
  await vi.waitFor(async () =>
    expect((await stored()).garments.map(({ goods }) => [goods?.variantId, goods?.quantity])).toEqual([
      ["cap", 1],
      ["belt", 1],
    ]),
  );
  expect(document.activeElement).toBe(scanBox());
});

test("a scan into the order's label adds the scanned product and leaves the label", async () => {
  const { database, draftId, container, scanBox, stored } = await openScreen("retail");
  // The label is stored first and its box is found by that value, so the scan starts only once the
  // screen shows "Eid".
  await act(() => updateDraftHeader(database, draftId, { label: "Eid" }));
  const label = await vi.waitUntil(() => [...container.querySelectorAll("input")].find(({ value }) => value === "Eid"));
  act(() => label.focus());
  pressKeys(BARCODES.belt);
  await vi.waitFor(async () =>
    expect(await stored()).toMatchObject({ label: "Eid", garments: [{ goods: { variantId: "belt" } }] }),
  );
  expect(document.activeElement).toBe(scanBox());
});

test.each(["", "Sara"])("a scan behind '%s' in the customer search adds the scanned product", async (typed) => {
  const { scanBox, stored } = await openScreen("retail");
  const customers = document.getElementById(CUSTOMER_BOX_ID) as HTMLInputElement;
  act(() => customers.focus());
  // The text typed before the scan has to survive it. Afterwards the box holds exactly this text,
  // or nothing in the case of the empty string, and no digit of the barcode.
  typeInto(customers, typed);
  pressKeys(BARCODES.belt);
  await vi.waitFor(async () => expect((await stored()).garments).toMatchObject([{ goods: { variantId: "belt" } }]));
  expect(customers.value).toBe(typed);
  expect(document.activeElement).toBe(scanBox());
});

test("a barcode stays in the customer search when the business line sells no goods", async () => {
  await openScreen("mens");
  const customers = document.getElementById(CUSTOMER_BOX_ID) as HTMLInputElement;
  act(() => customers.focus());
  // This is the same barcode that adds a belt on the retail line. Here there is nothing to add it
  // to, so its digits count as ordinary typing.
  pressKeys(BARCODES.belt);
  expect(customers.value).toBe(BARCODES.belt);
});

test("a phone number with its country code is no barcode, although its last digits look like one", async () => {
  await openScreen("retail");
  const customers = document.getElementById(CUSTOMER_BOX_ID) as HTMLInputElement;
  act(() => customers.focus());
  // The last 13 of these 14 digits, 0989123487007, form a valid EAN-13 number: weighted by 1 and 3
  // in turn, the first twelve add up to 113, and the check digit 7 makes 120. The whole run of
  // keys has to count, not just its end.
  pressKeys("00989123487007");
  expect(customers.value).toBe("00989123487007");
});

test("a scan behind a search term adds the scanned product", async () => {
  const { scanBox, stored } = await openScreen("retail");
  act(() => scanBox().focus());
  // Here the typed text is a product search and not a customer's name, so it goes away with the
  // scan. The box ends up empty, without "ca" and without the digits.
  typeInto(scanBox(), "ca");
  pressKeys(BARCODES.belt);
  await vi.waitFor(async () => expect((await stored()).garments).toMatchObject([{ goods: { variantId: "belt" } }]));
  expect(scanBox().value).toBe("");
});

test("a scan on a row of the product list replaces what was searched", async () => {
  const { scanBox, press } = await openScreen("retail");
  typeInto(scanBox(), "cap");
  const row = scanBox().closest("section")?.querySelector("li button") as HTMLElement;
  row.focus();
  press("2", row);
  expect(document.activeElement).toBe(scanBox());
  // The selection from 0 to 3 covers all of "cap", so the first digit of the scan replaces the
  // search term.
  expect(scanBox()).toMatchObject({ selectionStart: 0, selectionEnd: 3 });
});

test("a discount that is too large to store is refused, and the one before it does not count", async () => {
  const { container, stored } = await openScreen("retail");
  const box = await vi.waitUntil(() =>
    container.querySelector<HTMLInputElement>(`input[aria-label^="${WORDS.orderDiscount}"]`),
  );
  typeInto(box, "50");
  await vi.waitFor(async () => expect((await stored()).discountAmount).toBe(50));
  // One more than the largest amount that can be stored.
  typeInto(box, String(MAX_MONEY_AMOUNT + 1));
  // The summary stays visible when the details are folded, so it has to name the field that is
  // wrong.
  expect(container.querySelector("summary")?.textContent).toContain(WORDS.orderDiscount);
  // The 50 stored a moment ago must not stay behind, or the order would get a discount that its
  // box no longer shows. A missing amount counts as 0 here.
  await vi.waitFor(async () => expect((await stored()).discountAmount ?? 0).toBe(0));
});

test("the closed details say that the discount is no amount", async () => {
  const { database, container } = await openScreen("retail");
  const brand = (await database.brands.get(BRAND_ID)) as Brand;
  await database.brands.remove(BRAND_ID);
  await database.brands.insert({ ...brand, currencyCode: "USD" });
  // The box is found by its label with the dollar sign, so nothing is typed before the new
  // currency has reached the screen.
  const box = await vi.waitUntil(() =>
    container.querySelector<HTMLInputElement>(`input[aria-label="${WORDS.orderDiscount} ($)"]`),
  );
  const summary = () => container.querySelector("summary")?.textContent;
  // Dollars have two decimal places, so 1.234 is no amount in them.
  typeInto(box, "1.234");
  expect(summary()).toContain(WORDS.orderDiscount);
  // An empty box means no discount and is not an error, so the summary stops naming it.
  typeInto(box, "");
  expect(summary()).not.toContain(WORDS.orderDiscount);
});

test("an empty order left over from an earlier day gets today's promise", async () => {
  const day = shiftBusinessDate(TODAY, -5);
  // The old promise was three days after the draft's own day, which is two days ago by now.
  // Opening the order moves it to three days from today and keeps the same distance.
  const { stored } = await openScreen("mens", {
    promisedDeliveryDate: shiftBusinessDate(day, 3),
    updatedAt: `${day}T10:00:00.000Z`,
  });
  expect((await stored()).promisedDeliveryDate).toBe(shiftBusinessDate(TODAY, 3));
});

test("a garment that is added or duplicated after the trial day was set has the trial too", async () => {
  const trialDate = shiftBusinessDate(TODAY, 2);
  const { database, draftId, click, stored } = await openScreen("mens");
  // Writes are held back from here on. The garment is added while the trial date is still on its
  // way, and has to have it once both have landed.
  const writes = delayWrites(database);
  void setDraftTrialDate(database, draftId, trialDate);
  await click(WORDS.orderAddGarment);
  await writes.land(Infinity);
  await vi.waitFor(async () => expect((await stored()).garments).toMatchObject([{ trialDate }]));

  const lineId = (await stored()).garments[0]?.orderDetailId ?? "";
  // The date is taken off the first garment, so the copy cannot have it from there. The result of
  // undefined for the original and the date for the copy shows that it comes from the draft.
  await updateGarment(database, draftId, lineId, (garment) => ({ ...garment, trialDate: undefined }));
  await click(WORDS.orderDuplicateGarment);
  await vi.waitFor(async () =>
    expect((await stored()).garments.map((garment) => garment.trialDate)).toEqual([undefined, trialDate]),
  );
});

test("once the business line is chosen, its first garment can be added by pressing Enter", async () => {
  const { database, draftId } = await openScreen("retail");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  // The button for changing the customer proves that the customer has arrived on the screen. The
  // business line is chosen only after that.
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));
  await act(async () => document.getElementById(LINE_SELECT_ID)?.click());
  const options = [...document.querySelectorAll<HTMLElement>("[role=option]")];
  await act(async () => options.find((one) => one.textContent === businessLineLabel("mens", WORDS))?.click());
  // The garment button can still be disabled right after the choice, so the focus arrives some
  // frames later and is waited for.
  await vi.waitFor(() => expect(document.activeElement?.id).toBe(ADD_GARMENT_ID));
});

test("a refusal that is repeated is rendered anew, so that it is announced again", async () => {
  const { container, press } = await openScreen("mens");
  // Takes the elements directly below a status region, so that the element itself can be compared
  // and not just its text.
  const refusal = () =>
    [...container.querySelectorAll("[role=status] > *")].find((one) => one.textContent === WORDS.orderNoGarments);
  press("F10");
  const first = await vi.waitUntil(refusal);
  press("F10");
  // toBe compares the elements. The same words in a new element are what a screen reader announces
  // again; an element that stays as it was is not.
  await vi.waitFor(() => expect(refusal()).not.toBe(first));
  // The check above would also pass if the notice had gone, so its presence needs a check of its
  // own.
  expect(refusal()).toBeDefined();
});

test("Escape closes the parked orders, and nothing points to a button that they hide", async () => {
  const { container, press, click } = await openScreen("mens");
  await click(WORDS.orderParked);
  await untilShown(WORDS.orderNoParked);
  // The hint to pick a garment would point to the list that the parked orders have just replaced.
  expect(container.textContent).not.toContain(WORDS.orderPickGarment);
  // Escape is sent from a button in the header, so it has to work from outside the list too.
  press("Escape", container.querySelector("header button") ?? undefined);
  await untilShown(WORDS.orderPickGarment);
  expect(container.textContent).not.toContain(WORDS.orderNoParked);
});

test("a double press adds or duplicates one garment", async () => {
  const { database, click, stored } = await openScreen("mens");
  // The position gives the expected number: adding leaves 0 + 1 garments, duplicating leaves 1 +
  // 1.
  for (const [count, button] of [WORDS.orderAddGarment, WORDS.orderDuplicateGarment].entries()) {
    const writes = delayWrites(database);
    // Both presses come while the writes are held back, so the second cannot see the garment of
    // the first in the draft and still must not make another.
    await click(button);
    await click(button);
    await writes.land(Infinity);
    await vi.waitFor(async () => expect((await stored()).garments).toHaveLength(count + 1));
  }
  // The guard may not outlast the write. A single press afterwards adds the third garment.
  await click(WORDS.orderAddGarment);
  await vi.waitFor(async () => expect((await stored()).garments).toHaveLength(3));
});

test("a new garment's first field takes the keys, once the offer of saved measurements is closed", async () => {
  const { database, context, draftId, click } = await openScreen("mens");
  const profilePrompt = "auto_open";
  await database.brands.modify("brand", (brand) => ({
    ...brand,
    businessLineWorkflow: { mens: { requiresDesignerStep: true, profilePrompt } },
  }));
  // With one choice allowed the field is a set of radio buttons, which is what the check of the
  // focus looks for at the end of each round.
  await database.attribute_fields.modify("cut", (field) => ({ ...field, maxSelections: 1 }));
  const owner = { customerId: CUSTOMER_ID, businessLine: "mens" } as const;
  // The offer needs saved measurements of this customer for this business line, even if the list
  // of values is empty.
  await createCustomerProfile(database, context, { ...owner, label: "Eid", values: [] });
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await vi.waitUntil(() => document.querySelector(`[aria-label="${WORDS.orderChangeCustomer}"]`));

  // Declining the offer and accepting it have to end in the same place, the first field of the new
  // garment.
  for (const answer of [WORDS.cancel, WORDS.profileUse]) {
    await click(WORDS.orderAddGarment);
    await untilShown(WORDS.profileUseBody);
    // Two frames give a focus move that is still pending the time to run. The focus must be inside
    // the dialog afterwards, not on the garment behind it.
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    expect(dialog()?.contains(document.activeElement)).toBe(true);
    await click(answer);
    await vi.waitFor(() => expect(document.activeElement?.getAttribute("role")).toBe("radio"));
  }
});

test("saved measurements say what a trial changed about the garment made by them, until the customer is measured again", async () => {
  const { database, context, draftId, click } = await openScreen("mens");
  const { brandId, actor } = context;
  const chest = { fieldId: "chest", groupId: "sizes", groupLabel: "Sizes", inputType: "NUMBER" } as const;
  const owner = { customerId: CUSTOMER_ID, businessLine: "mens" } as const;
  const values = [{ ...chest, numberValue: 96 }];
  const saved = await createCustomerProfile(database, context, { ...owner, label: "Eid", values });
  const at = "2026-05-01T08:00:00.000Z";
  const trial = { at, byId: "u", byName: "Ali", outcome: "changes", note: "Waist 2 cm in" } as const;
  await database.orders.insert(documentFor("orders", { ...owner, brandId, id: "earlier", createdAt: at }));
  // Both garments of the earlier order name the same set of measurements by its id, and both carry
  // the same trial. That id is the link from the saved measurements to what the trial changed.
  for (const id of ["shirt", "coat"]) {
    const sourceProfileMeasurementId = saved.measurements[0]?.id;
    const garment = { brandId, id, orderId: "earlier", sourceProfileMeasurementId, trials: [{ ...trial, id }] };
    await database.order_details.insert(documentFor("order_details", garment));
  }
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await click(WORDS.orderAddGarment);
  await click(WORDS.profileUse);
  await untilShown(`${WORDS.profileTrialChanges} Waist 2 cm in`);
  // The chest goes from 96 to 94, as after a new measuring. The earlier trial belongs to the old
  // set, so its note has to leave the dialog while it is open.
  const again = { values: [{ ...chest, numberValue: 94 }] };
  await act(() => updateCustomerProfile(database, { id: saved.id, expectedVersion: saved.version, ...again }, actor));
  await vi.waitFor(() => expect(dialog()?.textContent).not.toContain(WORDS.profileTrialChanges));
});

test("a length is asked for, and can be changed on the order", async () => {
  const { database, scan, scanBox, press, click, stored } = await openScreen("retail");
  const lengths = async () => (await stored()).garments.map(({ goods }) => goods?.quantity);
  async function submit(text: string) {
    // The submit button is found by its type and clicked by its text, so the helper serves the
    // dialog for a new length as well as the one that changes a length.
    const box = await vi.waitUntil(() => dialog()?.querySelector("input"));
    typeInto(box, text);
    await click(dialog()?.querySelector("[type=submit]")?.textContent ?? "");
  }
  const closed = () => vi.waitFor(() => expect(dialog()).toBeNull());
  const edit = () => click(fill(WORDS.goodsLengthEditOf, { name: "silk" }));

  scan("silk");
  await click(WORDS.goodsClose);
  // Closing without a length adds nothing. The term stays in the box with all 4 letters selected,
  // and Enter there asks for the length again.
  expect(scanBox()).toMatchObject({ selectionStart: 0, selectionEnd: 4 });
  press("Enter", scanBox());
  // Persian digits with the Persian decimal separator; they are stored as 2.5.
  await submit("۲٫۵");
  await closed();
  await edit();
  // Three decimal places where two are allowed. The length is refused and not rounded.
  await submit("1.255");
  await untilShown(fill(WORDS.goodsLengthError, { places: "2" }));
  // One write fails. The stored length stays 2.5 and the dialog stays open with the error, so the
  // same length can be submitted again and is then stored.
  vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk is full."));
  await submit("1.25");
  await untilShown(`${WORDS.errorUnexpected} (INTERNAL_ERROR)`);
  expect(await lengths()).toEqual([2.5]);
  await submit("1.25");
  await closed();
  expect(await lengths()).toEqual([1.25]);
});

test("more cloth than there is stops the order until it is approved", async () => {
  const { database, draftId, press, click, stored } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  const lineId = (await addDraftGarment(database, draftId, "normal", SHIRT)) ?? "";
  // A quantity of 6 is more silk than there is, so the line asks for an approval, and F10 names
  // the cloth as the reason for the stop.
  await setDraftCloth(database, draftId, lineId, { kind: "stock", variantId: "silk", quantity: 6 });
  await untilShown(WORDS.goodsApproveSelf);
  press("F10");
  await untilShown(WORDS.clothStopOne);

  const approve = fill(WORDS.approvalApproveAs, { name: "Ali" });
  await click(WORDS.goodsApproveSelf);
  // The first press comes without a reason and is refused. Only after a reason has been chosen
  // does the same button approve the line and close the dialog.
  await click(approve);
  await untilShown(WORDS.approvalReasonRequired);
  await click(WORDS.approvalReasonCount);
  await click(approve);
  await vi.waitFor(() => expect(dialog()).toBeNull());
  // The approval is stored with the cloth and records who gave it, why, and for which quantity.
  expect((await stored()).garments).toMatchObject([
    { cloth: { override: { approvedById: "u", reason: "count_wrong", quantity: 6 } } },
  ]);
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("cloth that is not picked yet stops the order until somebody decides, also from another garment", async () => {
  const { database, draftId, press, click, container } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await addDraftGarment(database, draftId, "normal", SHIRT);
  // This chooses cloth from stock without saying which one, so the decision is still open.
  await click(WORDS.clothModeStock);
  const finder = () => container.querySelector(`[placeholder="${WORDS.clothFindLabel}"]`);
  await vi.waitUntil(finder);
  await click(WORDS.orderAddGarment);
  // The finder goes away when the second garment opens. F10 is therefore pressed from a garment
  // that has nothing wrong with it.
  await vi.waitUntil(() => !finder());

  press("F10");
  await untilShown(WORDS.clothPendingFabric);
  // F10 has to open the first garment again and put the focus where the decision is missing.
  await vi.waitFor(() => expect(document.activeElement).toBe(finder()));
  expect(dialog()).toBeNull();
  press("F10");
  // A second press does not count as a confirmation. Running into the timeout is the result wanted
  // here: no dialog appears within 300 ms.
  await expect(vi.waitUntil(dialog, { timeout: 300 })).rejects.toThrow("Timed out");
  chooseNoCloth(container);
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("half-typed cloth can be taken off the order also after cloth was switched off for orders", async () => {
  const { database, draftId, press, container, click, stored } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await addDraftGarment(database, draftId, "normal", SHIRT);
  await click(WORDS.clothModeStock);
  await vi.waitUntil(() => container.querySelector(`[placeholder="${WORDS.clothFindLabel}"]`));
  // The setting goes away after the choice was begun. The open choice still stops the order, so
  // the way to choose no cloth has to remain on the screen.
  await act(() => database.brands.modify("brand", (brand) => ({ ...brand, inventorySettings: undefined })));
  press("F10");
  await untilShown(WORDS.clothPendingFabric);
  chooseNoCloth(container);
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
  // The half-typed cloth must be gone from the draft itself, not just from the view.
  expect((await stored()).garments[0]?.typedCloth).toBeUndefined();
});

test("a length that cannot be read is kept with its garment, and no length is sold for it", async () => {
  const { database, draftId, press, container, click } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  const lineId = await addDraftGarment(database, draftId, "normal", SHIRT);
  await setDraftCloth(database, draftId, lineId, { kind: "stock", variantId: "silk", quantity: 2 });
  const lengthBox = () =>
    container.querySelector<HTMLInputElement>("#garment-field-__cloth__ input[inputmode=decimal]");
  // The text is no number, while the draft still holds the valid length of 2 from before. That
  // older length must not be sold in its place.
  typeInto(await vi.waitUntil(lengthBox), "2 or 3");
  await click(WORDS.orderAddGarment);
  await vi.waitUntil(() => !lengthBox());
  // The garment is closed now, so the list has to report its one issue.
  await untilShown(`1 ${WORDS.orderIssuesToFix}`);

  // The papers would say 2 metres.
  await click(WORDS.orderPrintOrder);
  // Printing is refused for the same reason as F10, and it leads back to the box in the same way.
  await untilShown(WORDS.clothPendingLength);
  await vi.waitFor(() => expect(document.activeElement).toBe(lengthBox()));
  await click(WORDS.orderAddGarment);
  await vi.waitUntil(() => !lengthBox());

  press("F10");
  await untilShown(WORDS.clothPendingLength);
  await vi.waitFor(() => expect(document.activeElement).toBe(lengthBox()));
  // The box shows the text as it was typed, and no payment dialog has opened.
  expect([dialog(), lengthBox()?.value]).toEqual([null, "2 or 3"]);
  typeInto(lengthBox()!, "3");
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("a discount on cloth that is no amount stops the order from another garment too", async () => {
  const { database, draftId, press, container, click, stored } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  const lineId = await addDraftGarment(database, draftId, "normal", SHIRT);
  // A valid discount of 30 is stored first, so an unreadable entry has something that it could
  // wrongly fall back to.
  await setDraftCloth(database, draftId, lineId, { kind: "stock", variantId: "silk", quantity: 2, discountAmount: 30 });
  const discount = () => container.querySelector<HTMLInputElement>(`input[aria-label^="${WORDS.clothDiscount}"]`);
  // The box takes an amount, so a percentage cannot be read in it.
  typeInto(await vi.waitUntil(discount), "10%");
  press("F10");
  await vi.waitFor(() => expect(document.activeElement).toBe(discount()));
  await click(WORDS.orderAddGarment);
  // The box is gone while the other garment is open. When F10 brings it back, it must hold "10%"
  // again and not the stored 30.
  await vi.waitUntil(() => !discount());

  press("F10");
  await vi.waitFor(() => expect(discount()?.value).toBe("10%"));
  expect(dialog()).toBeNull();
  typeInto(discount()!, "40");
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
  expect((await stored()).garments[0]?.cloth?.discountAmount).toBe(40);
});

test("what a repeated garment lacks is still said when its order is recalled, until somebody has taken note of it", async () => {
  const { database, context, draftId, commitContext, click, reopen, stored } = await openScreen("mens");
  const { brandId } = context;
  const belt = { optionId: "belt", label: "Belt", pricingType: "FLAT", quantity: 1 } as const;
  const work = { groupId: "style", groupLabel: "Style", ordinal: 0, showOnCustomerReceipt: true } as const;
  const fields = [{ fieldId: "cut", inputType: "SELECT", ordinal: 0, selectedOptions: [belt] }] as const;
  const appliedAttributes = [{ ...work, fields }];
  const cloth = { kind: "own" } as const;
  const trial = { byId: "u", byName: "Ali" };
  // The trials do not stand in the order of their dates. The notice lists them by date, the waist
  // of 1 May before the hem of 2 May, and leaves out the one of 3 May, which changed nothing.
  const ordered = documentFor("order_details", {
    id: "g",
    brandId,
    orderId: "o",
    quantity: 1,
    appliedAttributes,
    cloth,
    trials: [
      { ...trial, id: "2", at: "2026-05-02T08:00:00.000Z", outcome: "done_here", note: "Hem 1 cm up" },
      { ...trial, id: "1", at: "2026-05-01T08:00:00.000Z", outcome: "changes", note: "Waist 2 cm in" },
      { ...trial, id: "3", at: "2026-05-03T08:00:00.000Z", outcome: "fits", note: "Pleased" },
    ],
  });
  const prices = { ...(await commitContext()), businessLine: "mens" } as const;
  await addConfiguredGarment(database, draftId, await copyForNewOrder(database, ordered, prices));
  await updateDraftHeader(database, draftId, { label: "Eid" });
  // The draft is parked and recalled before anything is checked, so the notices have to come from
  // what was stored with it.
  reopen();
  await click(WORDS.orderParked);
  await click("Eid");
  // One dropped option, the belt, and one garment without its cloth: each notice counts 1.
  for (const text of [WORDS.orderCopyDroppedCount, WORDS.orderCopyNoCloth]) await untilShown(`${text} 1`);
  await untilShown(`${fill(WORDS.orderCopyTrialChanges, { n: 1 })} Waist 2 cm in · Hem 1 cm up`);
  await click(WORDS.dismiss);
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(WORDS.orderCopyNoCloth));
  // Dismissing takes away the notices and leaves the garment in the order.
  expect((await stored()).garments).toMatchObject([{ quantity: 1 }]);
});

test("a garment repeated without its cloth from stock is not sold until somebody says that it needs none", async () => {
  const { database, context, draftId, commitContext, press, container, click } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  const ordered = documentFor("order_details", {
    id: "g",
    brandId: context.brandId,
    orderId: "o",
    quantity: 1,
    appliedAttributes: [],
    cloth: { kind: "stock", variantId: "silk", quantity: 2 },
  });
  const prices = { ...(await commitContext()), businessLine: "mens" } as const;
  // The entries of the shirt complete the garment, so the missing cloth is the only thing left
  // that can stop the order.
  const copy = { ...(await copyForNewOrder(database, ordered, prices)), entries: SHIRT };
  const noticeIsGone = () => vi.waitFor(() => expect(document.body.textContent).not.toContain(WORDS.orderCopyNoCloth));

  // There are two ways to answer: choosing no cloth on the garment, or dismissing the notice. The
  // second round adds another copy, whose cloth is open again, so the order stops once more.
  for (const answer of [async () => chooseNoCloth(container), () => click(WORDS.dismiss)]) {
    await addConfiguredGarment(database, draftId, copy);
    await untilShown(WORDS.orderCopyNoCloth);
    press("F10");
    await untilShown(WORDS.clothPendingFabric);
    expect(dialog()).toBeNull();
    await answer();
    await noticeIsGone();
    press("F10");
    await untilShown(WORDS.paymentTakeAndPay);
    // The payment has to be closed before the next round adds its garment.
    press("Escape");
    await vi.waitFor(() => expect(dialog()).toBeNull());
  }
});

test("a repeated garment's sizes come back for the new customer, or with an undo that chooses nobody else", async () => {
  const { database, draftId, click, stored } = await openScreen("mens");
  const { brandId } = await stored();
  const sara = { id: "sara", brandId, name: "Sara", nameTokens: ["sara"], phone: "0912", phoneNormalized: "0912" };
  await database.customers.insert(documentFor("customers", { ...sara, deletedAt: "" }));
  const sizes = [{ fieldId: "chest", numberValue: 40 }];
  const entries = [...SHIRT, ...sizes];
  // The garment remembers whose sizes it carries, and which entries they are. That tells the sizes
  // apart from the choices of the shirt, and makes it possible to give them back.
  const fromOrder = { customerId: CUSTOMER_ID, sizes };
  const notCopied = { options: 0, cloth: false, trialChanges: ["Waist 2 cm in"] };
  const repeated = { entries, quantity: 1, pricingTier: "normal", fromOrder, notCopied } as const;
  await addConfiguredGarment(database, draftId, repeated);
  await untilShown("Waist 2 cm in");
  const chooseSara = async () => {
    typeInto(document.getElementById(CUSTOMER_BOX_ID) as HTMLInputElement, "Sara");
    await click("0912");
    await untilShown(WORDS.profileTakenBack);
  };
  await chooseSara();
  // The new customer is not the one whom the sizes belong to. The chest of 40 leaves the garment,
  // the shirt stays, and the note from the trial goes with the sizes.
  expect(await stored()).toMatchObject({ customerId: "sara", garments: [{ entries: SHIRT }] });
  expect(document.body.textContent).not.toContain("Waist 2 cm in");

  // Undo restores the sizes and leaves the order without a customer, as it was before the choice.
  // The focus goes to the customer box, since somebody still has to be chosen there.
  await click(WORDS.profileUndo);
  await vi.waitFor(async () => expect(await stored()).toMatchObject({ garments: [{ entries, fromOrder }] }));
  await untilShown("Waist 2 cm in");
  expect(await stored()).not.toHaveProperty("customerId");
  await vi.waitFor(() => expect(document.activeElement?.id).toBe(CUSTOMER_BOX_ID));

  await chooseSara();
  // The other answer keeps the customer and puts the sizes back on the garment, and it ends the
  // notice as well.
  await click(WORDS.profileKeepForCustomer);
  await vi.waitFor(async () => expect(await stored()).toMatchObject({ customerId: "sara", garments: [{ entries }] }));
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(WORDS.profileTakenBack));
});

test("a garment whose sizes left with another customer is not taken before somebody enters or waives them", async () => {
  const { database, context, draftId, press, click, reopen, stored } = await openScreen("mens");
  const { brandId } = context;
  const number = { brandId, deletedAt: "", active: true, groupId: "style", inputType: "NUMBER" } as const;
  for (const [id, label] of [
    ["chest", "Chest"],
    ["waist", "Waist"],
  ] as const) {
    // Both sizes have to exist as number fields, or the garment could not ask for them after they
    // have been taken off.
    await database.attribute_fields.insert(documentFor("attribute_fields", { ...number, id, label }));
  }
  const sizes = ["chest", "waist"].map((fieldId) => ({ fieldId, numberValue: 40 }));
  const repeated = { entries: [...SHIRT, ...sizes], fromOrder: { customerId: "sara", sizes } };
  await addConfiguredGarment(database, draftId, { ...repeated, quantity: 1, pricingTier: "normal" });
  // The sizes came from another customer, so choosing this one takes off both the chest and the
  // waist.
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID, label: "Eid" });
  const box = (label: string) => document.querySelector<HTMLInputElement>(`input[aria-label=${label}]`);
  // Only the chest is entered again. The waist stays open when the order is parked and recalled.
  typeInto(await vi.waitUntil(() => box("Chest")), "38");
  reopen();
  await click(WORDS.orderParked);
  await click("Eid");

  await untilShown(WORDS.profileTakenBack);
  // The order stops at the waist alone, because the chest already has its 38.
  press("F10");
  await untilShown(WORDS.orderIssueNumberRequired);
  await vi.waitFor(() => expect(document.activeElement).toBe(box("Waist")));
  expect(dialog()).toBeNull();
  // Dismissing the notice waives what is still missing, so the next F10 goes through without a
  // waist.
  await click(WORDS.dismiss);
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(WORDS.profileTakenBack));
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
  // The garment ends with the shirt and the new chest of 38. The old value of 40 does not return.
  expect((await stored()).garments[0]?.entries).toMatchObject([...SHIRT, { numberValue: 38 }]);
});

test("a size that cannot be read is kept with its garment, which is not made without it", async () => {
  const { database, context, draftId, press, container, click } = await openScreen("mens");
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID });
  await database.attribute_fields.insert(
    documentFor("attribute_fields", {
      brandId: context.brandId,
      deletedAt: "",
      active: true,
      id: "chest",
      label: "Chest",
      groupId: "style",
      inputType: "NUMBER",
    }),
  );
  await addDraftGarment(database, draftId, "normal", SHIRT);
  const chest = () => container.querySelector<HTMLInputElement>("input[aria-label=Chest]");
  // Two numbers in one box cannot be read as a size, so the text has to be kept as it is.
  typeInto(await vi.waitUntil(chest), "38 or 39");
  await click(WORDS.orderAddGarment);
  // The empty box belongs to the second garment, which shows that the screen has moved on and that
  // the text did not move with it.
  await vi.waitFor(() => expect(chest()?.value).toBe(""));

  press("F10");
  // F10 opens the first garment again with its text unchanged, puts the focus there and does not
  // open the payment.
  await vi.waitFor(() => expect(chest()?.value).toBe("38 or 39"));
  await vi.waitFor(() => expect(document.activeElement).toBe(chest()));
  expect(dialog()).toBeNull();
  typeInto(chest()!, "38.5");
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

// Each row types something that its field cannot read, 2.5 where whole pieces count or 10% where
// an amount is due, and then mends it with a valid number. Goods and the discount run on the
// retail line, the others on a garment.
test.each([
  { line: "mens", what: "pieces", label: WORDS.orderGarmentQuantity, typed: "2.5", mended: "3" },
  { line: "mens", what: "an option's units", label: "Buttons", typed: "1.5", mended: "2" },
  { line: "mens", what: "an option's amount", label: "Monogram", typed: "10%", mended: "100" },
  { line: "retail", what: "goods", label: fill(WORDS.goodsQtyOf, { name: "cap" }), typed: "2.5", mended: "3" },
  { line: "retail", what: "the discount", label: WORDS.orderDiscount, typed: "10%", mended: "20" },
] as const)("$what that cannot be read stay with a parked order, and stop it", async (box) => {
  const { database, context, draftId, press, click, scan, reopen } = await openScreen(box.line);
  await updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID, label: "Eid" });
  if (box.line === "retail") scan(BARCODES.cap);
  else {
    const option = { brandId: context.brandId, deletedAt: "", active: true, fieldId: "cut" };
    const price = { normal: money(10, "IRT"), rush: money(10, "IRT") };
    for (const extra of [
      { id: "buttons", label: "Buttons", pricingType: "PER_UNIT", price },
      { id: "monogram", label: "Monogram", pricingType: "VARIABLE" },
    ] as const) {
      await database.attribute_options.insert(documentFor("attribute_options", { ...option, ...extra }));
    }
    // All three options are already chosen, so the boxes for the number of buttons and the amount
    // of the monogram are on the screen.
    const selectedOptions = ["shirt", "buttons", "monogram"].map((optionId) => ({ optionId, quantity: 1, amount: 50 }));
    await addDraftGarment(database, draftId, "normal", [{ fieldId: "cut", selectedOptions }]);
  }
  // The attribute inputmode narrows the match to boxes for numbers, as the label is compared only
  // by its beginning.
  const field = () => document.querySelector<HTMLInputElement>(`input[aria-label^="${box.label}"][inputmode]`);
  typeInto(await vi.waitUntil(field), box.typed);
  // Parking and recalling comes between the typing and the check, so the unreadable text must have
  // been kept with the draft.
  reopen();
  await click(WORDS.orderParked);
  await click("Eid");
  await vi.waitFor(() => expect(field()?.value).toBe(box.typed));
  press("F10");
  // The refusal is the same for all five rows, and the focus has to land in the very box that
  // holds the text.
  await untilShown(WORDS.moneyRefusedBeforeSave);
  await vi.waitFor(() => expect(document.activeElement).toBe(field()));
  expect(dialog()).toBeNull();
  typeInto(field()!, box.mended);
  press("F10");
  await untilShown(WORDS.paymentTakeAndPay);
});

test("the list of parked orders counts the goods of a sale as goods, not as garments", async () => {
  const { scan, stored, click, reopen } = await openScreen("retail");
  scan(BARCODES.cap);
  // The scan has to be stored before the screen is opened again, or the draft in the list could
  // still be empty.
  await vi.waitFor(async () => expect((await stored()).garments).toHaveLength(1));
  reopen();
  await click(WORDS.orderParked);
  await untilShown(`${WORDS.orderGoods}: 1`);
});

test("the scan box has the focus again when the list of parked orders closes", async () => {
  const { press, scanBox } = await openScreen("retail");
  // Two frames let the focus move of the opening screen finish, so a late one cannot be what
  // satisfies the last check.
  await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  press("F7");
  // The box gives up the focus while the list is open. It can have it at the end only if closing
  // the list moves it back.
  scanBox().blur();
  press("F7");
  await vi.waitFor(() => expect(document.activeElement).toBe(scanBox()));
});

test("an order on a line that head office has switched off meanwhile is stopped before any money is taken", async () => {
  const { database, scan, press } = await openScreen("retail");
  scan(BARCODES.cap);
  // The order is on the retail line, and only mens is left switched on while the order is open.
  await act(() => database.brands.modify("brand", (brand) => ({ ...brand, enabledBusinessLines: ["mens"] })));
  press("F10");
  await untilShown(WORDS.orderLineSwitchedOff);
  expect(document.querySelector("[role=dialog]")).toBeNull();
});

test("an empty order that is opened again says that what was typed has gone, until it has a line", async () => {
  // The stored draft has a label but no line, which makes it an empty order that still carries
  // something typed.
  const { container, scan, stored } = await openScreen("retail", { label: "Eid" });
  await untilShown(WORDS.orderTermsLeft);
  // The label is removed from the draft, so the notice is the only trace of it. The first scanned
  // line ends the notice.
  expect(await stored()).not.toHaveProperty("label");
  scan(BARCODES.cap);
  await vi.waitFor(() => expect(container.textContent).not.toContain(WORDS.orderTermsLeft));
});

test("an empty order that stayed on the screen overnight says that its label has gone, and keeps the new day's first edit", async () => {
  const { database, container, stored } = await openScreen("retail");
  const updatedAt = `${shiftBusinessDate(TODAY, -1)}T10:00:00.000Z`;
  const overnight = { ...(await stored()), label: "Eid", updatedAt };
  // The draft is replaced beneath the open screen by one that was last changed yesterday.
  await act(() => database.order_drafts.upsert(overnight));
  const discount = container.querySelector<HTMLInputElement>(`input[aria-label^="${WORDS.orderDiscount}"]`);
  // The discount is typed before the notice is waited for. Clearing the old label must not sweep
  // away this edit. If the box were missing, nothing would be typed and the check for 50 would
  // fail.
  if (discount) typeInto(discount, "50");
  await untilShown(WORDS.orderTermsLeft);
  await vi.waitFor(async () => expect(await stored()).toMatchObject({ discountAmount: 50 }));
  expect(await stored()).not.toHaveProperty("label");
});

test("an order without garments that gets another customer says that its trial date has gone", async () => {
  const { database, draftId, click, container } = await openScreen("mens");
  await act(() => updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID }));
  await act(() => setDraftTrialDate(database, draftId, TODAY));
  // Letting go of the customer is enough to clear the trial date, and the notice appears at once.
  await click(WORDS.orderChangeCustomer);
  await untilShown(WORDS.orderTermsLeft);
  await act(() => updateDraftHeader(database, draftId, { customerId: CUSTOMER_ID }));
  // The notice has to stay after the next customer has been chosen, because the trial date is
  // still gone.
  expect(container.textContent).toContain(WORDS.orderTermsLeft);
});

test("an order that is emptied says that its discount has gone, and the next customer does not get it", async () => {
  const { database, draftId, container, scan, stored } = await openScreen("retail");
  scan(BARCODES.cap);
  // Waits until the line is stored and hands it on, because its id is needed to remove it.
  const [line] = await vi.waitFor(async () => {
    const { garments } = await stored();
    expect(garments).toHaveLength(1);
    return garments;
  });
  await act(() => updateDraftHeader(database, draftId, { discountAmount: 20 }));
  // As long as the order has a line, its discount stands and there is nothing to report.
  expect(container.textContent).not.toContain(WORDS.orderTermsLeft);
  await act(() => removeGarment(database, draftId, line?.orderDetailId ?? ""));
  await untilShown(WORDS.orderTermsLeft);
  // The discount leaves the draft itself, so it cannot reach the next customer through it.
  expect(await stored()).not.toHaveProperty("discountAmount");
});

test("an order that is read beneath the finder keeps none of the keys that are typed there", async () => {
  const finder = document.createElement("div");
  // Sets data-slot and data-open, so that a plain element looks like an open dialog to the screen
  // that opens beneath it.
  Object.assign(finder.dataset, { slot: "dialog-content", open: "" });
  document.body.append(finder);
  onTestFinished(() => finder.remove());
  await openScreen("retail");
  // The result is false when no keys are being held back, so the screen did not start to collect
  // them.
  expect(dropTypedAhead()).toBe(false);
});

test("the reason why an order was refused is shown until the order changes", async () => {
  const { database, draftId, container, scan, press } = await openScreen("retail");
  // With one cap in the order, a discount of 201 is more than the order is worth. The second cap
  // raises the total far enough for it, so the refusal no longer holds.
  await act(() => updateDraftHeader(database, draftId, { discountAmount: 201 }));
  scan(BARCODES.cap);
  press("F10");
  // Joins the texts of all status regions, since the reason may stand in any one of them.
  const notices = () => [...container.querySelectorAll("[role=status]")].map((one) => one.textContent).join();
  await vi.waitFor(() => expect(notices()).toContain(WORDS.orderDiscountTooBig));
  // What is scanned in the moment after F10 is not taken.
  await vi.waitUntil(() => !dropTypedAhead());
  scan(BARCODES.cap);
  await vi.waitFor(() => expect(container.textContent).not.toContain(WORDS.orderDiscountTooBig));
  press("F10");
  // The discount fits now, so the next F10 gets as far as the missing customer.
  await untilShown(WORDS.orderCustomerRequired);
});

// The rows stand on both sides of each step. A draft stamped five minutes in the future reads as
// just now. 59 minutes stay minutes and 60 make an hour; 1439 minutes are 23 full hours, and 1440
// make a day.
test.each([
  [-5, WORDS.orderAgeJustNow],
  [59, `59 ${WORDS.orderAgeMinutesShort}`],
  [60, `1 ${WORDS.orderAgeHoursShort}`],
  [1439, `23 ${WORDS.orderAgeHoursShort}`],
  [1440, `1 ${WORDS.orderAgeDaysShort}`],
])("an order parked %i minutes ago reads %s", (minutes, label) => {
  // The draft was changed at time zero, so the third argument is its age in milliseconds.
  expect(ageLabel({ updatedAt: new Date(0).toISOString() }, WORDS, minutes * 60_000)).toBe(label);
});
