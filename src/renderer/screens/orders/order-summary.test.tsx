/*
 * Drives the order page, its dialogs and its printing through the rendered document, against a
 * database that each screen test opens for itself. `show` seeds a cash desk with the order "order"
 * and its garment "garment", renders the screen and returns the database. A test then writes to
 * that database as another till would, or presses buttons by their text, and waits until the page
 * follows. The last test needs no screen and checks the counting behind the breakdown directly.
 */
import { act, type ReactNode } from "react";
import { Navigate } from "react-router";
import { expect, onTestFinished, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { garment, goodsLine, goodsRow, minute, receipt, rupees } from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { shiftBusinessDate, todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { seedPrintingHalted } from "#ui/boot/printing-halted.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { createDraft, readDraft } from "#ui/db/orders/drafts.ts";
import type { PartialSave, RefundRow } from "#ui/db/payments/outcome.ts";
import { noteRestore } from "#ui/db/replication/pull-state.ts";
import { INTEGRATED, openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { BRAND_ID as brandId } from "#ui/db/testing/till.ts";
import { RefundDialog } from "#ui/features/payments/RefundDialog.tsx";
import { ReturnOrExchangeButton } from "#ui/screens/orders/GoodsLineReturns.tsx";
import { OrderSummaryScreen } from "#ui/screens/orders/OrderSummaryScreen.tsx";
import { attributeBreakdown } from "#ui/screens/orders/work-breakdown.ts";
import { PERSON, renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";
import { useShortcut } from "#ui/shortcuts/use-shortcut.ts";
import { fill } from "#ui/strings/fill.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

const shop = { countryCode: "PK", currencyCode: "PKR" } as const;

/**
 * The seeded garment costs 1000, on which the sums in the tests rest. `brand` sets country and
 * currency, `answers` stands in for what the host replies, and `can` replaces the rights of the
 * session.
 */
async function show(
  screen: ReactNode,
  brand: Parameters<typeof openCashDesk>[1] = shop,
  answers: HostAnswers = {},
  can?: SessionValue["can"],
) {
  const { database } = await openCashDesk(1000, brand, answers);
  // `can` is left out when it is not given, so that the spread adds no key that holds `undefined`.
  const session = {
    session: { user: { userId: "u", name: "Ali" }, activeStoreId: "store" } as SessionValue["session"],
    user: { ...PERSON, brandId, role: "store_manager", storeIds: ["store"] },
    ...(can && { can }),
  } as Partial<SessionValue>;
  // The offset of 3 days is what the test of the repeated order expects between today and the
  // promised day.
  const terminal = { brandId, deviceId: "T1", promisedDeliveryOffsetDays: 3 };
  const { remove } = renderScreen(screen, { database, terminal, session });
  // Runs also when the test fails, so no screen stays mounted into the next test. Within one test,
  // the screens of several `show` calls stay side by side until its end.
  onTestFinished(() => remove());
  return database;
}

const pageText = () => document.body.textContent;
/**
 * The last match counts: where a page button and a button in a dialog further down the document
 * begin with the same text, the dialog's is found.
 */
const button = (text: string) =>
  [...document.querySelectorAll("button")].findLast((one) => one.textContent.startsWith(text));
/**
 * Goes by the accessible name first, because a button with an `aria-label` need not show that
 * text. Unlike `button`, it takes the first match.
 */
const printButton = (name: string) =>
  [...document.querySelectorAll("button")].find((one) => (one.ariaLabel ?? one.textContent).startsWith(name));
/**
 * In document order. In the refund dialog the first is the total, and the payments' own amounts
 * follow.
 */
const fields = () => [...document.querySelectorAll<HTMLInputElement>("[role=dialog] input[inputmode]")];
/**
 * Waits until the button exists, but not until it is enabled. A click on a disabled button does
 * nothing, so tests wait for `disabled === false` first where a button starts out disabled.
 */
const press = async (text: string) => {
  const found = await vi.waitUntil(() => button(text));
  await act(async () => found.click());
};

/**
 * Types into the first textarea of the page, which must be there already, or the setter throws.
 * Hence the waits for a textarea before the calls.
 */
function write(text: string) {
  const box = document.querySelector("textarea");
  act(() => {
    // React puts its own `value` property on the element to track changes. Setting the value
    // through the prototype goes past it, so that React takes the input event for a real change.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "value")?.set?.call(box, text);
    box?.dispatchEvent(new InputEvent("input", { bubbles: true }));
  });
}

test("saving a note keeps a discount that another till gave while the dialog was open", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await press(t.orderEditTerms);
  // Stands for the other till: the discount reaches the order while the dialog already holds the
  // earlier terms.
  await database.orders.modify("order", (order) => ({ ...order, discount: rupees(300) }));
  // 1000 less the discount of 300. Only once the dialog shows it is the note written, so that the
  // save follows the change.
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")?.textContent).toContain("700"));
  write(" Call first ");
  await press(t.orderSaveChanges);
  await vi.waitFor(() => expect(pageText()).toContain(t.orderTermsSaved));
  // The note is saved without the spaces around it, and the save leaves the discount at 300.
  expect(await database.orders.get("order")).toMatchObject({ discount: rupees(300), notes: "Call first" });
});

test("moving an order's promised day names the customer's other open orders with theirs", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  const moved = (await database.orders.get("order"))!;
  const suit = (await database.order_details.get("garment"))!;
  // A copy of the first order, so that both have the same customer. Its garment is copied too,
  // since it is the garments that make it an open order.
  await database.orders.insert({ ...moved, id: "other", orderNumber: 31, promisedDeliveryDate: "2031-05-09" });
  await database.order_details.insert({ ...suit, id: "coat", orderId: "other" });
  await press(t.orderEditTerms);
  await press(t.orderPromisedDate);
  // Opening the calendar is not enough: the other orders are named only when a day is chosen.
  expect(pageText()).not.toContain(t.shelvesOtherOrders);
  await press(t.orderToday);
  await vi.waitFor(() => expect(pageText()).toContain(t.shelvesOtherOrders));
  // 2031-05-09 in the Solar Hijri calendar, in which the page shows its dates here.
  expect(document.querySelector("[role=dialog] li")?.textContent).toContain("1410/02/19");
});

test("whoever may not cancel is told to ask a colleague, while there is something to cancel", async () => {
  // Every right but the one to cancel is given, so the notice can only come from that one.
  const database = await show(<OrderSummaryScreen orderId="order" />, shop, {}, (right) => right !== "order.cancel");
  await vi.waitFor(() => expect(pageText()).toContain(t.orderCancelNoCapability));
  expect(button(t.orderCancelOrderAction)).toBeUndefined();
  // With its only garment handed over, the order has nothing left to cancel, and the notice would
  // be pointless.
  await act(() => database.order_details.modify("garment", (one) => ({ ...one, status: "delivered" })));
  await vi.waitFor(() => expect(pageText()).not.toContain(t.orderCancelNoCapability));
});

test("a till that may move no money says so once, under the balance or beside the payments", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />, INTEGRATED);
  await database.stores.upsert(documentFor("stores", { id: "store", brandId, deletedAt: "" }));
  // Without this id the till may not move money for a brand that is set up like `INTEGRATED`.
  await database.devices.modify("T1", (device) => ({ ...device, fbrPosId: undefined }));
  // Splitting at a sentence gives one part more than the sentence occurs: two parts mean that it
  // is there once.
  const timesSaid = () => pageText().split(t.fbrNoPosId).length - 1;
  for (const id of ["half", "rest"]) {
    await act(() => database.payments.insert(receipt(id, 500, { brandId, paidAt: minute(5) })));
    // After the first 500 the order is still open, after the second the 1000 are paid. The notice
    // must be there exactly once in both states, though its place changes.
    await vi.waitFor(() => expect([pageText().includes(t.orderSettled), timesSaid()]).toEqual([id === "rest", 1]));
  }
});

test("an unrecorded payment is announced until the order is paid, wherever that happens", async () => {
  // The redirect puts the parameters in the address, from which the page learns that a payment was
  // not recorded.
  const database = await show(
    <>
      <Navigate to="?taken=1&unpaid=1" />
      <OrderSummaryScreen orderId="order" />
    </>,
  );
  await vi.waitFor(() => expect(pageText()).toContain(t.paymentNotRecorded));
  // Written straight to the database, so the page's own payment dialog reports nothing. Only the
  // balance, which falls to 0, can take the notice away.
  await database.payments.insert(receipt("p", 1000, { brandId, paidAt: minute(5) }));
  await vi.waitFor(() => expect(pageText()).toContain(t.orderSettled));
  expect(pageText()).not.toContain(t.paymentNotRecorded);
});

test("once a voided payment is taken again, the page no longer says that it was voided", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await database.payments.insert(receipt("p", 1000, { brandId, paidAt: minute(5) }));
  await press(t.paymentVoidAction);
  await vi.waitUntil(() => document.querySelector("textarea"));
  write("Keyed by mistake");
  await press(t.paymentVoidConfirm);
  await vi.waitFor(() => expect(pageText()).toContain(t.paymentVoidDone));
  await press(t.paymentTakeAction);
  // The button appears before it can be used, and a click that comes too early would be lost.
  await vi.waitUntil(() => button(t.paymentRecord)?.disabled === false);
  await press(t.paymentRecord);
  await vi.waitFor(() => expect(pageText()).toContain(t.paymentRecorded));
  // Both sentences are about payments, so the later one must replace the earlier, not stand beside
  // it.
  expect(pageText()).not.toContain(t.paymentVoidDone);
});

test("a garment shows what its latest trial changed, also once it is handed over", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  const by = { byId: "u", byName: "Ali" };
  // The latest trial comes first in the list, so code that simply took the last entry would show
  // "Shorter sleeves" and fail.
  const trials = [
    { id: "b", at: minute(9), ...by, outcome: "done_here", note: "Moved a button" } as const,
    { id: "a", at: minute(5), ...by, outcome: "changes", note: "Shorter sleeves" } as const,
  ];
  await database.order_details.modify("garment", (one) => ({ ...one, status: "delivered", trials }));
  await vi.waitFor(() => expect(pageText()).toContain("Moved a button"));
  expect(pageText()).not.toContain("Shorter sleeves");
});

test("an order with a return cannot be cancelled, nor the return's money voided", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  // The 2.5 that come back are the whole quantity of the line below, which therefore counts as all
  // returned.
  const back = { id: "r", returnedAt: minute(5), quantity: 2.5, reason: "too_small", disposition: "restock" } as const;
  const returns = [{ ...back, storeId: "store", recordedById: "u", recordedByName: "Ali" }];
  await database.order_details.insert(goodsRow(2, goodsLine(100, 2.5), { orderId: "order", returns }));
  await database.payments.insert(receipt("p", 100, { brandId, paidAt: minute(5) }));
  await vi.waitFor(() => {
    for (const text of [t.retTicketAllReturned, t.retReasonTooSmall, t.retPaymentFromReturn])
      expect(pageText()).toContain(text);
  });
  // The two are withheld differently: the button to cancel stays in sight but disabled, the one to
  // void is not there at all.
  expect(button(t.orderCancelOrderAction)?.disabled).toBe(true);
  expect(button(t.paymentVoidAction)).toBeUndefined();
});

test("a cancelled sale shows its lines as cancelled, and gives that as the reason of the refund", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  // The seeded order is turned into a sale: a goods line of 2 at 100 takes the garment's place,
  // and a cancelled retail order takes over the id, with all 200 paid.
  await database.order_details.remove("garment");
  await database.order_details.insert(goodsRow(1, goodsLine(100, 2), { orderId: "order" }));
  await database.payments.insert(receipt("p", 200, { brandId }));
  await database.orders.remove("order");
  const sale = { id: "order", brandId, storeId: "store", businessLine: "retail", cancelledAt: minute(5) } as const;
  await database.orders.insert(documentFor("orders", sale));
  await vi.waitFor(() => expect(document.querySelector("li")?.textContent).toContain(t.orderStatusCancelled));
  await press(t.paymentRefundAction);
  await vi.waitFor(() => expect(pageText()).toContain(t.reasonSuggestCancelled));
});

// The garment of 1000 is cancelled, the one of 400 was handed over and stays owed. Of 400 paid
// nothing is left to give back, of 700 paid 300 are.
test.each([
  ["nothing, for a garment that was handed over and paid", 400, undefined],
  ["what was paid beyond the garment that was handed over", 700, "300"],
])("after the order is cancelled, the refund offered is %s", async (_case, paid, offered) => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await database.order_details.insert(garment(2, 400, { orderId: "order", status: "delivered" }));
  await database.payments.insert(receipt("p", paid, { brandId, paidAt: minute(5) }));
  await press(t.orderCancelOrderAction);
  await vi.waitUntil(() => document.querySelector("textarea"));
  write("Moved away");
  await press(t.orderCancelConfirm);
  await vi.waitFor(() => expect(pageText()).toContain(t.orderCancelledLeftOpen));
  // The refund opens by a timer after the cancellation. Without this pause, the case that expects
  // no dialog would pass before one could have opened.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  expect(fields()[0]?.value).toBe(offered);
});

// Only 400 of the 1000 are paid, and with no garment left to owe for, all 400 are offered.
test("cancelling an order's last garment cancels the order, and so names the money on it and offers its refund", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await database.payments.insert(receipt("p", 400, { brandId, paidAt: minute(5) }));
  await press(t.orderCancelGarment);
  await vi.waitUntil(() => document.querySelector("textarea"));
  for (const text of [t.orderCancelOrderTitle, t.orderCancelHoldsMoney]) expect(pageText()).toContain(text);
  write("Moved away");
  await press(t.orderCancelConfirm);
  await vi.waitFor(() => expect(fields()[0]?.value).toBe("400"));
});

test("offline, F6 does not leave the order for the returns screen", async () => {
  const goToReturns = vi.fn<() => void>();
  function Shell() {
    useShortcut("returns", goToReturns);
    return null;
  }
  const pressF6 = () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "F6" }));
  // This screen stays mounted for the whole test, so at the second F6 its shortcut is still
  // registered. The button of the second screen must keep the key from it.
  await show(<Shell />);
  pressF6();
  expect(goToReturns).toHaveBeenCalledOnce();
  await show(<ReturnOrExchangeButton orderId="order" />);
  pressF6();
  // Still the one call from before: the second key press added none.
  expect(goToReturns).toHaveBeenCalledOnce();
});

// The garments cost 10.00 at 5% and 20.00 at 10%. On top, the tax is 0.50 and 2.00, which makes
// 32.50. Included, it is 10.00 × 5 / 105 = 0.48 and 20.00 × 10 / 110 = 1.82, and 30.00 stays
// payable.
test.each([
  {
    name: "on top, by rate",
    brand: { countryCode: "US", currencyCode: "USD" },
    taxPricing: "on_top",
    rows: [
      [t.orderSubtotal, "30.00"],
      [`${t.orderSalesTax} 5%`, "0.50"],
      [`${t.orderSalesTax} 10%`, "2.00"],
      [t.orderPayable, "32.50"],
    ],
  },
  {
    name: "included",
    brand: { countryCode: "AE", currencyCode: "AED" },
    taxPricing: "included",
    rows: [
      [t.orderSubtotal, "30.00"],
      [t.orderPayable, "30.00"],
      [`${t.orderVatIncludes} 5%`, "0.48"],
      [`${t.orderVatIncludes} 10%`, "1.82"],
    ],
  },
] as const)("the totals add up with tax $name", async ({ brand, taxPricing, rows }) => {
  const database = await show(<OrderSummaryScreen orderId="order" />, brand);
  await database.order_details.modify("garment", (first) => ({ ...first, taxPricing, taxRatePercent: 5 }));
  const unitAmount = { amount: 2000, currencyCode: brand.currencyCode };
  await database.order_details.insert(garment(2, 0, { orderId: "order", unitAmount, taxPricing, taxRatePercent: 10 }));
  // Pairs each term with the first number of two decimals in the element after it, so currency
  // signs do not matter.
  const shown = () =>
    [...document.querySelectorAll("dt")].map((term) => [
      term.textContent,
      /\d+\.\d\d/.exec(term.nextElementSibling?.textContent ?? "")?.[0],
    ]);
  // Compares the first rows only, in their order. What the page lists after them is left open.
  await vi.waitFor(() => expect(shown().slice(0, rows.length)).toEqual(rows));
});

test("a garment's row shows its stock cloth, so that the rows add up to the total", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  const cloth = { kind: "stock", title: "Wool", unit: "m", quantity: 2, unitPrice: rupees(120) } as const;
  await database.order_details.modify("garment", (one) => ({ ...one, cloth: { ...cloth, discount: rupees(15) } }));
  // The garment's 1000 and the cloth's 2 × 120 = 240, less the discount of 15.
  await vi.waitFor(() => expect(pageText()).toContain("1,225"));
  const row = document.querySelector("li[id]")?.textContent;
  // The row's own sum is 1,240, before the discount, which the row names as well. The two together
  // lead to the 1,225 of the total.
  for (const text of ["1,000", "Wool", "240", "15", "1,240"]) expect(row).toContain(text);
});

test("the receipt, a garment's work ticket and the piece tags are printed, and none while printing is halted", async () => {
  const jobs: PrintJob[] = [];
  const database = await show(<OrderSummaryScreen orderId="order" />, shop, {
    "print:document": ({ job }) => void jobs.push(job),
  });
  // Returns the distinct kinds of document in the next job. Taking the job out of `jobs` keeps it
  // from being mistaken for the answer to a later call.
  const printBy = async (name: string) => {
    await vi.waitUntil(() => printButton(name)?.disabled === false);
    act(() => printButton(name)?.click());
    const { documents } = await vi.waitUntil(() => jobs.shift());
    return [...new Set(documents.map(({ kind }) => kind))];
  };
  expect(await printBy(t.orderPrintReceipt)).toEqual(["customer_receipt"]);
  expect(await printBy(t.orderPrintTicket)).toEqual(["designer_ticket"]);
  // The seeded order has no piece tags to print. The order is replaced by one of the cleaning
  // line, which does.
  expect(printButton(t.orderPrintPieceTags)).toBeUndefined();

  await database.orders.remove("order");
  await database.orders.insert(
    documentFor("orders", { id: "order", brandId, storeId: "store", businessLine: "cleaning" }),
  );
  expect(await printBy(t.orderPrintPieceTags)).toEqual(["piece_tag"]);

  // The halt is kept outside the database, so it would outlast this test. The reset is registered
  // before the halt, to run even if a check below fails.
  onTestFinished(() => seedPrintingHalted(false));
  act(() => seedPrintingHalted(true));
  for (const name of [t.orderPrintReceipt, t.orderPrintPieceTags]) {
    // A disabled button alone does not say why, so it must also point to the element with the
    // notice.
    const described = document.getElementById(printButton(name)?.getAttribute("aria-describedby") ?? "");
    expect([printButton(name)?.disabled, described?.textContent]).toEqual([true, t.printingHaltedNotice]);
  }
});

test("until a restored till has caught up, a refund says that the money may have been given back already", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await database.payments.insert(receipt("p", 1200, { brandId }));
  await press(t.paymentRefundAction);
  // 1200 paid for 1000 leaves 200 to give back.
  await vi.waitFor(() => expect(fields()[0]?.value).toBe("200"));
  expect(pageText()).not.toContain(t.paymentRefundArriving);
  // The restore is noted while the dialog is open, so the warning has to appear in it and go again
  // without its being opened anew.
  await noteRestore(database, minute(5));
  await vi.waitFor(() => expect(pageText()).toContain(t.paymentRefundArriving));
  await finishFirstPull(database, { brandId, storeId: "store" });
  await vi.waitFor(() => expect(pageText()).not.toContain(t.paymentRefundArriving));
});

test("a refund is spread oldest first, and after a partial or failed save only the rest is sent again, under the same id", async () => {
  const order = documentFor("orders", { id: "order", businessLine: "mens" });
  const garments = [garment(1, 80)];
  // Together they cover the garment of 80 exactly, so nothing is overpaid and whatever is refunded
  // is goodwill.
  const payments: Payment[] = [receipt("old", 30, { paidAt: minute(1) }), receipt("new", 50, { paidAt: minute(2) })];
  const sent: (readonly RefundRow[])[] = [];
  async function onConfirm(rows: readonly RefundRow[]): Promise<PartialSave> {
    // `push` returns the new length, so the second call fails as a whole. The others save only
    // their first row and report the rest as not saved.
    if (sent.push(rows) === 2) throw new Error("The disk is full.");
    return { saved: rows.slice(0, 1).map((row) => ({ ...row, receipt: "T1-0009" })), notSaved: ["cash"] };
  }
  const view = { order, garments, payments, totals: orderTotals(order, garments, payments, "PKR") };
  const brand = documentFor("brands", { id: brandId, ...shop });
  await show(<RefundDialog {...{ view, brand, onConfirm }} saving={false} error={undefined} onClose={() => {}} />);
  const total = await vi.waitUntil(() => fields()[0]);
  const shown = () => fields().map(({ value }) => value);

  typeInto(total, "50");
  const enter = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  act(() => void total.dispatchEvent(enter));
  // Enter in the total leads on to the reason instead of confirming.
  expect(document.activeElement?.matches("textarea")).toBe(true);
  // Or the reason would begin with an empty line.
  expect(enter.defaultPrevented).toBe(true);
  act(() => total.focus());
  write("Late");
  // One more than the 80 that were paid, so it cannot be confirmed.
  typeInto(total, "81");
  expect(pageText()).toContain(t.paymentRefundTooMuch);
  expect(button(t.paymentRefundConfirm)?.disabled).toBe(true);
  typeInto(total, "60");
  // The total, then the older payment used up with its 30, then the 30 still needed from the newer
  // one, which has 50.
  expect(shown()).toEqual(["60", "30", "30"]);
  expect(pageText()).toContain(fill(t.paymentRefundGoodwill, { amount: formatMoney(rupees(60)) }));

  act(() => total.blur());
  await press(t.paymentRefundConfirm);
  // The row that was saved is emptied, and the total falls to the 30 that are left.
  expect(shown()).toEqual(["30", "", "30"]);
  // Put in place only now, so that `logged` holds the failed second confirm.
  const { logged } = standInForHost({});
  await press(t.paymentRefundConfirm);
  expect(logged).toMatchObject([{ level: "warn", message: "a refund confirm rejected" }]);
  await press(t.paymentRefundConfirm);
  const rest = sent[0]?.slice(1);
  // The second and third calls get the same rows as the first call left over, ids included, so a
  // repeated save can be recognized as the same refund.
  expect(sent.slice(1)).toEqual([rest, rest]);
});

test("a repeated order has the garments' designs, is promised like any other order, and has no trial day left by somebody else", async () => {
  const database = await show(<OrderSummaryScreen orderId="order" />);
  await database.garment_designs.insert(
    documentFor("garment_designs", { id: "d", brandId, orderDetailId: "garment", designRevision: 1, setId: "lotus" }),
  );
  const { id } = await createDraft(database, { brandId, storeId: "store", promisedDeliveryDate: "2026-01-04" });
  // The draft already there is old and has a trial day of its own. The repeat fills this very
  // draft and must not take that day over.
  await database.order_drafts.modify(id, (draft) => ({ ...draft, updatedAt: minute(0), trialDate: "2099-01-03" }));
  const tick = await vi.waitUntil(() => document.querySelector<HTMLElement>("label:has([role=checkbox])"));
  act(() => tick.click());
  await vi.waitUntil(() => button(t.orderStartFromGarments)?.disabled === false);
  // Only the first write fails. The page must report it and let the same button work the second
  // time.
  vi.spyOn(database, "write").mockRejectedValueOnce(new Error("The disk is full."));
  await press(t.orderStartFromGarments);
  await vi.waitFor(() => expect(pageText()).toContain(`${t.errorUnexpected} (INTERNAL_ERROR)`));
  await press(t.orderStartFromGarments);
  await vi.waitFor(async () =>
    expect(await readDraft(database, id)).toMatchObject({
      garments: [{ designSetId: "lotus" }],
    }),
  );
  const draft = await readDraft(database, id);
  // The promised day is counted anew, as today in the shop's zone plus 3 days, instead of keeping
  // the draft's 2026-01-04.
  expect([draft?.promisedDeliveryDate, draft?.trialDate, draft?.garments[0]?.trialDate]).toEqual([
    shiftBusinessDate(todayBusinessDate(tradingZoneFor("PK")), 3),
    undefined,
    undefined,
  ]);
});

test("the breakdown counts garments and pieces by option, the most pieces first", () => {
  // The cast is needed because the group has only the fields that the counting reads.
  const withCollar = (label: string, quantity: number) => {
    const collar = { groupId: "collar", groupLabel: "Collar", fields: [{ selectedOptions: [{ label }] }] };
    return garment(1, 100, { quantity, appliedAttributes: [collar] as unknown as OrderDetail["appliedAttributes"] });
  };
  // "Band" comes first here, so the result also shows the sorting: "Round" has 1 + 3 = 4 pieces in
  // two garments, "Band" 2 in one.
  const [group] = attributeBreakdown([withCollar("Band", 2), withCollar("Round", 1), withCollar("Round", 3)]);
  expect(group?.entries).toEqual([
    { label: "Round", garments: 2, pieces: 4 },
    { label: "Band", garments: 1, pieces: 2 },
  ]);
});
