/*
 * Drives the rendered finder as a counter does, by scanning, clicking and typing, and checks what
 * the document then shows. openFinder prepares a database with two orders, renders the finder on
 * it and hands the database back, so that a test can change data under a mounted screen. Searches
 * and database changes reach the screen later, which is why most checks wait for their text or
 * rows first.
 */
import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { garment, goodsLine, goodsRow, minute, receipt, rupees, sample } from "#shared/business/testing/documents.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { BRAND_ID as brandId } from "#ui/db/testing/till.ts";
import { OrderFinder } from "#ui/features/order-finder/OrderFinder.tsx";
import type { FinderMode } from "#ui/features/order-finder/useOrderFinder.ts";
import { PERSON, renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

/** T1-0046 has a garment and a goods line. T1-0112 is newer, and has two garments. */
async function openFinder(mode: FinderMode) {
  // The prices and the expected amounts below are in this currency.
  const { database } = await openCashDesk(1000, { countryCode: "PK", currencyCode: "PKR" });
  // Takes out the order with the id "order", so that the lists the tests expect hold just the two
  // orders inserted below.
  await database.orders.remove("order");
  // The number also makes the ids, o46 and c46 for example, and the creation minute. Order 112 is
  // therefore the newer one and is listed first.
  for (const orderNumber of [46, 112]) {
    const orderId = `o${orderNumber}`;
    const customerId = `c${orderNumber}`;
    const order = { id: orderId, brandId, storeId: "store", customerId, deviceCode: "T1", orderNumber };
    await database.orders.insert(sample("orders", { ...order, businessLine: "mens", createdAt: minute(orderNumber) }));
    await database.order_details.insert(garment(1, 100, { id: `${orderId}-1`, orderId }));
  }
  // Detail number 2 of T1-0046 is goods, not a garment. Its 3 pieces at 3000 make 9000, and with
  // the garment at 100 the order comes to 9100.
  await database.order_details.insert(goodsRow(2, goodsLine(3000, 3), { id: "silk", orderId: "o46" }));
  // Gives T1-0112 a second garment, so that a tag naming one of them can be told from a ticket
  // naming the order.
  await database.order_details.insert(garment(2, 100, { id: "o112-2", orderId: "o112" }));
  const session = {
    session: { user: { userId: "u", name: "Ali" }, activeStoreId: "store" } as SessionValue["session"],
    user: { ...PERSON, brandId, role: "store_manager", storeIds: ["store"] },
  } as Partial<SessionValue>;
  const context = { database, terminal: { brandId, deviceId: "T1" }, session };
  const { remove } = renderScreen(<OrderFinder mode={mode} onClose={() => {}} />, context);
  onTestFinished(() => remove());
  // The list arrives after the first render. Waiting here lets a test read or click the options
  // straight away.
  await vi.waitUntil(() => options().length > 0);
  return { database };
}

/**
 * Read afresh from the document on each call, in the order shown. With the two orders of
 * openFinder, the last option belongs to T1-0046.
 */
const options = () => [...document.querySelectorAll("[role=option]")];
/**
 * Takes the order number out of the preview's heading, such as "T1-0046". It is undefined while no
 * heading holds one, so it can serve as the condition of a wait.
 */
const previewed = () => /\w+-\d+/.exec(document.querySelector("h3")?.textContent ?? "")?.[0];

/**
 * Presses Enter right after typing, without waiting for the search, as a scanner does. The rows of
 * the previous term can still be on the screen at that moment.
 */
function scan(ticket: string) {
  const box = document.querySelector<HTMLInputElement>("[role=combobox]");
  if (!box) throw new Error("The finder has no search box.");
  typeInto(box, ticket);
  act(() => void box.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true })));
}

/** Presses the last button that begins so, which is the one of the dialog on top. */
async function press(text: string) {
  // Disabled buttons are passed over, so this waits for a button that appears late or is enabled
  // late.
  const button = await vi.waitUntil(() =>
    [...document.querySelectorAll("button")].findLast(
      ({ textContent, disabled }) => !disabled && textContent.startsWith(text),
    ),
  );
  // The asynchronous form of act also lets React finish updates that follow from promises the
  // click has started.
  await act(async () => button.click());
}

/**
 * Fills the first text area of the page, once there is one.
 */
async function write(text: string) {
  typeInto(await vi.waitUntil(() => document.querySelector("textarea")), text);
}

test("a scan opens its own order, and an unknown ticket opens none", async () => {
  await openFinder({ kind: "open" });
  scan("T1-0999");
  await vi.waitFor(() => expect(document.body.textContent).toContain(t.ticketNoSuch));
  // Means something only after the wait above, which shows that the search has finished.
  expect(previewed()).toBeUndefined();
  scan("T1-0046");
  expect(await vi.waitUntil(previewed)).toBe("T1-0046");
  // The first key of the next ticket, which lands on the Back button, brings the search box back.
  act(() => void document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key: "T", bubbles: true })));
  // The key was sent to the element with the focus, so this shows that the focus moved from the
  // preview back to the search.
  expect(document.activeElement?.role).toBe("combobox");
  scan("T1-0112");
  await vi.waitFor(() => expect(previewed()).toBe("T1-0112"));
});

test("an order number opens its order, rather than the newer one of a customer whose phone ends with it", async () => {
  const { database } = await openFinder({ kind: "open" });
  // c112 is the customer of the newer order, and this phone number ends with 46. A search for 46
  // therefore matches both orders, and the newer would come first by date.
  await database.customers.insert(sample("customers", { id: "c112", brandId, phoneNormalized: "03001234546" }));
  scan("46");
  expect(await vi.waitUntil(previewed)).toBe("T1-0046");
});

test("a number that several tills have issued opens none of its orders before one is chosen, and lists them first", async () => {
  const { database } = await openFinder({ kind: "open" });
  await database.customers.insert(sample("customers", { id: "c112", brandId, phoneNormalized: "03001234546" }));
  // The same number from another till. Created at minute 50, it lies between T1-0046 at minute 46
  // and T1-0112 at minute 112.
  const other = {
    id: "t2",
    brandId,
    storeId: "store",
    businessLine: "mens",
    deviceCode: "T2",
    orderNumber: 46,
  } as const;
  await database.orders.insert(sample("orders", { ...other, createdAt: minute(50) }));
  scan("46");
  // Both orders numbered 46 come before T1-0112, although that is the newest, and between
  // themselves the newer comes first. Seven characters are just the length of "T2-0046".
  await vi.waitFor(() =>
    expect(options().map(({ textContent }) => textContent.slice(0, 7))).toEqual(["T2-0046", "T1-0046", "T1-0112"]),
  );
  // There is no event to wait for when nothing should happen, so a short pause gives a wrong
  // preview time to appear.
  await act(async () => new Promise((resolve) => setTimeout(resolve, 50)));
  expect(previewed()).toBeUndefined();
  // The second option is T1-0046. A click is a clear choice and opens the order at once, even
  // though its number is ambiguous.
  act(() => options()[1]?.querySelector("span")?.click());
  expect(previewed()).toBe("T1-0046");
});

test("an order stays open, and up to date, while fifty newer ones push it off the list", async () => {
  const { database } = await openFinder({ kind: "open" });
  // Opens the older order, the first to leave the list when newer ones arrive.
  act(() => options().at(-1)?.querySelector("span")?.click());
  expect(previewed()).toBe("T1-0046");
  const newer = { brandId, storeId: "store", businessLine: "mens", deviceCode: "T2" } as const;
  // Numbers 200 to 249 make fifty orders, each created later than both orders of openFinder.
  for (let n = 200; n < 250; n++) {
    await database.orders.insert(sample("orders", { ...newer, id: `o${n}`, orderNumber: n, createdAt: minute(n) }));
  }
  // 2 m at 120 come to 240, the amount looked for below.
  const cloth = { kind: "stock", title: "Wool", unit: "m", quantity: 2, unitPrice: rupees(120) } as const;
  // Changed after the order has left the list, so the new price can reach the screen only through
  // the preview's own read of the order.
  await database.order_details.modify("o46-1", (row) => ({ ...row, unitAmount: rupees(777), cloth }));
  await vi.waitFor(() => expect(document.body.textContent).toContain("777"));
  expect(document.body.textContent).toContain("240");
  expect(previewed()).toBe("T1-0046");
});

test("a cancelled order says that its deposit must be given back, and is not called paid", async () => {
  const { database } = await openFinder({ kind: "open" });
  await database.payments.insert(receipt("p", 70, { brandId, orderId: "o46" }));
  // 9100 for the two lines less the 70 received leaves 9,030.
  await vi.waitFor(() => expect(options().at(-1)?.textContent).toContain(`${t.ordersColumnBalance} 9,030`));
  // Once both lines are cancelled nothing is left to charge, so the 70 received turns from a part
  // payment into an overpayment.
  await database.order_details.modify("silk", (row) => ({ ...row, status: "cancelled" }));
  await database.order_details.modify("o46-1", (row) => ({ ...row, status: "cancelled" }));
  await vi.waitFor(() => expect(options().at(-1)?.textContent).toContain(`${t.orderOverpaid} 70`));
  scan("T1-0046");
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")?.textContent).toContain(t.shelvesOverpaid));
  expect(document.body.textContent).toContain("70");
  expect(document.body.textContent).not.toContain(t.orderPaymentPaid);
});

test("once the deposit of a cancelled order is refunded, nothing says that it is still on the order", async () => {
  const { database } = await openFinder({ kind: "open" });
  await database.payments.insert(receipt("p", 70, { brandId, storeId: "store", orderId: "o112" }));
  scan("T1-0112");
  await press(t.orderCancelOrderAction);
  await write("Moved away");
  await press(t.orderCancelConfirm);
  // The cancellation must be finished before the refund, which is offered for money that the order
  // no longer needs.
  await untilShown(t.orderCancelled);
  await press(t.paymentRefundAction);
  await write("Moved away");
  await press(t.paymentRefundConfirm);
  await untilShown(t.paymentRefundDone);
  // The message of the refund replaces that of the cancellation, which said that the order still
  // held money.
  expect(document.body.textContent).not.toContain(t.orderCancelHoldsMoney);
});

test("garments are picked across searches, and goods are never offered for copying", async () => {
  const onPick = vi.fn<(garments: readonly OrderDetail[]) => void>();
  await openFinder({ kind: "copy", businessLine: "mens", onPick });
  // Copy mode lists garments instead of orders: the newer order first, then by detail number. The
  // goods line "silk" is missing.
  expect(options().map(({ id }) => id.replace("finder-choice-", ""))).toEqual(["o112-1", "o112-2", "o46-1"]);
  // Found once and kept. The count in its text is read again after each scan.
  const confirm = [...document.querySelectorAll("button")].at(-1);
  // Checks the rows of the latest search and the number of picks separately, because picks outlast
  // the search that found them.
  const scanAndSee = async (ticket: string, rows: number, picks: number) => {
    scan(ticket);
    await vi.waitFor(() => expect(options()).toHaveLength(rows));
    expect(confirm?.textContent).toBe(`${picks} ${t.orderAddSelectedGarments}`);
  };
  await scanAndSee("T1-0046-1", 1, 1);
  // Both garments of T1-0112 are listed, but the tag picks the second alone. With the earlier pick
  // that makes two.
  await scanAndSee("T1-0112-2", 2, 2);
  // The tag of the goods line must not pick, or unpick, the garment beside it.
  await scanAndSee("T1-0046-2", 1, 2);
  act(() => confirm?.click());
  // They were picked in the opposite order. The result follows the list, with the newer order
  // first.
  expect(onPick.mock.calls[0]?.[0].map(({ id }) => id)).toEqual(["o112-2", "o46-1"]);
});
