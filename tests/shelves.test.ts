import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { offersTrial } from "#shared/business/workshop/business-line-workflow.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { businessDateInZone, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { Cashier } from "./cashier.ts";
import { clockForOneDay } from "./movable-clock.ts";
import { type RunningTill, startTill } from "./running-till.ts";

const SYNCED = { timeout: 40_000, interval: 100 };

/** Turns back the clock on four old orders of a line with trials: their garments are sewn, and next to nothing is paid. */
function prepareOrders({ office: { archive } }: RunningTill, country: CountryCode) {
  const [brand] = archive.all("brands");
  const garmentsByOrder = groupBy(archive.all("order_details"), ({ orderId }) => orderId);
  const garmentsOf = ({ id }: Order) => garmentsByOrder.get(id) ?? [];
  const orders = archive
    .all("orders")
    .filter((order) => offersTrial(brand?.businessLineWorkflow, order.businessLine))
    .filter((order) => garmentsOf(order).every(({ status }) => status === "delivered"))
    .toSorted((a, b) => garmentsOf(b).length - garmentsOf(a).length);
  const timeZone = archive.get("stores", orders[0]?.storeId ?? "")?.timeZone;
  const today = businessDateInZone(new Date().toISOString(), tradingZoneFor(country, timeZone, brand?.timeZone));

  function reopen(order: Order | undefined, changes: Partial<OrderDetail>) {
    if (!order) throw new Error("The sample shop has too few orders with trials.");
    const promisedDeliveryDate = shiftBusinessDate(today, 8);
    const garments = garmentsOf(order).map(
      ({ deliveredAt: _deliveredAt, trials: _trials, trialDate: _date, ...garment }) => ({
        ...garment,
        status: "returned_from_designer" as const,
        promisedDeliveryDate,
        ...changes,
      }),
    );

    const payments = archive.all("payments").filter(({ orderId }) => orderId === order.id);
    archive.commit([
      ["orders", { ...order, paymentStatus: "partially_paid" }],
      ...garments.map((garment) => ["order_details", garment] as const),
      ...payments.map((payment) => ["payments", { ...payment, amount: { ...payment.amount, amount: 100 } }] as const),
    ]);
    const [first] = garments;
    if (!first) throw new Error("An order has no garments.");
    const ticket = formatOrderNumber(order);
    return { id: order.id, ticket, garmentId: first.id, tag: `${ticket}-${first.detailNumber}` };
  }
  return {
    today,
    finished: reopen(orders[0], {}),
    fitting: reopen(orders.at(-1), { trialDate: today }),
    altered: reopen(orders.at(-2), { trialDate: today, pricingTier: "rush" }),
    missed: reopen(orders.at(-3), { trialDate: shiftBusinessDate(today, -3) }),
  };
}

async function openShop(country: CountryCode) {
  const till = await startTill({ country, clock: clockForOneDay() });
  onTestFinished(() => till.stop());
  const orders = prepareOrders(till, country);
  const cashier = await Cashier.pairAndSignIn(till, "store_manager");
  const { page, t } = cashier;
  const { archive } = till.office;
  if (country === "US") await page.evaluate("document.documentElement.classList.add('dark')");
  return {
    ...orders,
    till,
    cashier,
    page,
    t,
    archive,
    box: page.getByRole("searchbox"),
    inDialog: (name: string) => cashier.dialog.last().getByRole("button", { name, exact: true }),
    arrives: (garmentId: string, fields: object) =>
      vi.waitFor(() => expect(archive.get("order_details", garmentId)).toMatchObject(fields), SYNCED),
    shoot: (name: string) =>
      page.screenshot({
        path: join(import.meta.dirname, "..", "artefacts", "shelves", `${country}-${name}.png`),
        animations: "disabled",
      }),
  };
}

type Shop = Awaited<ReturnType<typeof openShop>>;

async function shelveAndHandOver({ cashier, page, t, archive, box, finished, inDialog, arrives, shoot }: Shop) {
  const onShelf = page.locator("#shelf-lane-on-shelf");
  const acceptSuggestion = async () => {
    await cashier.dialog.locator("button:focus:not([aria-disabled=true])").waitFor();
    await shoot("picker");
    await cashier.press("Enter");
    await cashier.waitForFocus(box);
  };
  await cashier.press("F4");
  await onShelf.locator("tbody").waitFor();
  await shoot("station");

  await cashier.type(finished.tag, "Enter");
  await onShelf.getByText(t.shelvesTicketOtherLaneHint).waitFor();
  await cashier.use(cashier.button(`${t.shelvesShelve} ${finished.tag}`));
  await acceptSuggestion();
  await cashier.use(cashier.button(t.shelvesUndo));
  await onShelf.getByText(t.shelvesTicketOtherLaneHint).waitFor();

  await cashier.enter(box, finished.ticket, "Enter");
  await cashier.use(cashier.button(`${t.shelvesShelveAll} ${finished.ticket}`));
  await acceptSuggestion();
  await arrives(finished.garmentId, { status: "ready_for_delivery", shelfId: expect.any(String) });
  await shoot("shelved");

  // The arrow keys lead from the suggested bin to another.
  await cashier.use(cashier.button(`${t.shelvesMove} ${finished.tag}`));
  const pressed = cashier.dialog.locator("[aria-pressed=true]");
  await cashier.reach(pressed);
  const suggested = await pressed.locator("> :first-child").innerText();
  await cashier.press("ArrowDown", "ArrowUp", "ArrowUp", "ArrowRight", "ArrowLeft", "ArrowLeft", "ArrowDown", "Space");
  const label = await pressed.locator("> :first-child").innerText();
  expect(label).not.toBe(suggested);
  await cashier.use(inDialog(t.shelvesMove));
  const storeId = archive.get("order_details", finished.garmentId)?.storeId;
  const chosen = archive.all("shelves").find((bin) => bin.storeId === storeId && bin.label === label);
  await arrives(finished.garmentId, { shelfId: chosen?.id });

  await cashier.use(cashier.button(`${t.shelvesHandOver} ${finished.tag}`));
  // A second press, before there is anything to press, leaves the dialog open.
  await cashier.press("Enter");
  await cashier.waitForFocus(cashier.dialog.getByRole("checkbox").first());
  await shoot("hand-over");
  await cashier.use(inDialog(t.paymentCollectTitle));
  await cashier.dialog.locator("input:focus").waitFor();
  await cashier.press("Enter");
  await page.getByText(t.ticketAllCollected).waitFor();
  await cashier.waitForFocus(box);
  await shoot("handed-over");
  await arrives(finished.garmentId, { status: "delivered" });
  expect(archive.get("order_details", finished.garmentId)?.shelfId).toBeUndefined();
  await vi.waitFor(() => expect(archive.get("orders", finished.id)?.paymentStatus).toBe("paid"), SYNCED);
}

async function recordTrials(shop: Shop) {
  const { cashier, page, t, box, today, fitting, altered, missed, inDialog, arrives, shoot } = shop;
  const chooseOutcome = async (...keys: string[]) => {
    await cashier.waitForFocus(cashier.dialog.getByRole("radio").first());
    await cashier.press(...keys);
    await cashier.use(inDialog(t.trialContinue));
  };
  await cashier.use(page.getByRole("link", { name: t.navTrials, exact: true }).first());
  await cashier.button(`${t.trialRecord} ${fitting.tag}`).waitFor();
  await shoot("trials");

  await cashier.type(altered.tag, "Enter");
  await cashier.use(cashier.button(`${t.trialRecord} ${altered.tag}`));
  await chooseOutcome("ArrowDown", "ArrowDown");
  await cashier.use(cashier.dialog.getByRole("radio").first(), "Space");
  await cashier.enter(cashier.dialog.locator("textarea"), "Shorten the sleeves");
  await shoot("changes");
  await cashier.use(inDialog(t.trialSend));
  await arrives(altered.garmentId, {
    status: "with_designer",
    trials: [{ outcome: "changes", note: "Shorten the sleeves" }],
  });

  await cashier.enter(box, fitting.tag, "Enter");
  await cashier.use(cashier.button(`${t.trialRecord} ${fitting.tag}`));
  await chooseOutcome("Space");
  await shoot("fits");
  await cashier.use(inDialog(t.trialPutOnShelf));
  await cashier.waitForFocus(inDialog(t.shelvesShelve).and(page.locator(":not([aria-disabled=true])")));
  await cashier.press("Enter");
  await arrives(fitting.garmentId, { status: "ready_for_delivery", trials: [{ outcome: "fits" }] });

  await cashier.enter(box, missed.tag, "Enter");
  await cashier.reach(cashier.button(t.trialsToday));
  await cashier.press("End", "Enter");
  await cashier.use(cashier.button(`${t.trialsChangeDate} ${missed.tag}`));
  await cashier.dialog.locator("button:focus").waitFor();
  await shoot("date");
  await cashier.press("Enter");
  await cashier.use(page.locator("[data-slot=popover-content]").getByRole("button", { name: t.orderToday }).first());
  await cashier.use(cashier.button(t.trialChangeDateSave));
  await arrives(missed.garmentId, { trialDate: today });
}

/** The changes that a trial asked for are finished at the shelves, and earn nothing. */
async function shelveAfterChanges({ cashier, t, archive, box, altered, arrives, shoot }: Shop) {
  await cashier.press("F4");
  await cashier.button(t.shelvesRackTranspose).waitFor();
  await cashier.enter(box, altered.tag, "Enter");
  await cashier.use(cashier.button(`${t.shelvesComplete} ${altered.tag}`));
  await cashier.dialog.locator("button:focus:not([aria-disabled=true])").waitFor();
  await shoot("complete");
  await cashier.press("Enter");
  await arrives(altered.garmentId, { status: "ready_for_delivery", shelfId: expect.any(String) });
  const changes = () =>
    archive.all("designer_assignments").findLast(({ orderDetailId }) => orderDetailId === altered.garmentId);
  await vi.waitFor(() => expect(changes()).toMatchObject({ trialChange: true, outcome: "completed" }), SYNCED);
  expect(changes()?.commissionAmount).toBeUndefined();
}

/** The same dialogs, from the finder's preview and from the order's summary. */
async function finishFromOrders({ cashier, page, t, fitting, missed, inDialog, arrives, shoot }: Shop) {
  const finder = page.getByRole("dialog", { name: t.orderFinderTitle });
  await cashier.press("F2");
  await cashier.type(fitting.ticket, "Enter");
  await cashier.use(finder.getByRole("button", { name: t.shelvesHandOver }).last());
  await cashier.waitForFocus(page.getByRole("checkbox").first());
  await cashier.use(inDialog(t.shelvesHandOverOne));
  await finder.getByText(t.shelvesHandedOverConfirmation).waitFor();
  await arrives(fitting.garmentId, { status: "delivered" });
  await cashier.press("Escape");
  await finder.waitFor({ state: "detached" });

  await cashier.press("F2");
  await cashier.type(missed.ticket, "Enter");
  await cashier.use(finder.getByRole("link", { name: t.orderOpenTicket }));
  await finder.waitFor({ state: "detached" });
  await page.getByText(t.trialReadyChip).first().waitFor();
  await shoot("summary");
  await cashier.use(cashier.button(t.trialRecord).first());
  await cashier.waitForFocus(cashier.dialog.getByRole("radio").first());
  await cashier.press("ArrowDown");
  await cashier.use(inDialog(t.trialContinue));
  await cashier.waitForFocus(cashier.dialog.locator("textarea"));
  await cashier.type("Moved a button");
  await cashier.use(inDialog(t.trialHandOver));
  await cashier.use(inDialog(t.shelvesHandOverOne));
  await arrives(missed.garmentId, { status: "delivered", trials: [{ outcome: "done_here" }] });
}

// COUNTRIES=IR,PK,US leaves pictures in all three languages.
test.each((process.env["COUNTRIES"] ?? "IR").split(",") as CountryCode[])(
  "in %s garments are shelved, tried on and handed over by keyboard",
  async (country) => {
    const shop = await openShop(country);
    await shelveAndHandOver(shop);
    await recordTrials(shop);
    await shelveAfterChanges(shop);
    await finishFromOrders(shop);
    expect(shop.till.pageErrors).toEqual([]);
  },
);
