/*
 * Takes returns through the till and compares the screen with what the head office's archive holds
 * afterwards. The first test loses answers, cuts the line and crashes the till, and expects one
 * return, one refund and one fiscal credit all the same. The second exchanges one piece of a
 * discounted sale and refunds another late, with a manager's approval. Both make their sale
 * through sell and share the steps of returns-desk.ts. Records reach the archive with a delay, so
 * they are polled for before anything is computed from them.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { changed } from "#dev/head-office/devices.ts";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { fbrNumberOf } from "#shared/business/fiscal/fiscal-standing.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier, personWith } from "./cashier.ts";
import { startFiscalProgramForTest } from "./fiscal-program.ts";
import { choose, recordReturn, startReturn } from "./returns-desk.ts";
import { type RunningTill, startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000, interval: 100 };

test("an integrated branch returns a piece once through lost answers, declares the refund once, and counts it in the day", async () => {
  const program = await startFiscalProgramForTest();
  const till = await startTill({ country: "PK" });
  onTestFinished(() => till.stop());
  const { archive, pairingCodes } = till.office;
  const cashier = await Cashier.pairAndSignInAs(till, personWith(till, "brand_admin"), pairingCodes[1]?.code ?? "");
  const { page, t } = cashier;
  const confirmation = page.getByRole("alertdialog");
  const { barcode } = cashier.piecesForSale()[0]!;
  const order = await sell(cashier, barcode, 3);
  // A function and not a list, because the refund joins the payments later.
  const payments = () => archive.all("payments").filter(({ orderId }) => orderId === order.id);
  const paid = (await vi.waitUntil(() => payments()[0], WAIT)).amount.amount;
  // The order holds three of the same piece and nothing else, so a third of the payment is the
  // price of one.
  const each = paid / 3;

  await startReturn(cashier, formatOrderNumber(order), barcode);
  await choose(cashier.button(t.retReasonTooSmall));
  await shoot(till, "cart");

  // Measured before the line is cut, to show afterwards that the notice did not shift the buttons.
  const whereReasonsStand = () => cashier.button(t.retReasonTooSmall).boundingBox();
  const before = await whereReasonsStand();
  till.office.setFaults([{ kind: "gone" }]);
  // Asks for one button that both carries the notice and is disabled.
  await cashier.button(t.retNeedsConnection).and(page.locator(":disabled")).waitFor();
  expect(await whereReasonsStand(), "the notice moves nothing").toEqual(before);
  // The key that records a return must do nothing while the button is disabled, so no confirmation
  // may open.
  await cashier.press("F10");
  expect(await confirmation.count()).toBe(0);
  await shoot(till, "offline");

  // What was entered is still there when the line returns. Both answers are lost, and the cashier starts over.
  till.office.setFaults([{ kind: "answer-lost", path: "/v1/sync/returns" }]);
  await recordReturn(cashier);
  await confirmation.getByText(t.retDropped).waitFor();
  await shoot(till, "dropped");
  await cashier.press("Escape");
  await page.getByText(t.retUnfinished).waitFor();
  await shoot(till, "unfinished");
  // The power fails as well. The next start names the return, and leads to it also from another cart.
  await till.crash();
  // Cleared before the start, so that the attempt to finish the return gets its answer.
  till.office.setFaults([]);
  await till.start();
  await cashier.waitForShell();
  await cashier.page.getByText(t.retUnfinishedBanner).waitFor();
  await shoot(till, "named");
  await cashier.press("F6");
  await cashier.waitForFocus(cashier.page.getByLabel(t.retScanLabel));
  await cashier.use(cashier.page.getByRole("link", { name: formatOrderNumber(order) }));
  await cashier.page.getByText(t.retUnfinished).waitFor();
  await cashier.use(cashier.button(t.retFinishIt));
  await cashier.waitForFocus(cashier.button(t.retNextReturn));
  await shoot(till, "done");
  expect(await cashier.page.getByText(t.retUnfinishedBanner).count()).toBe(0);
  // The return was sent more than once, and the head office must still hold it once.
  expect(archive.all("returns")).toHaveLength(1);
  expect(payments().map(({ type, amount }) => [type, amount.amount])).toEqual([
    ["payment", paid],
    ["refund", each],
  ]);

  const records = () => archive.all("fiscal_invoices").filter(({ orderId }) => orderId === order.id);
  // Waits until both records have their number; before that, the comparisons below could meet a
  // half-finished state.
  await vi.waitUntil(() => records().filter((one) => fbrNumberOf(one)).length === 2, WAIT);
  expect(records().map(({ kind }) => kind)).toEqual(["sale", "credit"]);
  // Equal lists mean that each record was posted once and in order; a repeated post would appear
  // as an extra entry.
  expect(program.postedUsins).toEqual(records().map(({ id }) => id));
  // If 3000 was paid for the three pieces, the bills are 3001 for the sale and 1000 for the
  // credit.
  expect(program.accepted.map(({ TotalBillAmount }) => TotalBillAmount)).toEqual([paid + 1, each]);

  await cashier.press("Enter");
  await cashier.use(cashier.button(t.urEntry));
  await cashier.waitForFocus(cashier.page.getByLabel(t.urScanLabel));
  await cashier.type(barcode, "Enter");
  await cashier.enter(cashier.page.getByRole("textbox", { name: "Rs" }), "100");
  await choose(cashier.button(t.retReasonDamaged));
  await shoot(till, "unlinked");
  // Two answers are lost, after which the dialog offers to try again. That button has the focus,
  // so Enter alone repeats the refund.
  till.office.setFaults([{ kind: "answer-lost", path: "/v1/sync/unlinked-refunds", times: 2 }]);
  await cashier.use(cashier.dialog.locator("[type=submit]"));
  await cashier.waitForFocus(cashier.button(t.retTryAgain));
  await cashier.press("Enter");
  await cashier.dialog.getByText(t.urDoneCash).waitFor();
  await shoot(till, "unlinked-done");
  await cashier.press("Enter");
  await cashier.dialog.waitFor({ state: "detached" });
  // The list must match in length too, so the repeated refund may not leave a second record.
  expect(archive.all("unlinked_refunds")).toMatchObject([{ record: { disposition: "damaged" } }]);

  await cashier.use(cashier.page.getByRole("link", { name: t.navDayClosing }).first());
  const day = cashier.page.locator("[data-slot=day]");
  await day.getByText("U-0001").waitFor();
  await shoot(till, "day");
  // The day adds both refunds: with a piece at 1000 and the 100 entered by hand, it shows 1100.
  expect(await day.innerText()).toContain(formatNumber(each + 100));
  expect(till.pageErrors).toEqual([]);
});

test("a cashier finds a discounted sale by its tag, and exchanges one piece and returns another late, with an approval", async () => {
  const till = await startTill({ country: "IR" });
  onTestFinished(() => till.stop());
  const { archive } = till.office;
  const cashier = await Cashier.pairAndSignIn(till);
  const { page, t, dialog } = cashier;
  const pieces = cashier.piecesForSale();
  // One piece needs options, so that it can be swapped within its own product. The other must be a
  // different product, to make a second line.
  const sized = pieces.find(({ product }) => product.options.length > 0)!;
  const other = pieces.find(({ product }) => product.id !== sized.product.id)!;
  await cashier.openNewOrder();
  await cashier.chooseLine("retail");
  await cashier.scan(other.barcode);
  // sell opens a new order again, yet the piece scanned just before stays in it: the order is
  // expected to have two lines.
  const order = await sell(cashier, sized.barcode, 1);
  const linesOf = () => archive.all("order_details").filter(({ orderId }) => orderId === order.id);
  const receipt = await vi.waitUntil(() => archive.all("payments").find(({ orderId }) => orderId === order.id), WAIT);
  // The records are rewritten next, so all of them must have arrived, with the order marked as
  // paid.
  await vi.waitUntil(() => linesOf().length === 2 && archive.get("orders", order.id)?.paymentStatus === "paid", WAIT);

  // It becomes a sale of twenty days ago, with a tenth off.
  const tenth = receipt.amount.amount / 10;
  const createdAt = new Date(Date.now() - 20 * 86_400_000).toISOString();
  // A sale of 1000 gets a discount of 100 and a payment of 900, so that the two still add up. The
  // age is put on the order lines alone.
  archive.commit([
    ["orders", changed(archive.get("orders", order.id)!, { discount: { ...receipt.amount, amount: tenth } })],
    ["payments", changed(receipt, { amount: { ...receipt.amount, amount: tenth * 9 } })],
    ...linesOf().map((line) => ["order_details", changed(line, { createdAt })] as const),
  ]);

  await cashier.press("F6");
  await cashier.waitForFocus(page.getByLabel(t.retScanLabel));
  // A code that belongs to no goods is answered with a message, and the next code can be typed
  // straight away.
  await cashier.type("12345", "Enter");
  await page.getByText(t.retCodeNotGoods).waitFor();
  await cashier.type(sized.barcode, "Enter");
  const open = cashier.button(`${t.retOpen} ${formatOrderNumber(order)}`);
  await open.waitFor();
  await shoot(till, "found");
  await cashier.use(open);
  await cashier.waitForFocus(page.getByLabel(t.retScanCart));
  await cashier.type(sized.barcode, "Enter");
  await choose(cashier.button(t.retReasonTooBig));
  await cashier.use(cashier.button(t.retSwapFor));
  await cashier.waitForFocus(page.getByLabel(t.retPickScan));
  await cashier.press("Tab", "Enter");
  await shoot(till, "picker");
  await cashier.use(dialog.locator("[data-slot=dialog-footer] button").last());
  await dialog.waitFor({ state: "detached" });
  // Swapping a piece within the same product leaves nothing to pay on either side.
  await page.locator("[data-slot=headline]").getByText(t.retEven).waitFor();

  await cashier.press("Control+F");
  await cashier.type(other.barcode, "Enter");
  // Looked for within the piece's own row, since the reasons of the other piece are on the page
  // too.
  await choose(page.getByRole("listitem", { name: other.product.title }).getByText(t.retReasonChangedMind));
  await cashier.enter(page.getByLabel(t.retOverrideLabel), "سفر بود");
  await shoot(till, "late");
  await cashier.use(cashier.button(t.retLateAsk));
  await cashier.waitForFocus(page.getByLabel(t.retLateUsername));
  const manager = personWith(till, "store_manager");
  await cashier.type(manager.username ?? "", "Tab");
  // A wrong password first: it must be refused with a message, and the focus must be on the
  // password for the next try.
  await cashier.type("wrong", "Enter");
  await dialog.getByText(t.retLateCredentials).waitFor();
  await shoot(till, "approval");
  await cashier.waitForFocus(page.getByLabel(t.urPassword));
  await cashier.type(STAFF_PASSWORD, "Enter");
  await page.getByText(fill(t.retLateApprovedBy, manager)).waitFor();
  await recordReturn(cashier);
  await cashier.waitForFocus(cashier.button(t.retNextReturn));
  await shoot(till, "exchanged");

  const price = other.variant.price.amount;
  // Only the second piece is paid back, less its tenth: a price of 500 gives 450. The swapped
  // piece appears as an exchange line and moves no money.
  expect(archive.all("returns")).toMatchObject([
    {
      record: {
        payments: [{ type: "refund", method: "card", amount: { amount: price * 0.9 } }],
        exchangeLines: [{ goodsLine: { productId: sized.product.id } }],
        windowOverride: { reason: "سفر بود", approvedByName: manager.name },
      },
    },
  ]);
  // The order keeps the discount of what was not refunded: with 100 off in all and a refunded
  // piece of 500, 50 is left.
  expect(archive.get("orders", order.id)?.discount?.amount).toBe(tenth - price / 10);
  await cashier.use(page.getByRole("link", { name: t.retOpenTicket }));
  await page.getByText(t.retTicketExchanged).waitFor();
  await shoot(till, "summary");
  expect(till.pageErrors).toEqual([]);
});

/** Adds the pieces to the order on the screen, and has it paid in full. */
async function sell(cashier: Cashier, barcode: string, count: number) {
  await cashier.openNewOrder();
  await cashier.chooseLine("retail");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  // One scan for each piece, one after the other, so that the count builds up on the order.
  for (let piece = 0; piece < count; piece++) await cashier.scan(barcode);
  await cashier.openPayment();
  // Returns the order as the head office has it, not the till's own copy. Its payment may arrive
  // later, so callers wait for that themselves.
  return cashier.orderAtHeadOffice(await cashier.confirmPayment());
}

/**
 * Animations are switched off so that a picture does not catch a dialog halfway. A name used again
 * replaces the earlier picture.
 */
const shoot = ({ page }: RunningTill, name: string) =>
  page.screenshot({
    path: join(import.meta.dirname, "..", "artefacts", "returns", `${name}.png`),
    animations: "disabled",
  });
