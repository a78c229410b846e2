/*
 * Drives the returns screen through its DOM, the way a cashier would: scan, press, type, then wait
 * for text or inspect the request that was sent. A test opens a sale, and openScreenOn renders the
 * screen over that sale's database with a host whose answers to returns and refunds come from one
 * queue. Request bodies are parsed by the shared schemas and collected in arrays that the
 * assertions compare. Nearly all helpers wait through until, so they must be awaited in order. The
 * one piece of state shared between tests is leave, which unmounts the last rendered screen.
 */
import { act } from "react";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { SessionInfo } from "#bridge/contract.ts";
import { DEFAULT_INVENTORY_SETTINGS } from "#shared/business/stock/inventory-settings.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { createReturnSchema, createUnlinkedRefundSchema } from "#shared/inputs/returns.ts";
import { seedPrintingHalted } from "#ui/boot/printing-halted.ts";
import { pressKeys, typeInto } from "#ui/components/testing.tsx";
import { leaveTypedWork } from "#ui/components/typed-work.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { holdBackGoods } from "#ui/db/testing/late-goods.ts";
import { issueNumbers, MARYAM } from "#ui/db/testing/till.ts";
import { ReturnsScreen } from "#ui/screens/returns/ReturnsScreen.tsx";
import { barcodeOf, openSale, toman } from "#ui/screens/returns/testing.ts";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

/**
 * Looks every 10 ms and gives up after 20 seconds, at which point the wait rejects and the test
 * fails.
 */
const WAIT = { timeout: 20_000, interval: 10 };
const lost = () => appError("NETWORK_UNAVAILABLE", "No answer.");
const refused = (constraint: string) => appError("VALIDATION_FAILED", "No.", { constraint });

/**
 * Only the latest rendered screen is remembered, so a test that rendered two would leave the first
 * one mounted for the tests after it.
 */
let leave: (() => void) | undefined;
afterEach(() => leave?.());

/**
 * Resolves with the first truthy result of look. A result of 0, "" or undefined counts as "not
 * yet", so a look must not return such a value as its answer. An async look works too, since its
 * promise is awaited.
 */
const until = <T,>(look: () => T) =>
  vi.waitUntil(async () => {
    // Lets React apply pending updates first, so that look reads the DOM as it is after them.
    await act(async () => {});
    return look();
  }, WAIT);
/**
 * Matches any part of the page's text, so it passes at once if the text was already there before
 * the last step.
 */
const shows = (text: string) => until(() => document.body.textContent.includes(text));
/**
 * Disabled buttons are included, because tests also assert that a button is disabled. The name may
 * be any part of the button's text.
 */
const buttons = (name: string) =>
  [...document.querySelectorAll("button")].filter(({ textContent }) => textContent.includes(name));
const boxes = () => [...document.querySelectorAll("input")];
const nameOf = (input: HTMLInputElement) => input.getAttribute("aria-label") ?? input.closest("label")?.textContent;
const box = (label: string) => until(() => boxes().find((one) => nameOf(one)?.includes(label)));

async function press(name: string) {
  // Waits for an enabled button and takes the last match in document order. A button that stays
  // disabled makes the press time out instead of being clicked without effect.
  const button = await until(() => buttons(name).findLast(({ disabled }) => !disabled));
  await act(async () => button.click());
}

async function enter(input: HTMLInputElement, text: string) {
  // Sets the text first and submits the form afterwards, as a scanner does with its closing Enter.
  // An input outside a form is only typed into.
  typeInto(input, text);
  await act(async () => input.form?.requestSubmit());
}

/**
 * Does not wait, so it can also show that the question is absent at this moment.
 */
const isAsked = () => document.body.textContent.includes(t.orderDiscardChangesTitle);

const scan = async (variantId: string) => enter(await box(t.retScanCart), barcodeOf(variantId));

/**
 * Takes two presses: the button labelled F10 leads to the settlement, and the second button sends
 * the return. Whatever stops a return must be settled before this, or the first press waits in
 * vain.
 */
async function record() {
  await press("F10");
  await press(t.retRecordPrint);
}

/** Head office gives these answers one after the other, and refuses from then on. */
const openScreen = async (...answers: readonly object[]) => openScreenOn(await openSale(), answers);

function openScreenOn(sale: Awaited<ReturnType<typeof openSale>>, answers: readonly object[]) {
  // A copy, because answer takes entries off the front and the caller's list is readonly.
  const left = [...answers];
  const returns: ReturnType<typeof createReturnSchema.parse>[] = [];
  const refunds: ReturnType<typeof createUnlinkedRefundSchema.parse>[] = [];
  // Returns and refunds draw on the same queue. An Error in it is thrown, as a failed request
  // would be, and any other object is returned. Once the queue is empty, each request gets the
  // returns_not_released refusal.
  function answer() {
    const next = left.shift() ?? refused("returns_not_released");
    if (next instanceof Error) throw next;
    return next;
  }
  const print = vi.fn<(request: unknown) => void>();
  standInForHost({
    ...issueNumbers({ "T1 lastIssuedPaymentNumber": 2 }),
    "returns:create": (body) => (returns.push(createReturnSchema.parse(body)), answer()),
    "unlinked-refunds:create": (body) => (refunds.push(createUnlinkedRefundSchema.parse(body)), answer()),
    "print:document": print,
    "auth:verify-approver": ({ password }) => ({ ok: password === "right" }),
    "returns:goods-sales": () => {
      // The order "absent" is not in the till's database, so this row can be listed but its sale
      // cannot be opened.
      const sold = { soldAt: sale.order.createdAt, quantity: 1, keptQuantity: 1, unitPrice: toman(200) };
      return {
        items: [{ ...sold, orderId: "absent", orderDetailId: "line", ticket: "T2-0001", customerName: "Omid" }],
      };
    },
  });
  const { brandId, storeId } = sale.branch;
  const connection = { state: "online" } as ReplicationStatus["connection"];
  const signedIn = { session: { user: { userId: "u", name: "Ali" }, activeStoreId: storeId } as SessionInfo };
  const rendered = renderScreen(<ReturnsScreen />, {
    database: sale.database,
    terminal: { brandId, storeId, deviceId: "T1" },
    session: signedIn,
    status: { connection, ready: new Set(["orders", "order_details", "payments"]) },
  });
  leave = rendered.remove;
  const find = async (term: string) => enter(await box(t.retScanLabel), term);
  // Lays the given parts over the signed-in session, so the user and the active store stay unless
  // they are overridden.
  const signIn = (session: Partial<SessionValue>) => rendered.change({ session: { ...signedIn, ...session } });
  /** The collections that the till has pulled since its start. */
  const pulled = (...ready: CollectionName[]) => rendered.change({ status: { connection, ready: new Set(ready) } });
  // The arrays and the print mock are live: requests sent after this return still show up in them.
  return { ...sale, returns, refunds, print, find, signIn, pulled };
}

/**
 * Waits for the cart's scan box before returning, so a following scan goes to the cart and not to
 * the search.
 */
async function openCart(...answers: readonly object[]) {
  const screen = await openScreen(...answers);
  await screen.find("T1-7");
  await box(t.retScanCart);
  return screen;
}

/**
 * Both conditions are read in one look: the button is disabled and the footer gives this reason. A
 * page without the button does not count as stopped.
 */
const finishStopped = (reason: string) =>
  until(() => buttons("F10")[0]?.disabled && document.querySelector("footer")?.textContent.includes(reason));

test("opening a sale that head office lists but this till lacks shows a message", async () => {
  const { find } = await openScreen();
  await find(barcodeOf("shirt"));
  await press(t.retOpen);
  await shows(fill(t.retOtherTill, { code: "T2-0001" }));
  expect(await box(t.retScanLabel)).toBeDefined();
});

test("a scan into the cart before the products are read stays in the box, and says why", async () => {
  const sale = await openSale();
  // The goods are held back before the screen is rendered, so the cart opens without a catalogue.
  const loadGoods = holdBackGoods(sale.database);
  await openScreenOn(sale, []).find("T1-7");
  await scan("shirt");
  await shows(t.loading);
  const cartBox = await box(t.retScanCart);
  expect(cartBox.value).toBe(barcodeOf("shirt"));
  loadGoods();
  // Submits the same text until the box is emptied, which is the sign that the scan was taken. The
  // loop ends there, so the piece is added once, as the message with q "1" confirms.
  await until(async () => {
    await act(async () => cartBox.form?.requestSubmit());
    return cartBox.value === "";
  });
  await shows(fill(t.retAddedBack, { piece: "shirt", q: "1" }));
});

test("a cancelled sale offers nothing, although its lines stay delivered", async () => {
  const { database, order } = await openCart();
  // The order changes while its cart is open, so the cart has to follow the database and not what
  // it read at the start.
  await act(() => database.orders.modify(order.id, (one) => ({ ...one, cancelledAt: order.createdAt })));
  await shows(t.retTicketAllReturned);
  // The scan box is the only input left: no line offers a quantity.
  expect(boxes()).toEqual([await box(t.retScanCart)]);
});

test("scans add pieces one by one and lengths whole, and can be undone", async () => {
  await openCart();
  const [shirts, lace] = [await box("shirt"), await box("lace")];
  await scan("nothing");
  await shows(t.retUnknownCode);
  await scan("coat");
  await shows(t.retNotOnTicket);
  await scan("shirt");
  // With exactly one line open, a piece that is not on the ticket is tried as its replacement.
  // That is why this scan is refused as not on sale, while the coat above, with no line open, was
  // not on the ticket.
  await scan("retired");
  await shows(t.retPickNotOnSale);
  await scan("shirt");
  // Two shirts were sold, so the third scan of one finds nothing left to add and the quantity
  // stays at 2.
  await scan("shirt");
  await shows(fill(t.retAllBack, { piece: "shirt" }));
  await scan("lace");
  expect([shirts.value, lace.value]).toEqual(["2", "0.8"]);
  // With two lines open, the till cannot tell which one the coat would replace.
  await scan("coat");
  await shows(t.retNotOnTicket);
  // The scan raises the typed 0.3 to the whole 0.8, and the undo restores 0.3. At 200 a unit that
  // is a refund of 60.
  typeInto(lace, "0.3");
  await scan("lace");
  await press(t.retUndo);
  await shows("−60");
});

/** Returns the element that receives what is typed after the first key. */
function typeOn(button: HTMLElement | null | undefined) {
  button?.focus();
  // The event bubbles, so a listener above the button can move the focus before the character
  // would be entered.
  act(() => void button?.dispatchEvent(new KeyboardEvent("keydown", { key: "2", bubbles: true })));
  return document.activeElement;
}

test("the next piece can be scanned after a button is pressed, or while a quantity or a note has the focus", async () => {
  await openCart();
  const [shirts, lace, scanBox] = [await box("shirt"), await box("lace"), await box(t.retScanCart)];
  await scan("shirt");
  await press(t.retReasonTooSmall);
  expect(typeOn(buttons(t.retReasonTooSmall)[0])).toBe(scanBox);
  typeInto(scanBox, "20");
  // The caret stands after "20". A key in the scan box itself must leave it there: if the text
  // were selected again, the next character would replace what was already scanned.
  scanBox.setSelectionRange(2, 2);
  typeOn(scanBox);
  expect(scanBox.selectionStart).toBe(2);
  act(() => shirts.focus());
  // The barcode arrives while the shirt quantity has the focus. Its digits must count as a scan of
  // the lace and leave the quantity at 1.
  pressKeys(barcodeOf("lace"));
  expect([shirts.value, lace.value, document.activeElement]).toEqual(["1", "0.8", scanBox]);

  await press(t.retReasonOther);
  const note = await box(t.retOtherNote);
  act(() => note.focus());
  typeInto(note, "a gift");
  pressKeys("4006381333931");
  expect([note.value, document.activeElement]).toEqual(["a gift", scanBox]);
  await shows(t.retUnknownCode);

  await press(t.retSwapFor);
  const picker = await until(() => document.querySelector("[role=dialog]"));
  // With a dialog open, the key goes to the dialog's own input and not to the cart's scan box
  // behind it.
  expect(typeOn(picker.querySelector("button"))).toBe(picker.querySelector("input"));
});

test("the next ticket can be scanned after a refund without a ticket is closed", async () => {
  await openScreen();
  expect(typeOn(await until(() => buttons(t.urEntry)[0]))).toBe(await box(t.retScanLabel));
});

test("a return cannot be recorded without its note, or before this till and head office have the same of the sale", async () => {
  const { database, emptyOutbox, returns, pulled } = await openCart();
  await scan("shirt");
  // Replaces the whole set of pulled collections, so payments now counts as not yet pulled.
  pulled("orders", "order_details");
  await finishStopped(t.retNotCaughtUp);
  pulled("orders", "order_details", "payments");
  await finishStopped(t.retNeedReason);
  // The reason shown for the stop is itself a button, which moves the focus to the first return
  // reason.
  await press(t.retNeedReason);
  expect(document.activeElement?.textContent).toBe(t.retReasonTooSmall);
  // The text about damage appears with another reason over goods set to damaged, and again when
  // the reason is damage after restock was pressed.
  await press(t.retDamaged);
  await press(t.retReasonDamaged);
  await press(t.retReasonTooSmall);
  await shows(t.retDamagedNote);
  await press(t.retRestock);
  await press(t.retReasonDamaged);
  await shows(t.retDamagedNote);
  await press(t.retReasonOther);
  // Spaces alone are no note. The note typed below has spaces around it and is sent as "a gift".
  typeInto(await box(t.retOtherNote), "  ");
  await finishStopped(t.retNeedNote);
  typeInto(await box(t.retOtherNote), " a gift ");
  // A local change to the sale's payment waits in the outbox, so head office has an older version
  // of the sale until the outbox is emptied.
  await act(() => patchWithAudit(database.payments, "cash", { notes: "changed" }, MARYAM));
  await finishStopped(t.retSaleUnsent);
  await act(emptyOutbox);
  await record();
  await shows(t.retRefusedNotReleased);
  // The shirt's 200 is spread over the payments of the sale: 160 back to the card and the
  // remaining 40 in cash. The last payment number issued was 2, so these take 3 and 4.
  expect(returns).toMatchObject([
    {
      lines: [{ orderDetailId: "shirt", quantity: 1, reason: "other", note: "a gift", disposition: "restock" }],
      payments: [
        { type: "refund", method: "card", refundsPaymentId: "card", amount: toman(160), paymentNumber: 3 },
        { type: "refund", method: "cash", refundsPaymentId: "cash", amount: toman(40), paymentNumber: 4 },
      ],
    },
  ]);
});

test("a till that could not declare a refund gives no money back, with or without a ticket", async () => {
  const sale = await openSale();
  const { brandId } = sale.branch;
  const brand = await sale.database.brands.get(brandId);
  await sale.database.brands.remove(brandId);
  await sale.database.brands.insert({ ...brand!, countryCode: "PK", fbrTier: 3 });
  // Opened only after the brand was replaced, so the stop holds from the first render, both for
  // the entry without a ticket and for the cart.
  const { find } = openScreenOn(sale, []);
  await shows(t.fbrNoPosId);
  expect(buttons(t.urEntry)[0]?.disabled).toBe(true);
  await find("T1-7");
  await scan("shirt");
  await finishStopped(t.fbrNoPosId);
});

test("a manager's approval of a late return covers the goods and money shown, and no more", async () => {
  const { database, branch, returns, signIn, find } = await openScreen();
  const { brandId, storeId } = branch;
  const manager = { id: "reza", name: "Reza", username: "reza", role: "store_manager", active: true } as const;
  await act(async () => {
    await database.users.insert(documentFor("users", { ...manager, brandId, storeIds: [storeId], deletedAt: "" }));
    const credential = { id: "credential", userId: manager.id, brandId, deletedAt: "" };
    await database.user_credentials.insert(documentFor("user_credentials", credential));
    await database.brands.modify(brandId, (one) => ({
      ...one,
      inventorySettings: { ...DEFAULT_INVENTORY_SETTINGS, returnWindowDays: 0 },
    }));
  });
  // Three days on, with a return window of 0 days, the sale is late. Only Date is faked: the
  // polling in until needs real timers and would hang otherwise.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3 * 86_400_000 });
  onTestFinished(() => void vi.useRealTimers());
  // The cashier may do everything except a late return, so the approval has to come from the
  // manager stored above.
  signIn({ can: (capability) => capability !== "inventory.return_late" });
  await find("T1-7");

  const approve = async (...terms: string[]) => {
    await press(t.retLateAsk);
    // Checks what the dialog puts before the manager, the goods and the money, before any
    // credentials are typed.
    for (const term of terms) {
      await until(() => document.querySelector("[role=dialog]")?.textContent.includes(term));
    }
    typeInto(await box(t.retLateUsername), "reza");
    typeInto(await box(t.urPassword), "right");
    await press(t.retLateApprove);
    await shows(fill(t.retLateApprovedBy, manager));
  };
  await scan("shirt");
  await press(t.retReasonTooBig);
  typeInto(await box(t.retOverrideLabel), "was away");
  // The page text joins title and quantity without a space, hence "shirt1". The second shirt
  // scanned next goes beyond what was approved, so the approval no longer counts and a new one
  // must cover 2 shirts and 400.
  await approve("shirt1", "200");
  await scan("shirt");
  await finishStopped(t.retLateNeedsManager);
  await approve("shirt2", "400");
  await record();
  await shows(t.retRefusedLead);
  expect(returns).toMatchObject([{ lines: [{ quantity: 2 }], windowOverrideApproverId: "reza" }]);
});

test("a split is recorded only when it fits, and a reload after a refusal starts over", async () => {
  const { returns } = await openCart(refused("settle_mismatch"));
  await scan("shirt");
  await press(t.retReasonTooBig);
  await press("F10");
  // 170 and 30 do add up to 200, yet the split is refused: the sum alone is not enough. The screen
  // itself proposes 160 for the first payment.
  typeInto(await box("T1-0001"), "170");
  typeInto(await box("T1-0002"), "30");
  await shows(fill(t.retSplitBad, { amt: formatMoney(toman(200)) }));
  expect(buttons(t.retRecordPrint)[0]?.disabled).toBe(true);
  // Cancelling drops the typed split, so reopening shows the proposed 160 again.
  await press(t.urCancel);
  await press("F10");
  expect((await box("T1-0001")).value).toBe("160");
  // An emptied box means that nothing goes back on that payment, and the request then holds the
  // cash refund of 200 alone.
  typeInto(await box("T1-0001"), "");
  typeInto(await box("T1-0002"), "200");
  await press(t.retRecordPrint);
  await press(t.retReload);
  await shows(t.retEmptyCart);
  expect(returns).toMatchObject([{ payments: [{ method: "cash", amount: toman(200) }] }]);
});

test("a more expensive exchange piece is paid for, and one out of stock needs an approval that covers it", async () => {
  const { returns } = await openCart();
  // The approval starts from the piece picker, needs a reason before it can be given, and ends by
  // picking the coat again.
  const approve = async () => {
    await press(t.retChange);
    await press(t.goodsApproveSelf);
    const reason = await until(() => document.querySelector<HTMLElement>("[role=radio]"));
    await act(async () => reason.click());
    await press(fill(t.approvalApproveAs, { name: "Ali" }));
    await press(fill(t.retPickBtn, { v: "coat" }));
  };
  await scan("shirt");
  await press(t.retReasonTooSmall);
  await scan("coat");
  // The coat costs 300 more than the shirt's 200. A second shirt calls for a second coat, which
  // the stock does not cover. Once that is approved, 2 × 300 = 600 is to be paid.
  await shows(fill(t.retTakePaymentX, { amt: formatMoney(toman(300)) }));
  await scan("shirt");
  await finishStopped(t.retPickBlocked);
  await approve();
  await press(t.paymentMethodCash);
  await record();
  await shows(t.retRefusedLead);
  expect(returns).toMatchObject([
    {
      exchangeLines: [{ goodsLine: { variantId: "coat", quantity: 2, overrideApprovedByName: "Ali" } }],
      payments: [{ type: "payment", method: "cash", amount: toman(600) }],
    },
  ]);
});

test("an exchange that no order could hold is refused before it is sent", async () => {
  const { database, returns } = await openCart();
  // One coat at 6e11 still fits in an order, but two at 1.2e12 do not. Stock is not tracked here,
  // so it cannot be what stops the exchange.
  await act(() =>
    database.product_variants.modify("coat", (coat) => ({ ...coat, price: toman(6e11), tracked: false })),
  );
  await scan("shirt");
  await press(t.retReasonTooSmall);
  await scan("coat");
  // Proves that a single coat can be finished, so the stop below comes from the second one.
  await until(() => buttons("F10")[0]?.disabled === false);
  await scan("shirt");
  await finishStopped(t.errorOrderTotalTooLarge);
  expect(returns).toEqual([]);
});

test("in a grid of colours and sizes, the arrow keys reach a variant that is alone in its row and column", async () => {
  const { database, branch, returns } = await openCart();
  const option = (name: string, ...labels: string[]) => ({
    id: name,
    name,
    values: labels.map((label) => ({ id: label, label, code: label.toUpperCase(), active: label !== "XL" })),
  });
  const options = [option("colour", "Red", "Blue"), option("size", "S", "M", "XL")];
  // The id doubles as the list of option values: "Blue-S" gives ["Blue", "S"], in the same order
  // as the options of the product.
  const variant = (id: string, amount: number, active = true) =>
    documentFor("product_variants", {
      id,
      active,
      brandId: branch.brandId,
      deletedAt: "",
      productId: "shirt",
      optionValueIds: id.split("-"),
      price: toman(amount),
      tracked: false,
    });
  await act(async () => {
    await database.products.modify("shirt", (one) => ({ ...one, options }));
    await database.product_variants.modify("shirt", (one) => ({ ...one, optionValueIds: ["Red", "S"] }));
    for (const one of [variant("Red-M", 200), variant("Blue-S", 170), variant("Blue-M", 200, false)]) {
      await database.product_variants.insert(one);
    }
  });
  await scan("shirt");
  await press(t.retReasonTooBig);
  await press(t.retSwapFor);
  await shows("−30");
  const rows = [...document.querySelectorAll("tr")].map(({ cells }) => [...cells].map((cell) => cell.textContent));
  // XL gets no column. Blue / S costs 170 against the 200 of the returned shirt, hence −30, and
  // the inactive Blue / M stays visible as not sold.
  expect(rows).toEqual([
    ["", "S", "M"],
    ["Red", expect.stringContaining(t.retThisOne), expect.stringContaining(t.retSamePrice)],
    ["Blue", expect.stringContaining("−30"), `Blue / M: ${t.retNotSold}`],
  ]);

  // Only Red / M and Blue / S can be taken, and they lie diagonally, so no step along one row or
  // column leads from one to the other.
  act(() => document.querySelector<HTMLElement>("td [tabindex='0']")?.focus());
  for (const key of ["ArrowDown", "Home"]) {
    // Reads the active element anew for each key, because the key before may have moved the focus.
    act(() => void document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true })));
  }
  act(() => (document.activeElement as HTMLElement).click());
  await press(fill(t.retPickBtn, { v: "shirt · Blue / S" }));
  await record();
  await shows(t.retRefusedLead);
  expect(returns).toMatchObject([
    { exchangeLines: [{ goodsLine: { variantId: "Blue-S" } }], payments: [{ type: "refund", amount: toman(30) }] },
  ]);
});

test("an unanswered return is sent again for the same goods and money, and is finished first once it has arrived", async () => {
  // A lost request is sent a second time without another press, so the first record uses up both
  // lost answers before the screen says that none came.
  const { returns, bringBack } = await openCart(lost(), lost(), appError("RATE_LIMITED", "Later."));
  await scan("shirt");
  await press(t.retReasonTooSmall);
  await record();
  const leavePage = vi.fn<() => void>();
  // While the request is under way, its typed place claims the work but asks nothing, so the page
  // is neither left nor questioned.
  await act(async () => leaveTypedWork(leavePage));
  expect([isAsked(), leavePage.mock.calls.length], "what is being recorded cannot be discarded").toEqual([false, 0]);
  await shows(t.retDropped);
  await press(t.urCancel);
  await act(async () => leaveTypedWork(leavePage));
  await until(isAsked);
  expect(document.body.textContent, "it may be recorded").not.toContain(t.profileDiscardBody);
  await press(t.orderKeepEditing);
  // A changed reason does not make a new request. The earlier body goes out unchanged, and the
  // screen lists its reason instead of the one chosen now.
  await press(t.retReasonDamaged);
  await press("F10");
  await shows(`${t.retSentBefore}shirt: ${t.retReasonTooSmall} · ${t.retRestock}`);
  await press(t.retRecordPrint);
  await press(t.retClose);
  const [first] = returns;
  expect(returns).toEqual([first, first, first]);

  // Another scan changes the goods, so this is a different return with its own ids. The first one
  // is still remembered as unanswered.
  await scan("shirt");
  await record();
  await press(t.retClose);
  expect(returns[3]?.clientReturnId).not.toBe(first?.clientReturnId);
  expect(returns[3]?.lines[0]?.entryId).not.toBe(first?.lines[0]?.entryId);

  // The first return's entry reaches the till under its own id, which shows that it was recorded
  // after all. It has to be completed with the identical body before anything else.
  await act(() => bringBack("shirt", 1, first?.lines[0]?.entryId));
  await finishStopped(t.retFinishFirst);
  await press(t.retFinishIt);
  await shows(t.retRefusedLead);
  expect(returns[4]).toEqual(first);
});

/** Head office's answer: one shirt is back, and an older debt stays. */
const SHIRT_RETURNED = {
  replayed: false,
  return: {
    orderId: "order",
    referenceNumber: "R-9",
    occurredAt: new Date().toISOString(),
    recordedByName: "Ali",
    entries: [
      {
        orderDetailId: "shirt",
        title: "shirt",
        entry: { id: "entry", quantity: 1, reason: "too_big", disposition: "restock" },
      },
    ],
    exchangeLines: [],
    payments: [],
    settlement: { kind: "collect" },
    totals: {
      totalBefore: toman(560),
      totalAfter: toman(360),
      amountPaidAfter: toman(300),
      balanceDueAfter: toman(60),
    },
  },
};

test("with printing switched off, a return is recorded and its slip waits until printing is on again", async () => {
  const { print } = await openCart(SHIRT_RETURNED);
  act(() => seedPrintingHalted(true));
  // The halt is kept outside the screen, so it has to be lifted even when the test fails, or later
  // tests would start with it.
  onTestFinished(() => seedPrintingHalted(false));
  await scan("shirt");
  await press(t.retReasonTooBig);
  await record();
  await shows(t.printingHaltedNotice);
  expect(buttons(t.retPrintAgain)[0]?.disabled).toBe(true);
  act(() => seedPrintingHalted(false));
  await press(t.retPrintAgain);
  // Waiting for the button to be enabled again gives the print time to end. The single call shows
  // that lifting the halt did not print a slip in addition to the one asked for.
  await until(() => print.mock.calls.length > 0 && !buttons(t.retPrintAgain)[0]?.disabled);
  expect(print).toHaveBeenCalledOnce();
});

test("the slip prints once by itself, and again on demand after a failure", async () => {
  const { print } = await openCart(SHIRT_RETURNED);
  // Only the first print fails. Later calls fall back to the plain mock and succeed.
  print.mockRejectedValueOnce(appError("INTERNAL_ERROR", "Out of paper."));
  await scan("shirt");
  await press(t.retReasonTooBig);
  await record();
  // The answer has 360 owed and 300 paid after the return, so 60 of debt stays.
  await shows(fill(t.retOldDebtStays, { amt: formatMoney(toman(60)) }));
  await shows(t.retSlipNotPrinted);
  await press(t.retPrintAgain);
  await until(() => print.mock.calls.length > 1 && !buttons(t.retPrintAgain)[0]?.disabled);
  await shows(t.retSlipPrinting);
  const slip = { job: { documents: [{ kind: "return_slip", heading: { reference: "R-9" } }] } };
  expect(print.mock.calls).toMatchObject([[slip], [slip]]);
});

test("a refund without a ticket stays within today's price, and keeps its key only while it is unanswered", async () => {
  const { refunds } = await openScreen(lost(), lost(), appError("NOT_AUTHENTICATED", "Who?"));
  // A function, because the dialog is closed and opened again and an element kept from before
  // would be stale.
  const submit = () => document.querySelector<HTMLButtonElement>("[role=dialog] [type=submit]");
  const action = fill(t.urRefundAndRecord, { amt: formatMoney(toman(200)) });
  const enterCode = async (code: string) =>
    enter(await until(() => document.querySelector<HTMLInputElement>("[role=dialog] input")), code);

  await press(t.urEntry);
  await enterCode(barcodeOf("retired"));
  await shows(t.urNotOnSale);
  // The code ends in a Persian digit and still has to find the shirt, or no reason could be chosen
  // next.
  await enterCode("skushirt۱");
  await press(t.retReasonTooBig);
  typeInto(await box("تومان"), "201");
  await shows(fill(t.urPriceTooHigh, { amt: formatMoney(toman(200)) }));
  expect(submit()?.disabled).toBe(true);
  typeInto(await box("تومان"), "200");
  typeInto(await box(t.urNote), "A gift, without its ticket");
  await press(action);
  const leavePage = vi.fn<() => void>();
  const escape = new KeyboardEvent("keydown", { key: "Escape", bubbles: true });
  // Escape must not close the dialog while the refund is being sent, just as leaving the page has
  // no effect.
  await act(async () => document.querySelector("[role=dialog]")?.dispatchEvent(escape));
  await act(async () => leaveTypedWork(leavePage));
  expect([isAsked(), leavePage.mock.calls.length], "what is being recorded cannot be discarded").toEqual([false, 0]);
  await shows(t.retDropped);
  await press(t.urCancel);

  await press(t.urEntry);
  await enterCode(barcodeOf("shirt"));
  await press(t.retReasonTooSmall);
  // The reopened dialog has a new reason and no note, but what will be sent is the earlier refund
  // with its reason and note.
  await shows(`${t.retSentBefore}shirt: ${t.retReasonTooBig} · A gift, without its ticket · ${t.retRestock}`);
  await press(action);
  await shows("NOT_AUTHENTICATED");
  await press(action);
  await shows(t.retRefusedNotReleased);
  await press(action);
  await until(() => refunds.length === 5);
  const keys = refunds.map(({ clientRefundId }) => clientRefundId);
  // The first press sends twice, both lost. NOT_AUTHENTICATED leaves the refund open, so the
  // fourth request keeps the key. The refusal it meets is a real answer, so the fifth gets a new
  // key.
  expect(keys.map((key) => key === keys[0])).toEqual([true, true, true, true, false]);
});
