import { act, type ReactNode } from "react";
import { firstValueFrom } from "rxjs";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { money } from "#shared/utils/money.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { readLedger } from "#ui/db/payments/ledger.ts";
import { shelfRack$ } from "#ui/db/shelves/rack.ts";
import { openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import { BIN, openTestWorkshop, WORKSHOP_CONTEXT as context, workFor } from "#ui/db/testing/workshop.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { BinPickerDialog } from "#ui/features/shelves/BinPickerDialog.tsx";
import { HandOverDialog } from "#ui/features/shelves/HandOverDialog.tsx";
import type { BinPickerTarget, ShelvingBatch } from "#ui/features/shelves/useBinPicker.ts";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { garmentStatusLabel } from "#ui/strings/statuses.ts";

const { brandId, storeId, user } = context;

function show(dialog: ReactNode, database: TillDatabase) {
  const session = { user, session: { user: { userId: user.id }, activeStoreId: storeId } } as Partial<SessionValue>;
  const { remove } = renderScreen(dialog, { database, session, terminal: { brandId, deviceId: "T1" } });
  onTestFinished(() => remove());
}

const buttonWith = (text: string) =>
  [...document.querySelectorAll("button")].findLast((button) => button.textContent.includes(text));

const isEnabled = (button: HTMLButtonElement | undefined) =>
  button?.matches(":disabled, [aria-disabled=true]") === false;

async function press(text: string) {
  const button = await vi.waitUntil(() => {
    const found = buttonWith(text);
    return isEnabled(found) && found;
  });
  await act(async () => button.click());
}

describe("the bin picker", () => {
  const READY = { status: "ready_for_delivery" } as const;
  const SEWN = { status: "returned_from_designer", designerRole: "hand_designer" } as const;

  /** One order. Bin A1 has room for two, and bin B2 for eight. */
  async function openOrder(...garments: Partial<OrderDetail>[]) {
    const { database, spellsOf } = await openTestWorkshop();
    await database.shelves.remove(BIN.id);
    await database.shelves.insert({ ...BIN, label: "A1", capacity: 2 });
    await database.shelves.insert({ ...BIN, id: "large", label: "B2", capacity: 8, rowIndex: BIN.rowIndex + 1 });
    const order = await database.orders.insert(workFor("order", "womens").order);
    for (const [at, fields] of garments.entries()) {
      const own = { ...fields, orderId: order.id, detailNumber: at + 1 };
      await database.order_details.insert(workFor(`g${at + 1}`, "womens", own).garment);
    }
    const onDone = vi.fn<(batch: ShelvingBatch) => void>();
    const onProgress = vi.fn<(batch: ShelvingBatch) => void>();

    async function pick(mode: BinPickerTarget["mode"], ...ids: string[]) {
      const rows = (await database.order_details.getMany(ids)).map((garment) => ({ garment, order }));
      const rack = await firstValueFrom(shelfRack$(database, { brandId, storeId, layout: undefined }));
      const brand = await database.brands.get(brandId);
      show(
        <BinPickerDialog target={{ rows, mode }} {...{ rack, brand, onDone, onProgress }} onClose={() => {}} />,
        database,
      );
    }
    const done = async () =>
      (await vi.waitUntil(() => onDone.mock.lastCall))[0].entries.map(({ row, binLabel, undoable }) => [
        row.garment.id,
        binLabel,
        undoable,
      ]);
    return { database, spellsOf, pick, done, onProgress };
  }

  test("suggests the order's bin, and warns of overfilling another without refusing it", async () => {
    const inBin = (shelfId: string) => ({ ...READY, shelfId });
    const { database, pick, done } = await openOrder(SEWN, inBin("large"));
    for (const id of ["x", "y"]) await database.order_details.insert(workFor(id, "womens", inBin("bin")).garment);
    await pick("shelve", "g1");
    await untilShown(`B2 — ${t.shelvesSuggestionWithOrder}`);
    await press("A1");
    await untilShown(`${t.shelvesOverCapacityWarning} A1`);
    expect(document.body.textContent).not.toContain(t.shelvesSuggestionWithOrder);
    await press(t.shelvesShelve);
    expect(await done()).toEqual([["g1", "A1", true]]);
  });

  test("suggests another bin to a garment that is to be moved", async () => {
    const { database, pick, done } = await openOrder({ ...READY, shelfId: "bin" });
    await database.order_details.insert(workFor("x", "womens", { ...READY, shelfId: "large" }).garment);
    await pick("move", "g1");
    await untilShown(`B2 — ${t.shelvesSuggestionEmptiest}`);
    await press(t.shelvesMove);
    expect(await done()).toEqual([["g1", "B2", true]]);
  });

  test.each([
    ["shelve", SEWN, t.shelvesShelve],
    ["move", { ...READY, shelfId: "bin" }, t.shelvesMove],
  ] as const)(
    "does not %s a garment that somebody has put into another bin meanwhile",
    async (mode, fields, button) => {
      const { database, pick } = await openOrder(fields);
      await database.shelves.insert({ ...BIN, id: "third", label: "C3", rowIndex: BIN.rowIndex + 2 });
      await pick(mode, "g1");
      await untilShown(t.shelvesSuggestionEmptiest);
      await database.order_details.modify("g1", (garment) => ({ ...garment, ...READY, shelfId: "third" }));
      await press(button);
      await untilShown(t.errorWriteConflict);
      expect((await database.order_details.get("g1"))?.shelfId).toBe("third");
    },
  );

  test("does not pay the artisan to whom another till passed the garment on meanwhile", async () => {
    const { database, spellsOf, pick } = await openOrder({});
    await assignDesigner(database, "g1", "ali", context);
    await pick("shelve", "g1");
    await untilShown(`ali ${t.shelvesCompleteEarns} 500`);
    await assignDesigner(database, "g1", "bahar", context);
    await press(t.shelvesComplete);
    await untilShown(t.errorWriteConflict);
    expect((await spellsOf("g1")).map(({ outcome }) => outcome)).toEqual(["reassigned", "in_progress"]);
  });

  test("shows what an artisan earns also when the first garment is back, and pays nobody else", async () => {
    const { database, spellsOf, pick } = await openOrder(SEWN, {});
    await assignDesigner(database, "g2", "ali", context);
    await pick("shelve", "g1", "g2");
    await untilShown(`ali ${t.shelvesCompleteEarns} 500`);
    await assignDesigner(database, "g2", "bahar", context);
    await press(t.shelvesComplete);
    await untilShown(t.errorWriteConflict);
    expect((await spellsOf("g2")).map(({ outcome }) => outcome)).toEqual(["reassigned", "in_progress"]);
  });

  test("stops at a refusal, and goes on from there without finishing an artisan's work twice", async () => {
    const { database, spellsOf, pick, done, onProgress } = await openOrder(
      {},
      { ...SEWN, trialDate: "2030-01-10" },
      SEWN,
    );
    await assignDesigner(database, "g1", "ali", context);
    await pick("shelve", "g1", "g2", "g3");
    await untilShown(`ali ${t.shelvesCompleteEarns} 500`);
    await press(t.shelvesComplete);
    await untilShown(t.errorAwaitingTrial);
    expect(onProgress.mock.lastCall?.[0].entries).toHaveLength(1);
    expect((await database.order_details.get("g3"))?.shelfId).toBeUndefined();

    await database.order_details.modify("g2", ({ trialDate: _trialDate, ...garment }) => garment);
    await press(t.shelvesComplete);
    expect(await done()).toEqual([
      ["g1", "A1", false],
      ["g2", "A1", true],
      ["g3", "B2", true],
    ]);
    expect(await spellsOf("g1")).toMatchObject([{ outcome: "completed", commissionAmount: { amount: 500 } }]);
  });
});

describe("the hand-over dialog", () => {
  async function openHandOver(garmentId?: string) {
    const desk = await openCashDesk(1000);
    const { database } = desk;
    const garment = (await database.order_details.get("garment"))!;
    if (garmentId) await database.order_details.insert({ ...garment, id: garmentId, detailNumber: 2, quantity: 2 });
    const onHandedOver = vi.fn<() => void>();
    const [{ order }, brand] = await Promise.all([readLedger(database, "order", "PKR"), database.brands.get(brandId)]);
    show(<HandOverDialog {...{ order, brand, garmentId, onHandedOver }} onClose={() => {}} />, database);
    // Not in the part that scrolls.
    await vi.waitUntil(() => document.querySelector("[data-slot=dialog-notices]")?.textContent.includes(t.shelvesOwes));
    const status = async () => (await database.order_details.get("garment"))?.status;
    return { ...desk, onHandedOver, status };
  }

  test("with nothing chosen it only takes the money, and stays open", async () => {
    const { ledger, status, onHandedOver } = await openHandOver();
    act(() => document.querySelector("label")?.click());
    await press(t.paymentCollectTitle);
    expect(buttonWith(t.shelvesPayAndHandOverOne)).toBeUndefined();
    const amount = await vi.waitUntil(() => document.querySelector("input[inputmode]"));
    act(() => void amount.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
    await vi.waitFor(() => expect(document.body.textContent).not.toContain(t.shelvesOwes));
    expect([(await ledger()).amountPaid, await status()]).toEqual([1000, "ready_for_delivery"]);
    expect(onHandedOver).not.toHaveBeenCalled();
  });

  test("lists the garment first whose button was pressed, and says how many are handed over", async () => {
    await openHandOver("own");
    const rows = () => [...document.querySelectorAll("fieldset label")];
    expect(rows().map((row) => row.textContent.includes("× 2"))).toEqual([true, false]);
    expect(buttonWith(fill(t.shelvesHandOverOther, { n: 3 }))).toBeDefined();
    act(() => (rows()[0] as HTMLElement).click());
    expect(buttonWith(t.shelvesHandOverOne)).toBeDefined();
  });

  test("says what each garment is, and names the customer's other open orders, the ready ones first", async () => {
    const { database } = await openHandOver();
    const { customerId } = (await database.orders.get("order"))!;
    const rowFor = (id: string, fields: Partial<OrderDetail>, of = customerId) => {
      const { order, garment } = workFor(id, "mens", fields);
      return [{ ...order, deviceCode: "T1", orderNumber: 31, customerId: of }, garment] as const;
    };
    const ready = { status: "ready_for_delivery" } as const;
    const others = [rowFor("a", {}), rowFor("b", {}), rowFor("c", {}), rowFor("d", ready), rowFor("e", ready, "other")];
    await act(async () => {
      await database.order_details.modify("garment", (garment) => ({ ...garment, notes: "Blue buttons" }));
      await database.orders.bulkInsert(others.map(([order]) => order));
      await database.order_details.bulkInsert(others.map(([, garment]) => garment));
    });
    await untilShown("Blue buttons");
    await untilShown(fill(t.alAndMore, { n: 1 }));
    const links = [...document.querySelectorAll("[role=dialog] a")];
    expect(links.map((link) => link.getAttribute("href"))).toEqual(["/orders/d", "/orders/a", "/orders/b"]);
    expect(links[1]?.closest("li")?.textContent).toContain(`${t.orderStatusPending}${t.orderBalanceDue} `);
  });

  test("a garment that another till hands over meanwhile is already handed over, and is not handed over again", async () => {
    const { database, onHandedOver } = await openHandOver();
    await act(() => database.order_details.modify("garment", (one) => ({ ...one, status: "delivered" })));
    await untilShown(t.shelvesAlreadyHandedOver);
    expect(isEnabled(buttonWith(t.shelvesHandOver))).toBe(false);
    expect(document.body.textContent).not.toContain(t.shelvesHandOverNone);
    expect(onHandedOver).not.toHaveBeenCalled();
  });

  test("a garment that another till takes back meanwhile does not keep the others from being handed over", async () => {
    const { database, onHandedOver } = await openHandOver();
    const garment = await database.order_details.get("garment");
    await act(() => database.order_details.insert({ ...garment!, id: "second", detailNumber: 2 }));
    await act(() => database.order_details.modify("garment", (one) => ({ ...one, status: "pending" })));
    await untilShown(garmentStatusLabel("pending", t));
    expect(isEnabled(buttonWith(t.shelvesHandOver))).toBe(false);
    act(() => document.querySelector("label")?.click());
    await press(t.shelvesHandOver);
    await vi.waitFor(() => expect(onHandedOver).toHaveBeenCalled());
    expect(await database.order_details.get("second")).toMatchObject({ status: "delivered" });
  });

  test("names what the shop owes, and gives it back", async () => {
    const { database, pay, ledger } = await openHandOver();
    await pay(tender("cash", 1000));
    await database.order_details.modify("garment", (one) => ({ ...one, unitAmount: money(700, "PKR") }));
    await untilShown(t.shelvesOverpaid);
    await press(t.paymentRefundAction);
    const reason = await vi.waitUntil(() => document.querySelector("textarea"));
    typeInto(reason, "Cheaper cloth");
    await press(`${t.paymentRefundConfirm} `);
    await vi.waitFor(() => expect(document.body.textContent).not.toContain(t.shelvesOverpaid));
    expect(await ledger()).toMatchObject({ moneyReceived: 700, balanceDue: 0 });
  });

  test("says which of money, garments and invoice went through, and trying again takes no money twice", async () => {
    const { database, ledger, status, records, onHandedOver } = await openHandOver();
    let refusing = ["order_details", "fiscal_invoices"];
    refuseWrites(database, (collection) => refusing.includes(collection));
    await press(t.paymentCollectTitle);
    await press(t.shelvesPayAndHandOverOne);
    await untilShown(t.shelvesPaidNotHandedOver);
    await vi.waitFor(() => expect(document.body.textContent).not.toContain(t.shelvesOwes));

    refusing = ["fiscal_invoices"];
    await vi.waitFor(() => expect(buttonWith(t.shelvesPayAndHandOverOne)).toBeUndefined());
    await press(t.shelvesHandOver);
    await untilShown(t.shelvesFinalNotWritten);
    await press(t.shelvesFinalRetry);
    await untilShown(t.shelvesFinalFailedAgain);
    await act(async () => {
      await database.stores.insert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
      await database.devices.modify("T1", ({ fbrPosId: _fbrPosId, ...device }) => device);
    });
    await press(t.shelvesFinalRetry);
    await untilShown(t.fbrNoPosId);
    await act(() => database.devices.modify("T1", (device) => ({ ...device, fbrPosId: "4711" })));
    expect(onHandedOver).not.toHaveBeenCalled();

    refusing = [];
    await press(t.shelvesFinalRetry);
    await vi.waitFor(() => expect(onHandedOver).toHaveBeenCalledOnce());
    expect([(await ledger()).amountPaid, await status()]).toEqual([1000, "delivered"]);
    expect((await records()).map(({ kind }) => kind)).toEqual(["final"]);
  });
});
