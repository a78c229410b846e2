import { changed } from "#dev/head-office/devices.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { CLOCK_PATH, pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { backupDesk } from "../backup-desk.ts";
import { type Cashier, personWith } from "../cashier.ts";
import { prepareFault } from "../faulty-garment.ts";
import { choose, startReturn } from "../returns-desk.ts";
import { stationsDesk } from "../stations-desk.ts";
import { at, click, clickFirst, press, type Records, type Scene, andThen, type } from "./scenes.ts";

/** The later steps of dialogs, and what needs some work at the till first. Many of these change the shop. */
export const laterScenes = (records: Records): Scene[] => [
  ...trialScenes(),
  ...confirmationScenes(records),
  ...faultScenes(),
  at("void-payout", ROUTES.payouts.path, click("payoutVoid", "#payouts-history tbody")),
  ...profileScenes(),
  ...goodsScenes(),
  ...returnScenes(),
  at("day-filed", ROUTES.dayClosing.path, closeDay),
  andThen("day-amend", click("dayClosingAmend")),
  at("payment-too-large", ROUTES.home.path, openOverpricedOrder, click("paymentTakeAction")),
  at("restore-choose", ROUTES.backup.path, click("backupRestore")),
  at("restore-ready", ROUTES.backup.path, prepareRestore),
  at("backup-made", ROUTES.backup.path),
];

/** Comes last, because the cashier stays signed in. */
export const cashierScene = (): Scene =>
  at(
    "goods-ask-manager",
    ROUTES.home.path,
    (cashier) => cashier.switchTo(personWith(cashier.till, "cashier").name),
    press("F1"),
    chooseGoods,
    scanBeyondStock,
    askForApproval,
  );

const GRID_TITLE = "Kurta";

const chooseGoods = (cashier: Cashier) => cashier.chooseLine("retail");
const askForApproval = ({ page }: Cashier) =>
  clickFirst(page.locator("li[data-state=blocked] button", { hasText: /\p{L}/u }));
const chooseFirstVariant = ({ dialog }: Cashier) =>
  clickFirst(dialog.locator("button[aria-pressed], button[aria-current]"));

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
    at("customer-consent", pathTo(ROUTES.customerRecord, { customerId: records.unaskedId }), click("crmConsentAgree")),
    at("profile-edit", customer, click("profileEdit")),
    at("profile-history", customer, ({ page, t }) => clickFirst(page.getByText(t.profileHistory))),
    andThen("profile-void", click("profileVoid")),
    at("finish-step", ROUTES.design.path, click("shelvesComplete", "tbody")),
    at("full-resync", ROUTES.sync.path, click("syncFullResync")),
    at("clock-password", CLOCK_PATH, ({ page, t }) =>
      clickFirst(
        page.getByText(t.clockButtonIn, { exact: true }).or(page.getByText(t.clockButtonOut, { exact: true })),
      ),
    ),
  ];
}

function faultScenes(): Scene[] {
  const deductTooMuch = (cashier: Cashier) => {
    const name = cashier.t.faultDeductAmount.split("(")[0] ?? "";
    return cashier.enter(cashier.dialog.getByRole("textbox", { name }), "99999999");
  };
  return [
    at("fault-fix", ROUTES.home.path, giveBackFaultyGarment),
    andThen("fault-redo", ({ dialog, t }) =>
      clickFirst(dialog.getByRole("group", { name: t.faultSomeoneElse }).getByRole("button")),
    ),
    andThen(
      "fault-deduction",
      ({ dialog, t }) => clickFirst(dialog.getByRole("radio", { name: t.faultReasonOther })),
      deductTooMuch,
    ),
  ];
}

function profileScenes(): Scene[] {
  return [
    at("profile-picker", ROUTES.newOrder.path, startMeasuredGarment, openProfilePicker),
    andThen("profile-replace", chooseProfile, openProfilePicker, click("profileUse", "[role=dialog]")),
    andThen("profile-save", press("Escape"), click("profileSaveGarment")),
    // The next scenes need an empty order.
    andThen("profile-parked", press("Escape"), press("F8")),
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
      chooseGoods,
      pick((cashier) => withOptions(cashier)?.title),
      chooseFirstVariant,
    ),
    andThen("goods-length", press("Escape"), pick(cloth), chooseFirstVariant, type("2.5")),
    andThen("goods-beyond-stock", press("Escape"), scanBeyondStock),
    andThen("goods-approval", askForApproval),
    andThen("goods-parked", press("Escape"), press("F8")),
    at(
      "goods-grid",
      ROUTES.newOrder.path,
      addSizes,
      pick(() => GRID_TITLE),
      chooseFirstVariant,
    ),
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

/** With options where the shop has such a piece. The order does not depend on the stock, which these scenes change. */
const sizedPiece = (cashier: Cashier) =>
  cashier
    .piecesForSale()
    .filter(({ onHand }) => onHand > 0)
    .toSorted(
      (one, other) =>
        other.product.options.length - one.product.options.length || one.barcode.localeCompare(other.barcode),
    )[0];

/** By the piece if there is one. */
function withOptions({ till }: Cashier) {
  const products = till.office.archive.all("products").filter(({ options }) => options.length > 0);
  return products.find(({ unit }) => unit === "pcs") ?? products[0];
}

/** No sample shop has a product with two options. This copies one, in six sizes. */
async function addSizes(cashier: Cashier): Promise<void> {
  const { archive } = cashier.till.office;
  const product = withOptions(cashier);
  const variant = archive.all("product_variants").find(({ productId }) => productId === product?.id);
  const [first] = product?.options ?? [];
  if (!product || !variant || !first) throw new Error("The sample shop has no product with options.");
  const sizes = ["XS", "S", "M", "L", "XL", "XXL"].map((label) => ({ id: label, label, code: label, active: true }));
  const options = [first, { id: "size", name: "Size", values: sizes }];
  const cells = first.values.flatMap((value) => sizes.map((size) => [value.id, size.id]));
  const variants = cells.map((optionValueIds, place) => ({
    ...variant,
    id: `grid-${place}`,
    productId: "grid",
    optionValueIds,
    combinationKey: optionValueIds.join("|"),
    sku: `GRID-${place}`,
    barcodes: [{ value: String(2_999_000_000_000 + place), kind: "internal" as const }],
  }));
  archive.commit([
    ["products", { ...product, id: "grid", title: GRID_TITLE, unit: "pcs", quantityPrecision: 0, options }],
    ...variants.map((one) => ["product_variants", one] as const),
  ]);
  await chooseGoods(cashier);
  await cashier.page.getByText(GRID_TITLE).waitFor();
}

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

async function giveBackFaultyGarment(cashier: Cashier): Promise<void> {
  const { t, till } = cashier;
  await stationsDesk(cashier).actAt(t.navGarments, prepareFault(till).tag, t.designFaultFixTitle);
}

async function startMeasuredGarment(cashier: Cashier): Promise<void> {
  const { archive } = cashier.till.office;
  const profile = archive.all("customer_profiles").at(-1);
  if (!profile) throw new Error("The sample shop has no measurement profile.");
  await cashier.chooseLine(profile.businessLine);
  await cashier.findCustomer(archive.get("customers", profile.customerId)?.phone ?? "");
  await cashier.addGarment();
}

/** Some lines open it by themselves. */
async function openProfilePicker(cashier: Cashier): Promise<void> {
  if (!(await cashier.dialog.isVisible())) await click("profileUse")(cashier);
}

/** The picker asks first if the garment has values already. */
async function chooseProfile(cashier: Cashier): Promise<void> {
  await click("profileUse", "[role=dialog]")(cashier);
  const replace = cashier.dialog.getByRole("button", { name: cashier.t.profileReplaceConfirm });
  if (await replace.isVisible()) await clickFirst(replace);
  await cashier.dialog.waitFor({ state: "detached" });
}

/** Raises the price of an old order's garment until no receipt can hold the balance. */
async function openOverpricedOrder(cashier: Cashier): Promise<void> {
  const { archive } = cashier.till.office;
  const storeId = archive.all("stores")[0]?.id;
  const garment = archive.all("order_details").find((one) => one.storeId === storeId && isInShop(one.status));
  const order = garment && archive.get("orders", garment.orderId);
  if (!garment || !order) throw new Error("The sample shop has no garment in the shop.");
  const unitAmount = { ...garment.unitAmount, amount: MAX_MONEY_AMOUNT };
  archive.commit([["order_details", changed(garment, { unitAmount, quantity: 2 })]]);
  await cashier.openOrder(formatOrderNumber(order));
}

/** In the evening the sample shop has closed its day already. */
async function closeDay(cashier: Cashier): Promise<void> {
  const { t, dialog } = cashier;
  if (!(await cashier.button(t.dayClosingFile).isVisible())) return;
  await cashier.use(cashier.button(t.dayClosingFile));
  await cashier.enter(dialog.getByRole("textbox").first(), "100");
  await clickFirst(dialog.getByRole("button", { name: t.dayClosingConfirm }));
}

async function prepareRestore({ till, language }: Cashier): Promise<void> {
  const desk = backupDesk(till, language);
  await desk.setUp();
  await desk.prepareRestore(await desk.backUp());
}
