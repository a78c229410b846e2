import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import { money } from "#shared/utils/money.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { createCustomerProfile } from "#ui/db/customer-profiles/profiles.ts";
import { setDraftCloth } from "#ui/db/orders/draft-cloth.ts";
import { addDraftGarment, setEntry, setGarmentProfileSource } from "#ui/db/orders/draft-garments.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { delayWrites } from "#ui/db/testing/delayed-writes.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { AmendOrderScreen } from "#ui/screens/amend-order/AmendOrderScreen.tsx";
import { buttonNamed, PERSON, pressButton, renderScreen, sessionOf, WORDS as t } from "#ui/screens/testing.tsx";
import type { HostAnswers } from "#ui/testing/host.ts";

type Counter = Awaited<ReturnType<typeof openTestCounter>>;

/** Opens the form on a shirt that was sold with two metres of silk, for 400. Silk costs more now. */
async function openShirt(
  prepare?: (counter: Counter, draftId: string, lineId: string) => Promise<void>,
  answers?: HostAnswers,
) {
  const counter = await openTestCounter(answers);
  const { database, context, stock, draftFor, take } = counter;
  const { brandId, storeId, deviceId } = context;
  await database.stores.upsert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
  const businessLineWorkflow = { mens: { requiresDesignerStep: true } };
  await database.brands.modify(brandId, (brand) => ({ ...brand, businessLineWorkflow }));
  await stock("silk", 5);
  const trim = { id: "trim", brandId, deletedAt: "", active: true, groupId: "style", allowFreeText: true } as const;
  await database.attribute_fields.insert(documentFor("attribute_fields", { ...trim, inputType: "SELECT" }));
  const draftId = await draftFor("mens");
  const lineId = await addDraftGarment(database, draftId, "normal", SHIRT);
  await addDraftGarment(database, draftId, "normal", SHIRT);
  await setDraftCloth(database, draftId, lineId, { kind: "stock", variantId: "silk", quantity: 2 });
  await prepare?.(counter, draftId, lineId);
  const taken = await take(draftId);
  await database.product_variants.modify("silk", (silk) => ({ ...silk, price: money(300, "IRT") }));
  const orderId = "orderId" in taken ? taken.orderId : "";
  const { remove, pathname, goBack } = renderScreen(<AmendOrderScreen orderId={orderId} />, {
    database,
    terminal: { brandId, storeId, deviceId },
    session: sessionOf({ ...PERSON, brandId, storeIds: [storeId], role: "store_manager" }, storeId),
  });
  onTestFinished(() => remove());
  const card = await vi.waitUntil(() => document.querySelector<HTMLElement>("ol > li > button"));
  act(() => card.click());
  const lengthBox = await vi.waitUntil(() =>
    document.querySelector<HTMLInputElement>("#garment-field-__cloth__ input[inputmode=decimal]"),
  );
  return { database, host: counter.host, orderId, lineId, card, lengthBox, pathname, goBack };
}

test("cloth keeps the price it was sold at, and only what is added costs today's", async () => {
  const { card, lengthBox } = await openShirt();
  expect(card.textContent).toContain("400");
  typeInto(lengthBox, "3");
  await vi.waitFor(() => expect(card.textContent).toContain("699"));
  typeInto(lengthBox, "2");
  await vi.waitFor(() => expect(card.textContent).toContain("400"));
});

test("the form names what the cloth costs after its discount, before and after it is changed", async () => {
  const cloth = { kind: "stock", variantId: "silk", quantity: 2, discountAmount: 50 } as const;
  const { lengthBox } = await openShirt(async ({ database }, draftId, lineId) => {
    await setDraftCloth(database, draftId, lineId, cloth);
  });
  const header = () => document.querySelector(`section[aria-label="${t.clothSection}"] button`)?.textContent;
  expect(header()).toContain("350");
  typeInto(lengthBox, "1");
  await vi.waitFor(() => expect(header()).toContain("175"));
});

test("cloth that was deleted from the catalogue can be shortened", async () => {
  const { database, lineId, card, lengthBox } = await openShirt();
  await act(() => database.product_variants.modify("silk", (silk) => ({ ...silk, deletedAt: silk.updatedAt })));
  typeInto(lengthBox, "1.5");
  await vi.waitFor(() => expect(card.textContent).toContain("300"));
  await pressButton(t.orderSaveGarment);
  await untilShown(t.orderGarmentSaved);
  expect((await database.order_details.get(lineId))?.cloth?.quantity).toBe(1.5);
});

test("an overpaid order says what must be given back, and that nothing is due", async () => {
  const { database, orderId } = await openShirt();
  const { brandId = "" } = (await database.orders.get(orderId)) ?? {};
  const payment = { id: "p", brandId, orderId, type: "payment", method: "cash", amount: money(90_000, "IRT") } as const;
  await act(() => database.payments.insert(documentFor("payments", payment)));
  await untilShown(t.orderOverpaid);
  expect(document.body.textContent).toMatch(new RegExp(`${t.orderBalanceDue}0\\D`));
});

test("a changed garment asks for a new work ticket until one is printed, also from a preview", async () => {
  const jobs: PrintJob[] = [];
  const { lengthBox, host } = await openShirt(undefined, { "print:document": ({ job }) => void jobs.push(job) });
  await pressButton(t.orderSaveGarment);
  await untilShown(t.orderGarmentSaved);
  expect(document.body.textContent).not.toContain(t.printTicketsOld);

  const openPreview = async () => {
    const opened = jobs.length;
    await pressButton(t.orderPrintTicket);
    const { documents, reference = "" } = await vi.waitUntil(() => jobs[opened]);
    return { reference, text: JSON.stringify(documents) };
  };
  typeInto(lengthBox, "1.25");
  await pressButton(t.orderSaveGarment);
  await untilShown(t.printTicketsOld);
  const first = await openPreview();
  typeInto(lengthBox, "1.5");
  await pressButton(t.orderSaveGarment);
  await vi.waitUntil(() => buttonNamed(t.orderSaveGarment)?.disabled === false);
  const second = await openPreview();
  expect([first.text, second.text]).toEqual([expect.stringContaining("1.25"), expect.stringContaining("1.5")]);

  act(() => host.push("print:printed", first));
  expect(document.body.textContent).toContain(t.printTicketsOld);
  act(() => host.push("print:printed", second));
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(t.printTicketsOld));
});

test("a duplicate says that it was made without the cloth, and is not saved until somebody chooses", async () => {
  await openShirt();
  await pressButton(t.orderDuplicateGarment);
  await vi.waitFor(() => expect(document.body.textContent).toContain(`${t.orderCopyDropped}silk`));
  await pressButton(t.orderSaveGarment);
  await untilShown(t.clothPendingFabric);
  await pressButton(t.clothModeNone);
  await pressButton(t.orderSaveGarment);
  await untilShown(t.orderGarmentSaved);
});

test("changed sizes can be saved over the measurements that the garment was made from", async () => {
  let profileId = "";
  const { database, lineId: shirtId } = await openShirt(async ({ database: store, context }, draftId, lineId) => {
    const { brandId } = context;
    const chest = { id: "chest", label: "Chest", groupId: "style", inputType: "NUMBER", active: true } as const;
    await store.attribute_fields.insert(documentFor("attribute_fields", { ...chest, brandId, deletedAt: "" }));
    const owner = { customerId: "customer", businessLine: "mens" } as const;
    const size = {
      fieldId: "chest",
      groupId: "style",
      groupLabel: "Style",
      inputType: "NUMBER",
      numberValue: 38,
    } as const;
    const profile = await createCustomerProfile(store, context, { ...owner, label: "Regular", values: [size] });
    profileId = profile.id;
    const measurementId = profile.measurements[0]?.id ?? "";
    await setEntry(store, draftId, lineId, { fieldId: "chest", numberValue: 38 });
    await setGarmentProfileSource(store, draftId, lineId, { ...profile, measurementId });
  });
  const box = await vi.waitUntil(() => document.querySelector<HTMLInputElement>("input[aria-label=Chest]"));
  typeInto(box, "40");
  await pressButton(t.profileSaveGarment);
  await untilShown(t.orderUnsavedGarment);
  // The second time, it goes back to what the garment was made from.
  for (const size of [40, 38]) {
    typeInto(box, String(size));
    await pressButton(t.orderSaveGarment);
    await untilShown(t.orderGarmentSaved);
    expect((await database.order_details.get(shirtId))?.sourceProfileLabel).toBeUndefined();
    await pressButton(t.profileSaveGarment);
    await pressButton(`${t.profileSaveUpdate} · Regular`);
    await untilShown(t.profileSaved);
    const values = (await database.customer_profiles.get(profileId))?.measurements.at(-1)?.values;
    expect(values?.find(({ fieldId }) => fieldId === "chest")?.numberValue).toBe(size);
  }
});

test("an option that is added while another garment is opened does not get onto that garment", async () => {
  const { database, card } = await openShirt();
  const box = await vi.waitUntil(() =>
    document.querySelector<HTMLInputElement>(`input[aria-label="${t.orderAddOptionLabel}"]`),
  );
  const writes = delayWrites(database);
  typeInto(box, "Lace");
  await pressButton(t.orderAddOptionAction);
  const other = card.closest("ol")?.querySelectorAll<HTMLElement>("li > button")[1];
  act(() => other?.click());
  await act(() => writes.land(Infinity));
  await untilShown("Lace");
  expect(buttonNamed(t.orderDiscardChanges)?.disabled).toBe(true);
});

test("what is missing in an added garment is an error only once somebody has tried to save it", async () => {
  await openShirt(async ({ database }) => {
    await database.attribute_options.modify("shirt", (shirt) => ({ ...shirt, onByDefault: false }));
  });
  await pressButton(t.orderAddGarment);
  await untilShown(`${t.orderGarment} 3`);
  expect(document.body.textContent).not.toContain(t.orderIssuesToFix);
  await pressButton(t.orderSaveGarment);
  await untilShown(t.orderIssuesToFix);
});

test("saving with a missing length of cloth puts the focus on the length", async () => {
  const { lengthBox } = await openShirt();
  typeInto(lengthBox, "");
  await pressButton(t.orderSaveGarment);
  await untilShown(t.clothPendingLength);
  expect(document.activeElement).toBe(lengthBox);
});

test.each(["length", "quantity"])("a half-typed %s keeps the garment open until it is discarded", async (typed) => {
  const { card, lengthBox } = await openShirt();
  const pieces = document.querySelector<HTMLInputElement>(`input[aria-label="${t.orderGarmentQuantity}"]`)!;
  const [box, stored] = typed === "length" ? [lengthBox, "2"] : [pieces, "1"];
  typeInto(box, "2 or 3");
  act(() => card.closest("ol")?.querySelectorAll<HTMLElement>("li > button")[1]?.click());
  await untilShown(t.orderUnsavedGarment);
  await pressButton(t.orderAddGarment);
  expect([box.isConnected, box.value]).toEqual([true, "2 or 3"]);
  await pressButton(t.orderDiscardChanges);
  const selector =
    typed === "length" ? "#garment-field-__cloth__ input[inputmode=decimal]" : "input[inputmode=numeric]";
  await vi.waitFor(() => expect(document.querySelector<HTMLInputElement>(selector)?.value).toBe(stored));
});

test("an order that another till cancels says so, and asks for no garment", async () => {
  const { database, lineId } = await openShirt();
  const { orderId = "", createdAt = "" } = (await database.order_details.get(lineId)) ?? {};
  const garments = { selector: { orderId }, index: ["orderId", "detailNumber"] } as const;
  for (const { id } of await database.order_details.find(garments).exec()) {
    await act(() => database.order_details.modify(id, (one) => ({ ...one, status: "cancelled" })));
  }
  await act(() => database.orders.modify(orderId, (order) => ({ ...order, cancelledAt: createdAt })));
  await untilShown(t.errorAlreadyCancelled);
  expect(buttonNamed(t.orderAddGarment)).toBeUndefined();
});

test("garments keep the numbers on their tickets after one was cancelled", async () => {
  const { database, lineId } = await openShirt();
  const heading = () => document.querySelector("h2")?.textContent;
  expect(heading()).toBe(`${t.orderGarment} 1`);
  await act(() => database.order_details.modify(lineId, (shirt) => ({ ...shirt, status: "cancelled" })));
  const cards = () => [...document.querySelectorAll<HTMLElement>("ol > li > button")];
  await vi.waitFor(() => expect(cards().map((card) => card.firstChild?.textContent)).toEqual(["2"]));
  act(() => cards()[0]?.click());
  await vi.waitFor(() => expect(heading()).toBe(`${t.orderGarment} 2`));
  await pressButton(t.orderAddGarment);
  await vi.waitFor(() => expect(heading()).toBe(`${t.orderGarment} 3`));
});

test("edits of a garment that another till has given out meanwhile can be discarded", async () => {
  const { database, lineId, card, lengthBox } = await openShirt();
  typeInto(lengthBox, "3");
  await act(() => database.order_details.modify(lineId, (shirt) => ({ ...shirt, status: "with_designer" })));
  await vi.waitFor(() => expect(card.textContent).toContain(t.orderGarmentLocked));
  expect(card.textContent).toContain(t.orderCancelHeldGarment);
  await pressButton(t.orderDiscardChanges);
  await untilShown(t.orderAmendPick);
});

test("a garment that was taken back after the cut says why it stays locked, and what can be changed", async () => {
  const { database, lineId, card } = await openShirt();
  await act(() => database.order_details.modify(lineId, (shirt) => ({ ...shirt, cutAt: shirt.createdAt })));
  await vi.waitFor(() => expect(card.textContent).toContain(t.orderWorkHasBegun));
});

test("a locked garment that no artisan works on does not lead to the garments' screen, where it never is", async () => {
  const { database, lineId, card } = await openShirt(async ({ database, context: { brandId } }) => {
    await database.brands.modify(brandId, (brand) => ({ ...brand, businessLineWorkflow: undefined }));
  });
  await act(() => database.order_details.modify(lineId, (shirt) => ({ ...shirt, status: "ready_for_delivery" })));
  await vi.waitFor(() => expect(card.textContent).toContain(t.orderGarmentLocked));
  expect(card.textContent).not.toContain(t.orderWorkHasBegun);
});

test("leaving the page asks before it drops what was typed, and only then", async () => {
  const { orderId, lengthBox, pathname, goBack } = await openShirt();
  const openOrder = () => act(() => document.querySelector<HTMLElement>(`a[href="/orders/${orderId}"]`)?.click());
  typeInto(lengthBox, "3");
  for (const leave of [openOrder, goBack]) {
    leave();
    await untilShown(t.orderDiscardChangesTitle);
    await pressButton(t.orderKeepEditing);
    await vi.waitFor(() => expect(document.body.textContent).not.toContain(t.orderDiscardChangesTitle));
    expect([pathname(), lengthBox.value]).toEqual(["/here", "3"]);
  }

  await pressButton(t.orderDiscardChanges);
  await pressButton(t.orderAddGarment);
  openOrder();
  await vi.waitFor(() => expect(pathname()).toBe(`/orders/${orderId}`));
});
