import { changed } from "#dev/head-office/devices.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { instantAtTimeOfDayInZone } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import type { Cashier } from "../cashier.ts";
import { andThen, at, click, clickFirst, press, type Scene, startPatternOrder } from "./scenes.ts";
import { goTo } from "./window.ts";

/** What arrives late, has passed or cannot be read when somebody needs it. */
export const setbackScenes = (): Scene[] => [
  at(
    "day-payments-missing",
    ROUTES.dayClosing.path,
    payClosedDays,
    click("dayClosingOpenDay", "#closing-history"),
    ({ page, t }) => page.getByText(t.dayClosingMissingTakings).waitFor(),
  ),
  at("payments-arriving", ROUTES.home.path, openOrderBeforeItsPayments, click("paymentTakeAction")),
  at("design-refused", ROUTES.home.path, loseDesignToAnotherTill, ({ page, t }) =>
    page.getByText(t.syncRefusedDesign).first().waitFor(),
  ),
  at("preview-unreadable", ROUTES.home.path, breakPictureLayers, startGarment),
  // The payment dialog opens once everything else is filled in.
  andThen(
    "order-day-passed",
    (cashier) => cashier.openPayment(),
    press("Escape"),
    promiseToday,
    sleepThreeDays,
    press("F10"),
  ),
  andThen("order-parked-in-time", press("F8")),
  at("return-not-caught-up", ROUTES.home.path, returnBeforeFirstPull),
  andThen("return-caught-up", ({ page, t }) => page.getByText(t.retNotCaughtUp).waitFor({ state: "detached" })),
];

/** As if another till had been offline when the days were closed. */
async function payClosedDays({ till }: Cashier): Promise<void> {
  const { archive } = till.office;
  const { storeId } = await till.invoke("terminal:get-info");
  const sample = archive.all("payments").find((one) => one.storeId === storeId && one.type === "payment");
  if (!sample) throw new Error("The sample shop has no payment.");
  const closings = archive.all("day_closings").filter((one) => one.storeId === storeId);
  const late = closings.flatMap(({ businessDate }) => {
    const paidAt = instantAtTimeOfDayInZone(businessDate, "12:00", tradingZoneFor("PK")) ?? "";
    return (["cash", "card"] as const).map((method, place) => {
      const id = `LATE-${businessDate}-${method}`;
      const paymentNumber = 8000 + 2 * Number(businessDate.slice(-2)) + place;
      return { ...sample, id, clientPaymentId: id, paymentNumber, deviceCode: "T9", paidAt, method };
    });
  });
  archive.commit(late.map((payment) => ["payments", changed(payment, {})]));
}

async function openOrderBeforeItsPayments(cashier: Cashier): Promise<void> {
  const { archive } = cashier.till.office;
  const { storeId } = await cashier.till.invoke("terminal:get-info");
  const order = archive.all("orders").findLast((one) => one.storeId === storeId && one.paymentStatus !== "paid");
  if (!order) throw new Error("The sample shop has no unpaid order.");
  archive.commit([["orders", changed(order, { paymentStatus: "paid" })]]);
  await goTo(cashier.page, pathTo(ROUTES.orderSummary, { orderId: order.id }));
}

async function loseDesignToAnotherTill(cashier: Cashier): Promise<void> {
  const { office } = cashier.till;
  await startPatternOrder(cashier);
  office.setFaults([{ kind: "refuse-row", code: "DUPLICATE", collection: "garment_designs", times: 1 }]);
  await cashier.openPayment();
  await cashier.confirmPayment();
  await goTo(cashier.page, ROUTES.sync.path);
}

const breakPictureLayers = ({ page }: Cashier) =>
  page.evaluate(`{
    const { objectStore } = IDBTransaction.prototype;
    IDBTransaction.prototype.objectStore = function (name) {
      if (name === "design_layers") throw new DOMException("Damaged", "DataError");
      return objectStore.call(this, name);
    };
  }`);

async function startGarment(cashier: Cashier): Promise<void> {
  await cashier.openNewOrder();
  await cashier.chooseLine("mens");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.addGarment();
}

async function promiseToday({ page, t }: Cashier): Promise<void> {
  await clickFirst(page.locator("summary", { hasText: t.orderDetailsSection }));
  await clickFirst(page.getByRole("button", { name: t.orderPromisedDate }));
  await clickFirst(page.getByRole("button", { name: t.orderToday, exact: true }));
}

/** Until the page is loaded again. */
const sleepThreeDays = ({ page }: Cashier) =>
  page.evaluate(`{
    const RealDate = Date;
    const now = () => RealDate.now() + ${3 * DAY_MS};
    globalThis.Date = class extends RealDate {
      constructor(...values) { super(...(values.length > 0 ? values : [now()])); }
      static now() { return now(); }
    };
  }`);

async function returnBeforeFirstPull(cashier: Cashier): Promise<void> {
  const { page, till, t } = cashier;
  await page.reload();
  await cashier.waitForShell();
  const order = await cashier.takeOrder("retail");
  till.office.setFaults([{ kind: "slow", ms: 30_000, path: "/v1/sync/pull" }]);
  await page.reload();
  await cashier.waitForShell();
  await cashier.openOrder(formatOrderNumber(order));
  await cashier.use(cashier.button(t.retAction));
  await cashier.waitForFocus(page.getByLabel(t.retScanCart));
  await cashier.type(cashier.piecesForSale()[0]?.barcode ?? "", "Enter");
  await page.getByText(t.retNotCaughtUp).waitFor();
  till.office.setFaults([]);
}
