import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { CLOCK_PATH, pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { backupDesk } from "../backup-desk.ts";
import type { Cashier } from "../cashier.ts";
import { choose, startReturn } from "../returns-desk.ts";
import { at, click, clickFirst, press, type Records, type Scene, andThen, type } from "./scenes.ts";

/** The later steps of dialogs, and what needs some work at the till first. Many of these change the shop. */
export const laterScenes = (records: Records): Scene[] => [
  ...trialScenes(),
  ...confirmationScenes(records),
  ...goodsScenes(),
  ...returnScenes(),
  at("day-filed", ROUTES.dayClosing.path, click("dayClosingFile"), type("100"), click("dayClosingConfirm", DIALOG)),
  andThen("day-amend", click("dayClosingAmend")),
  at("restore-choose", ROUTES.backup.path, click("backupRestore")),
  at("restore-ready", ROUTES.backup.path, prepareRestore),
  at("backup-made", ROUTES.backup.path),
];

const DIALOG = "[role=dialog], [role=alertdialog]";

function trialScenes(): Scene[] {
  const outcome = (name: string, place: number) =>
    at(
      name,
      ROUTES.trials.path,
      click("trialRecord", "tbody"),
      ({ dialog }) => clickFirst(dialog.getByRole("radio").nth(place)),
      click("trialContinue"),
    );
  return [
    outcome("trial-done-here", 1),
    outcome("trial-artisan", 2),
    outcome("trial-fits", 0),
    andThen("trial-shelf", click("trialPutOnShelf")),
  ];
}

function confirmationScenes(records: Records): Scene[] {
  const customer = pathTo(ROUTES.customerRecord, records);
  return [
    at("void-payment", pathTo(ROUTES.orderSummary, records), click("paymentVoidAction")),
    at("customer-retire", customer, click("retireCustomer")),
    at("customer-consent", customer, click("crmConsentAgree")),
    at("profile-edit", customer, click("profileEdit")),
    at("profile-history", customer, click("profileHistory")),
    andThen("profile-void", click("profileVoid")),
    at("finish-step", ROUTES.design.path, click("shelvesComplete", "tbody")),
    at("full-resync", ROUTES.sync.path, click("syncFullResync")),
    at("clock-password", CLOCK_PATH, click("clockButtonInName")),
  ];
}

function goodsScenes(): Scene[] {
  const pick = (title: (cashier: Cashier) => string | undefined) => (cashier: Cashier) =>
    clickFirst(cashier.page.getByRole("region", { name: cashier.t.goodsModeGoods }).getByText(title(cashier) ?? ""));
  const cloth = ({ till }: Cashier) =>
    till.office.archive.all("products").find(({ unit, status }) => unit !== "pcs" && status === "active")?.title;
  return [
    at(
      "goods-variants",
      ROUTES.newOrder.path,
      (cashier) => cashier.chooseLine("retail"),
      pick((cashier) => sizedPiece(cashier)?.product.title),
    ),
    andThen("goods-length", press("Escape"), pick(cloth)),
    andThen("goods-beyond-stock", press("Escape"), scanBeyondStock),
    andThen("goods-approval", (cashier) =>
      clickFirst(cashier.page.locator("li[data-state=blocked] button", { hasText: /\p{L}/u })),
    ),
    andThen("order-discard", press("Escape"), press("F8")),
  ];
}

function returnScenes(): Scene[] {
  return [
    at("return-reason", ROUTES.newOrder.path, sellAndStartReturn),
    andThen(
      "return-swap",
      ({ page, t }) => choose(page.getByRole("button", { name: t.retReasonTooBig })),
      click("retSwapFor"),
    ),
    andThen("return-ready", press("Escape")),
    andThen("return-confirm", press("F10")),
    andThen("return-done", ({ page }) => clickFirst(page.getByRole("alertdialog").getByRole("button").last())),
    andThen("return-summary", ({ page, t }) => clickFirst(page.getByRole("link", { name: t.retOpenTicket }))),
    at("return-found", ROUTES.returns.path, (cashier) => cashier.type(sizedPiece(cashier)?.barcode ?? "", "Enter")),
    andThen("return-unlinked-piece", click("urEntry"), (cashier) =>
      cashier.type(sizedPiece(cashier)?.barcode ?? "", "Enter"),
    ),
  ];
}

/** The choice does not depend on the stock, which these scenes change. */
const sizedPiece = (cashier: Cashier) =>
  cashier
    .piecesForSale()
    .filter(({ product, onHand }) => product.options.length > 0 && onHand > 0)
    .toSorted(
      (one, other) =>
        other.product.options.length - one.product.options.length || one.barcode.localeCompare(other.barcode),
    )[0];

async function scanBeyondStock(cashier: Cashier): Promise<void> {
  const piece = cashier.piecesForSale().findLast(({ product }) => !product.sellWhenOutOfStock);
  if (!piece) throw new Error("The sample shop sells everything beyond its stock.");
  for (let count = 0; count <= Math.max(0, piece.onHand); count++) await cashier.scan(piece.barcode);
}

async function sellAndStartReturn(cashier: Cashier): Promise<void> {
  const barcode = sizedPiece(cashier)?.barcode ?? "";
  await cashier.chooseLine("retail");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.scan(barcode);
  await cashier.openPayment();
  const order = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  await startReturn(cashier, formatOrderNumber(order), barcode);
}

async function prepareRestore({ till, language }: Cashier): Promise<void> {
  const desk = backupDesk(till, language);
  await desk.setUp();
  await desk.prepareRestore(await desk.backUp());
}
