/*
 * Defines what a scene is, plays it, and lists the scenes for the routes and the dialogs they
 * open. `recordsIn` picks ids and numbers from the archive, and the list builders put them into
 * paths and typed text. `show` opens a scene's path afresh and then hands over to `play`, which
 * runs the steps one by one. A scene without a path relies on the state that the one before it
 * left, so a list must be played in order and without gaps.
 */
import type { Locator } from "playwright-core";
import type { Archive } from "#dev/head-office/archive.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { CLOCK_PATH, pathTo, ROUTES } from "#ui/routes/route-table.ts";
import type { StringKey } from "#ui/strings/string-table.ts";
import { type Cashier, personWith } from "../cashier.ts";
import { startEmbroideredGarment } from "../preview-page.ts";
import { goTo, waitUntilStill } from "./window.ts";

type Step = (cashier: Cashier) => Promise<unknown>;

export interface Scene {
  readonly name: string;
  /** Without a path the scene goes on from the one before it. */
  readonly path?: string;
  /**
   * May be empty, as in `routeScenes`, where opening the path is all there is to do.
   */
  readonly steps: readonly Step[];
}

export const at = (name: string, path: string, ...steps: Step[]): Scene => ({ name, path, steps });
export const andThen = (name: string, ...steps: Step[]): Scene => ({ name, steps });

/** Presses the first button with this text. */
export const click =
  (key: StringKey, within = "body"): Step =>
  async ({ page, t }) => {
    // Turns the label into a pattern. `Pay {sum} (cash)?` first becomes `Pay {sum} \(cash\)\?` and
    // then `Pay .* \(cash\)\?`. The escaping has to come first, or it would also escape the dot of
    // `.*`. The pattern isn't anchored, so a longer name that contains the label matches too.
    const name = new RegExp(t[key].replaceAll(/[.?()]/g, "\\$&").replaceAll(/\{\w+\}/g, ".*"));
    await clickFirst(page.locator(within).getByRole("button", { name, disabled: false }));
  };
/**
 * `first` is needed because a click on a locator with several matches throws. The click waits up
 * to 20 seconds for the control to appear and be ready.
 */
export const clickFirst = (control: Locator) => control.first().click({ timeout: 20_000 });
export const press =
  (key: string): Step =>
  (cashier) =>
    cashier.press(key);
export const type =
  (text: string, ...keys: string[]): Step =>
  (cashier) =>
    cashier.type(text, ...keys);

/** Opens the scene's own screen, if it has one, and plays its steps. */
export async function show(scene: Scene, cashier: Cashier): Promise<void> {
  if (scene.path !== undefined) {
    // Closes what the last scene may have left open, which could otherwise stand in the way of the
    // change of screen.
    await cashier.press("Escape", "Escape");
    // Go to another screen first, so that this one is mounted anew.
    await goTo(cashier.page, scene.path === ROUTES.myPay.path ? ROUTES.home.path : ROUTES.myPay.path);
    await goTo(cashier.page, scene.path);
  }
  await play(scene, cashier);
}

export async function play({ steps }: Scene, cashier: Cashier): Promise<void> {
  for (const step of steps) {
    await step(cashier);
    // The next step, or the picture, must not meet a screen that is still moving.
    await waitUntilStill(cashier.page);
  }
}

/** Makes some trials due today, because a sample shop has none. */
export function callForTrials(archive: Archive): void {
  const [brand] = archive.all("brands");
  if (!brand) return;
  const trialDate = todayBusinessDate(tradingZoneFor(brand.countryCode, undefined, brand.timeZone));
  const all = archive.all("order_details");
  const lineOf = ({ orderId }: OrderDetail) => archive.get("orders", orderId)?.businessLine;
  // Only business lines that already have a garment with a trial date take part, so no trial turns
  // up in a line that has none.
  const lines = new Set(all.filter((one) => one.trialDate).map(lineOf));
  // Takes the last eight that fit, or all of them if there are fewer. Of 11 garments the first
  // three stay ready for delivery.
  const garments = all.filter((one) => lines.has(lineOf(one)) && one.status === "ready_for_delivery").slice(-8);
  // The shelf and the earlier trials are left out of the copy, so the garment goes back to the
  // stage before its trial without traces of the later one.
  archive.commit(
    garments.map(({ shelfId: _shelfId, trials: _trials, ...garment }) => [
      "order_details",
      { ...garment, status: "returned_from_designer", trialDate },
    ]),
  );
}

/** The records that the scenes show. An empty shop lacks most, and shows its "not found" screens. */
export function recordsIn(archive: Archive) {
  // In an empty shop this is undefined and no order is found, so the fallbacks below apply.
  const storeId = archive.all("stores")[0]?.id;
  const orders = archive.all("orders").filter((order) => order.storeId === storeId);
  const garments = archive.all("order_details");
  const owed = orders.filter(({ paymentStatus }) => paymentStatus === "partially_paid");
  // At some hours none of them has such a garment.
  const orderWith = (status: OrderDetail["status"]) =>
    owed.findLast(({ id }) => garments.some((one) => one.orderId === id && one.status === status)) ??
    owed.at(-1) ??
    orders.at(-1);
  const sale = orders.findLast(({ businessLine }) => businessLine === "retail");
  const pending = orderWith("pending");
  // `none` serves as an id that no record has, which leads the routes to their "not found"
  // screens. The tickets fall back to `1`, so there is still something to type.
  return {
    orderId: pending?.id ?? "none",
    ticket: pending ? formatOrderNumber(pending) : "1",
    readyOrderId: orderWith("ready_for_delivery")?.id ?? "none",
    saleId: sale?.id ?? "none",
    saleTicket: sale ? formatOrderNumber(sale) : "1",
    customerId: archive.all("customer_profiles").at(-1)?.customerId ?? "none",
    /** Never asked whether they want offers. */
    unaskedId: archive.all("customers").find(({ marketingConsent }) => !marketingConsent)?.id ?? "none",
    phone: archive.all("customers")[0]?.phone ?? "",
    designerId:
      archive.all("designer_assignments").findLast((spell) => spell.commissionAmount)?.designerId ??
      archive.all("users").at(-1)?.id ??
      "none",
    setId: archive.all("tappe_sets")[0]?.id ?? "none",
  };
}

export type Records = ReturnType<typeof recordsIn>;

/** Returns a scene for every route of the table, so a new route needs no line here. */
export function routeScenes(records: Records): Scene[] {
  // The key in the table becomes the scene's name, and `records` fills in the path. A route with a
  // new parameter therefore needs a field of that name in `recordsIn`.
  return [
    ...Object.entries(ROUTES).map(([name, route]) => at(name, pathTo<string>(route, records))),
    at("clock", CLOCK_PATH),
    at("change-password", "/change-password"),
  ];
}

/** What the routes show after a few presses. The new order comes last, because it stays on its screen. */
export function dialogScenes(records: Records): Scene[] {
  // This order is partly paid if the shop has such a one, so there is money both to collect and to
  // refund.
  const summary = pathTo(ROUTES.orderSummary, records);
  const home = ROUTES.home.path;
  return [
    at("shortcuts", home, press("F9")),
    at("switch-staff", home, press("Control+U")),
    at("user-menu", home, (cashier) => clickFirst(cashier.button(personWith(cashier.till, "store_manager").name))),
    at("date-filter", ROUTES.garments.path, click("garmentsColumnDue")),
    at("finder", home, press("F2")),
    andThen("finder-preview", type(records.ticket, "Enter")),
    at("summary-ready", pathTo(ROUTES.orderSummary, { orderId: records.readyOrderId })),
    andThen("hand-over", click("shelvesHandOver")),
    at("summary-sale", pathTo(ROUTES.orderSummary, { orderId: records.saleId })),
    at("collect", summary, click("paymentTakeAction")),
    at("refund", summary, click("paymentRefundAction")),
    at("cancel-order", summary, click("orderCancelOrderAction")),
    at("order-terms", summary, ({ page, t }) =>
      clickFirst(page.getByRole("region", { name: t.orderTermsTitle }).getByRole("button")),
    ),
    at("customers-found", ROUTES.customers.path, type(records.phone.slice(0, 4))),
    at("customer-refused", ROUTES.customerNew.path, press("Enter")),
    at("garments-all", ROUTES.garments.path, click("filterClear")),
    andThen("sizing", click("garmentsSize")),
    at("assign", ROUTES.design.path, click("designReassign", "tbody")),
    at("take-back", ROUTES.design.path, click("designTakeBack")),
    at("bin-picker", ROUTES.shelves.path, click("shelvesMove", "#shelf-lane-on-shelf")),
    at("trial", ROUTES.trials.path, click("trialRecord", "tbody")),
    andThen("trial-changes", press("ArrowDown"), press("ArrowDown"), click("trialContinue")),
    at("trial-date", ROUTES.trials.path, click("trialsChangeDate", "tbody")),
    at("correct-pay", pathTo(ROUTES.artisan, records), click("designCorrectPay")),
    at("pay", ROUTES.payouts.path, click("staffPayName")),
    at("leave", ROUTES.payouts.path, click("leaveMarkName")),
    at("file-day", ROUTES.dayClosing.path, click("dayClosingFile")),
    at("return-cart", ROUTES.returns.path, type(records.saleTicket, "Enter")),
    at("return-unlinked", ROUTES.returns.path, click("urEntry")),
    at("passphrase", ROUTES.backup.path, click("passphraseSet")),
    at("clock-recent", CLOCK_PATH, click("clockRecent")),
    andThen("clock-fix", click("clockFix")),
    at("order-goods", ROUTES.newOrder.path, (cashier) => cashier.chooseLine("retail")),
    andThen("order-cart", (cashier) => cashier.scan(cashier.piecesForSale()[0]?.barcode ?? "")),
    andThen("order-parked", press("F8"), press("F7")),
    at(
      "order-garment",
      ROUTES.newOrder.path,
      (cashier) => cashier.chooseLine("mens"),
      (cashier) => cashier.findCustomer(cashier.customers()[0]?.phone ?? ""),
      (cashier) => cashier.addGarment(),
    ),
    andThen("order-refused", press("F10")),
    andThen("payment", (cashier) => cashier.openPayment()),
    andThen("order-taken", (cashier) => cashier.confirmPayment()),
  ];
}

/** For shops that draw patterns. */
export const DESIGN_SCENES: readonly Scene[] = [
  at("design-new", ROUTES.tappeList.path, click("tdNewDesign")),
  at("design-import", ROUTES.tappeLibrary.path, click("tdImportButton")),
  at("design-frozen", ROUTES.home.path, openEmbroideredOrder, click("gdButtonLabel")),
  at("design-tile-picker", ROUTES.home.path, openFirstDesign, click("tdSrcFixed")),
  at("order-pattern", ROUTES.home.path, startPatternOrder),
  andThen("order-pattern-large", click("previewExpandAction")),
  andThen("order-pattern-builder", click("designEdit")),
];

async function openEmbroideredOrder({ page, till }: Cashier): Promise<void> {
  const { archive } = till.office;
  // Falls back to `none` below if the first store has no design, so the summary then opens without
  // an order.
  const design = archive.all("garment_designs").findLast(({ storeId }) => storeId === archive.all("stores")[0]?.id);
  await goTo(page, pathTo(ROUTES.orderSummary, { orderId: design?.orderId ?? "none" }));
}

async function openFirstDesign({ page, till }: Cashier): Promise<void> {
  // The records are looked up when the step plays, because `DESIGN_SCENES` is a constant built
  // before any archive exists.
  await goTo(page, pathTo(ROUTES.tappeEditor, recordsIn(till.office.archive)));
}

/**
 * Ends only when the sheet is drawn, since the preview and the builder are opened from it. The Tab
 * leaves the focus on the next field, where `fillPatternOrder` in the readme pictures types on.
 */
export async function startPatternOrder(cashier: Cashier): Promise<void> {
  const { stripBox, drawnSheet } = await startEmbroideredGarment(cashier);
  await cashier.enter(stripBox, "103", "Tab");
  await drawnSheet.waitFor();
}
