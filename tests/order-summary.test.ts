/*
 * Drives the order summary of a running till by keyboard, and compares what the screen reports
 * with what head office has archived. The first test takes one order through discount, refund,
 * voids, a new payment and cancellation, each step building on the money left by the one before.
 * The second covers the order finder, repeated garments, print requests and a saved design. Both
 * get their page, archive readers and screenshot helper from `openShop`, which starts a till of
 * its own for each test.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { Cashier } from "./cashier.ts";
import { startTill } from "./running-till.ts";

const SYNCED = { timeout: 40_000, interval: 100 };

async function openShop(country: CountryCode) {
  const till = await startTill({ country });
  onTestFinished(() => till.stop());
  // Signs in as a store manager, and `page` and `t` below are taken from this cashier.
  const cashier = await Cashier.pairAndSignIn(till, "store_manager");
  const { archive } = till.office;
  const { page, t } = cashier;
  const garmentsOf = ({ id }: Order) => archive.all("order_details").filter(({ orderId }) => orderId === id);
  const paymentsOf = ({ id }: Order) => archive.all("payments").filter(({ orderId }) => orderId === id);
  // An order object in a test is a snapshot from when it was taken. This reads the archived state
  // again, and falls back to the snapshot while the archive has none.
  const now = (order: Order) => archive.get("orders", order.id) ?? order;
  const currencyCode = archive.all("brands")[0]?.currencyCode ?? "IRT";
  const finder = page.getByRole("dialog", { name: t.orderFinderTitle });

  return {
    till,
    cashier,
    page,
    t,
    archive,
    garmentsOf,
    paymentsOf,
    now,
    finder,
    // Totals are computed anew from the archive at each call, so they can be polled until a change
    // has synced.
    totalsOf: (order: Order) => orderTotals(now(order), garmentsOf(order), paymentsOf(order), currencyCode),
    // F2 comes first so that the ticket is typed into the order finder, and Enter ends it as a
    // scanner would.
    scan: async (ticket: string) => {
      await cashier.press("F2");
      await cashier.type(ticket, "Enter");
    },
    // The country is part of the file name, as in `PK-preview.png`, so the runs of the first test
    // do not overwrite each other's pictures. Animations are off so that no picture catches a
    // half-finished transition.
    shoot: (name: string) =>
      page.screenshot({
        path: join(import.meta.dirname, "..", "artefacts", "orders", `${country}-${name}.png`),
        animations: "disabled",
      }),
  };
}

test.each(["PK", "US"] as const)(
  "in %s a scanned order is discounted, refunded, voided, paid again and cancelled by keyboard",
  async (country) => {
    const { till, cashier, page, t, now, totalsOf, paymentsOf, finder, scan, shoot } = await openShop(country);
    // The US run uses the dark theme, so the pictures cover both themes without a further run.
    if (country === "US") await page.evaluate("document.documentElement.classList.add('dark')");
    const order = await cashier.takeOrder("mens");
    const number = formatOrderNumber(order);
    const confirmation = page.getByRole("alertdialog");
    const refund = page.getByRole("dialog", { name: t.paymentRefundTitle });
    // The page shows a change before head office has it, so the figures are polled. Only the named
    // figures are compared.
    const bookedSoon = (figures: object) => vi.waitFor(() => expect(totalsOf(order)).toMatchObject(figures), SYNCED);

    // The suffix is the garment's number within the order, so this finds the first garment and not
    // just the order.
    await scan(`${number}-1`);
    await finder.getByText(t.ticketThisGarment).waitFor();
    await shoot("preview");
    await cashier.use(finder.getByRole("link", { name: t.orderOpenTicket }));
    await page.locator("li[aria-current]", { hasText: `${number}-1` }).waitFor();
    // The address loses its garment parameter once the garment has been marked, so this waits for
    // that before the next key is pressed.
    await vi.waitFor(() => expect(page.url()).not.toContain("garment="), SYNCED);

    // Money that the customer would owe again is a discount first.
    await cashier.use(cashier.button(t.paymentRefundAction));
    // Typing goes to whatever has the focus, so the amount must wait until the dialog has put it
    // in the first field.
    await cashier.waitForFocus(refund.locator("input").first());
    await cashier.type("10");
    await shoot("goodwill");
    await cashier.use(cashier.button(t.paymentRefundDiscountFirst));

    // A discount on a paid order leads straight to the refund, with the amount and a reason on offer.
    await cashier.dialog.locator("input:focus").waitFor();
    await cashier.type("10");
    await page.getByText(t.orderDiscountCreatesRefund).waitFor();
    await shoot("terms");
    await cashier.press("Enter");
    await refund.getByText(t.paymentRefundDescriptionOwed).waitFor();
    await cashier.waitForFocus(refund.locator("input").first());
    await shoot("refund");
    await cashier.use(refund.locator("textarea"), "Tab");
    await cashier.use(refund.locator("[type=submit]"));
    await page.getByText(t.paymentRefundDone).waitFor();
    // The receipt from taking the order and the refund make two payments.
    await vi.waitFor(() => expect(paymentsOf(order)).toHaveLength(2), SYNCED);
    // The reason was never typed: it is the suggestion that the dialog offered, accepted with Tab.
    expect(paymentsOf(order).find(({ type }) => type === "refund")?.notes).toBe(t.reasonSuggestPriceDown);
    // The discount lowered the total by what was refunded, so nothing is overpaid and nothing is
    // due.
    await bookedSoon({ computedOverpaidAmount: { amount: 0 }, computedBalanceDue: { amount: 0 } });

    // The receipt can be voided only once its refund has been.
    for (const voided of [1, 2]) {
      // One void button at a time shows the order of voiding: the refund's in the first pass, the
      // receipt's in the second.
      expect(await cashier.button(t.paymentVoidAction).count()).toBe(1);
      await cashier.use(cashier.button(t.paymentVoidAction));
      await cashier.enter(confirmation.locator("textarea"), "Keyed by mistake", "Tab", "Tab", "Enter");
      await confirmation.waitFor({ state: "detached" });
      // Voided payments stay in the archive with `cancelledAt` set, so the count goes from 1 to 2
      // while the list keeps its length.
      await vi.waitFor(() => expect(paymentsOf(order).filter((one) => one.cancelledAt)).toHaveLength(voided), SYNCED);
    }
    await shoot("summary");

    // With both payments voided the order is unpaid again, so the finder offers to take a payment
    // for it.
    await scan(number);
    await cashier.use(finder.getByRole("button", { name: t.paymentTakeAction }));
    await page.getByRole("dialog", { name: t.paymentCollectTitle }).locator("input:focus").waitFor();
    await cashier.press("Enter");
    await finder.getByText(t.paymentRecorded).waitFor();
    // Waits for head office to have the new payment, since the cancellation below depends on the
    // order being paid.
    await bookedSoon({ computedPaymentStatus: "paid" });
    await cashier.press("Escape");
    await finder.waitFor({ state: "detached" });

    await cashier.use(cashier.button(t.orderCancelOrderAction));
    await cashier.enter(confirmation.locator("textarea"), "Changed his mind", "Tab", "Tab", "Enter");
    // Cancelling a paid order leaves money owed to the customer, so the refund dialog follows by
    // itself.
    await refund.getByText(t.paymentRefundDescriptionOwed).waitFor();
    await confirmation.waitFor({ state: "detached" });
    await cashier.waitForFocus(refund.locator("input").first());
    // The first Escape only hides the suggestion.
    await cashier.use(refund.locator("textarea"), "Escape");
    await cashier.type("Cancelled", "Tab", "Tab", "Enter");
    await page.getByText(t.paymentRefundDone).waitFor();
    // The second receipt and its refund cancel out, and the voided pair counts for nothing, so the
    // money received ends at zero.
    await bookedSoon({ computedTotal: { amount: 0 }, computedMoneyReceived: { amount: 0 } });
    expect(now(order).cancelledAt).toBeDefined();

    await cashier.use(page.getByRole("region", { name: t.orderTermsTitle }).getByRole("link"));
    const receipts = page.getByRole("region", { name: t.customerReceiptsHeading });
    // Four links for one order: receipt and refund, both voided, then the second receipt and its
    // refund.
    await vi.waitFor(async () => expect(await receipts.getByRole("link", { name: number }).count()).toBe(4), SYNCED);
    await receipts.scrollIntoViewIfNeeded();
    await shoot("customer");
    await cashier.use(receipts.getByRole("link", { name: number }).first());
    await page.getByRole("heading", { name: number }).waitFor();

    await cashier.use(page.getByRole("link", { name: t.ordersTitle }).last());
    await page.getByRole("link", { name: number }).waitFor();
    await shoot("list");
    // With this filter on, the search finds the order but the list hides it, because it is
    // cancelled. Clearing the other filters brings it back while the search stays.
    await cashier.use(cashier.button(t.orderStatusPending), "Space");
    await cashier.enter(page.getByRole("searchbox"), number, "Enter");
    await page.getByText(t.ticketAllCancelled).waitFor();
    await shoot("hidden");
    await cashier.use(cashier.button(t.ticketClearOtherFilters));
    await page.getByRole("link", { name: number }).waitFor();
    expect(till.pageErrors).toEqual([]);
  },
);

test("a scan never opens a row of the previous term, garments are repeated across searches, and a design is opened", async () => {
  const { till, cashier, page, t, archive, garmentsOf, finder, scan, shoot } = await openShop("IR");
  const { storeId } = await cashier.takeOrder("retail");
  // Garment 1 is the one that is repeated below, so it must have a cloth for the notice about
  // missing cloth to appear.
  const hasCloth = (order: Order) => garmentsOf(order).some((one) => one.detailNumber === 1 && one.cloth);
  // Both orders come from the store where the till has just sold, which is known only from the
  // order taken above.
  const [first, second] = archive
    .all("orders")
    .filter((order) => order.storeId === storeId && order.businessLine === "mens" && hasCloth(order));
  if (!first || !second) throw new Error("The sample shop has too few orders.");

  await cashier.press("F2");
  await finder.getByRole("option").first().waitFor();
  await shoot("finder");
  // A number that finds nothing comes first. The real number follows in the same field without
  // clearing it, and Enter must open that order and not a row left from the earlier term.
  await cashier.type(`${first.deviceCode}-999999`, "Enter");
  await finder.getByText(`${first.deviceCode}-999999`).waitFor();
  await cashier.type(formatOrderNumber(first), "Enter");
  await finder.getByRole("heading", { name: formatOrderNumber(first) }).waitFor();
  await cashier.press("Escape");
  await finder.waitFor({ state: "detached" });

  await cashier.chooseLine("mens");
  await cashier.use(cashier.button(t.orderRepeatGarment));
  for (const order of [first, second]) {
    // The field must have the focus again before the second number is typed, or the keys would go
    // elsewhere.
    await cashier.waitForFocus(cashier.dialog.getByRole("combobox"));
    await cashier.type(`${formatOrderNumber(order)}-1`, "Enter");
    // Waiting for the selected option proves that the garment was added before the next search
    // replaces the results.
    await page.getByRole("option", { name: `${formatOrderNumber(order)}-1`, selected: true }).waitFor();
  }
  await shoot("copy");
  // The count of 2 on the button shows that the garment from the first search stayed selected
  // through the second.
  await cashier.use(cashier.button(`2 ${t.orderAddSelectedGarments}`));
  // Dismisses the notice that contains the given text. It fails if the notice never came, so each
  // call is also a check.
  const doWithout = (what: string) =>
    cashier.use(page.locator("[data-slot=alert]", { hasText: what }).getByRole("button", { name: t.dismiss }));
  await doWithout(`${t.orderCopyNoCloth} 2`);
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await doWithout(t.profileTakenBack);
  await cashier.openPayment();
  const repeated = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  await vi.waitFor(() => expect(garmentsOf(repeated)).toHaveLength(2), SYNCED);

  await scan(formatOrderNumber(first));
  await cashier.use(finder.getByRole("link", { name: t.orderOpenTicket }));
  // Of the papers that phones ask for, the summary lists only its own order's.
  till.office.setPrintMode("queue");
  // The other order's paper is requested first, so it has had its chance to appear by the time
  // this order's paper is seen.
  till.office.requestPrint({ kind: "customer_receipt", orderId: second.id, requestedByName: "Another order" });
  till.office.requestPrint({ kind: "customer_receipt", orderId: first.id, requestedByName: "This order" });
  await page.getByText("This order").waitFor();
  expect(await page.getByText("Another order").count()).toBe(0);
  await cashier.use(page.getByRole("checkbox", { name: t.orderGarmentsSelect }).first(), "Space");
  await shoot("repeat");
  await cashier.use(cashier.button(t.orderStartFromGarments));
  await doWithout(`${t.orderCopyNoCloth} 1`);
  await cashier.openPayment();
  const again = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  // No customer was chosen for this order: it took the customer and the business line from the
  // order whose garment was repeated.
  expect(again).toMatchObject({ customerId: first.customerId, businessLine: "mens" });

  const design = archive.all("garment_designs").find((one) => one.storeId === storeId);
  const embroidered = archive.get("orders", design?.orderId ?? "");
  if (!embroidered) throw new Error("The sample shop has no saved design.");
  await scan(formatOrderNumber(embroidered));
  await cashier.use(finder.getByRole("link", { name: t.orderOpenTicket }));
  await shoot("embroidered");
  // The button's text ends in a version, so it is matched by the part up to the "v".
  await cashier.use(
    page
      .getByRole("button")
      .filter({ hasText: `${t.gdButton} v` })
      .first(),
  );
  // The note shows that the design opened from a placed order is frozen.
  await cashier.dialog.getByText(t.gdFrozenNote).waitFor();
  expect(till.pageErrors).toEqual([]);
});
