/*
 * Lists the screenshot scenes in which the till turns down work, sales, returns and amendments,
 * and those that a signed-in cashier sees. Many steps first commit a change to a record in the
 * head office archive, such as a retired product or a price at the limit, and then work the
 * screens until the refusal shows. Such changes outlast their scene, and an `andThen` scene goes
 * on from the screen before it, so the lists have to be played in order. The lookups throw when
 * the sample shop has no fitting record, which names the cause of a failure.
 */
import { changed } from "#dev/head-office/devices.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { canRecut } from "#shared/business/workshop/assignment.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { MAX_MONEY_AMOUNT } from "#shared/constants/field-limits.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { type Cashier, personWith } from "../cashier.ts";
import { choose, startReturn } from "../returns-desk.ts";
import type { RunningTill } from "../running-till.ts";
import { stationsDesk } from "../stations-desk.ts";
import { andThen, at, click, clickFirst, press, type Scene } from "./scenes.ts";
import { goTo } from "./window.ts";

/** Work, sales and returns that the till has to refuse. */
export const rareOrderScenes = (): Scene[] => [...workshopScenes(), ...unavailableScenes(), ...tooLargeScenes()];

function workshopScenes(): Scene[] {
  // Filled while `recut` plays, because no till is at hand when the list is built. The next scene
  // reads it in its own turn and so follows the same garment.
  const recut = { tag: "" };
  return [
    at("recut", ROUTES.home.path, async (cashier) => {
      recut.tag = tagWhere(cashier.till, (garment) => canRecut(garment));
      await stationsDesk(cashier).actAt(cashier.t.navGarments, recut.tag, cashier.t.faultRecutAction);
    }),
    andThen(
      "recut-pass-on",
      ({ dialog, t }) => dialog.getByRole("textbox", { name: t.faultFixQ }).fill("The back is too narrow"),
      ({ dialog }) => clickFirst(dialog.locator("[type=submit]")),
      (cashier) => {
        const { t } = cashier;
        return stationsDesk(cashier).actAt(t.navDesigners, recut.tag, t.designReassign, t.designPathCutting);
      },
    ),
    at("design-versions", ROUTES.home.path, openRedrawnDesign, click("gdButtonLabel")),
    at("pay-too-large", ROUTES.home.path, finishOverpaidWork),
  ];
}

/**
 * `goods-on-sale-again` must come straight after `goods-gone`, whose product it makes active
 * again. The `gone` fault outlasts its scene, so `online-again` has to clear it, or the scenes
 * after this list would play without head office.
 */
function unavailableScenes(): Scene[] {
  const { path } = ROUTES.newOrder;
  return [
    at("amend-cloth-gone", ROUTES.home.path, amendGarmentOfRetiredCloth),
    at("goods-gone", path, startSale, sellRetiredPiece, press("F10")),
    andThen("goods-on-sale-again", returnToSale, press("F8")),
    at(
      "goods-elsewhere-offline",
      path,
      chooseGoods,
      ({ till }) => Promise.resolve(till.office.setFaults([{ kind: "gone" }])),
      ({ page, till, t }) =>
        clickFirst(page.getByRole("region", { name: t.goodsModeGoods }).getByText(sizedProduct(till)?.title ?? "")),
      ({ dialog }) => clickFirst(dialog.locator("button[aria-pressed], button[aria-current]")),
    ),
    at("online-again", path, ({ till }) => Promise.resolve(till.office.setFaults([]))),
  ];
}

/**
 * One amount at the limit still fits, so the order, the refund and the amendment need two of
 * something to get past it: two scans, a quantity of 2, or a garment and its duplicate.
 */
function tooLargeScenes(): Scene[] {
  return [
    at("order-too-large", ROUTES.newOrder.path, startSale, sellOverpricedPieces, press("F10")),
    andThen("order-parked-again", press("F8")),
    at("refund-too-large", ROUTES.returns.path, click("urEntry"), refundOverpricedPieces),
    at("exchange-too-large", ROUTES.home.path, swapForOverpricedPiece),
    at("amend-too-large", ROUTES.home.path, amendOverpricedOrder),
  ];
}

/** What a cashier sees and may not do alone. They come last, because the cashier stays signed in. */
export function cashierScenes(): Scene[] {
  // Set by `cashier-order` and read by `cashier-amend`, so both show the same order and the second
  // can't be played alone.
  const orderPath = { path: "" };
  return [
    at("cashier-home", ROUTES.home.path, (cashier) => cashier.switchTo(personWith(cashier.till, "cashier").name)),
    at("cashier-order", ROUTES.home.path, async ({ page, till }) => {
      const order = orderWhere(till, "pending");
      orderPath.path = pathTo(ROUTES.amendOrder, { orderId: order.id });
      await goTo(page, pathTo(ROUTES.orderSummary, { orderId: order.id }));
    }),
    at(
      "cashier-amend",
      ROUTES.home.path,
      ({ page }) => goTo(page, orderPath.path),
      ({ page }) => clickFirst(page.locator("[data-slot=screen] ol > li > button")),
    ),
    at("cashier-garments", ROUTES.garments.path),
    at("cashier-day", ROUTES.dayClosing.path),
    at("cashier-sync", ROUTES.sync.path),
    at("late-return", ROUTES.home.path, returnOldSale),
    andThen("late-approver", click("retLateAsk")),
  ];
}

const chooseGoods = (cashier: Cashier) => cashier.chooseLine("retail");

/**
 * Takes the store of the first pairing code as the shop to search. Without a pairing code it is
 * undefined, which matches no record that has a store.
 */
const firstStore = ({ office }: RunningTill) => office.archive.all("pairing_codes")[0]?.storeId;

/**
 * Passes over goods lines, so a caller gets a garment to be made and not a retail piece. The first
 * match wins, so scenes with the same test can meet the same garment again.
 */
function garmentWhere(till: RunningTill, fits: (garment: OrderDetail) => boolean): OrderDetail {
  const garments = till.office.archive.all("order_details");
  const garment = garments.find((one) => one.storeId === firstStore(till) && !one.goodsLine && fits(one));
  if (!garment) throw new Error("The sample shop has no such garment.");
  return garment;
}

/**
 * The order gives the parts of its number, and `detailNumber` singles out one garment within that
 * order.
 */
function tagWhere(till: RunningTill, fits: (garment: OrderDetail) => boolean): string {
  const garment = garmentWhere(till, fits);
  const order = till.office.archive.get("orders", garment.orderId);
  if (!order) throw new Error("The garment has no order.");
  return formatOrderNumber({ ...order, detailNumber: garment.detailNumber });
}

/**
 * Goes by way of a garment, because this status belongs to the garment. Others of the same order
 * may stand at another status.
 */
function orderWhere(till: RunningTill, status: OrderDetail["status"]): Order {
  const garment = garmentWhere(till, (one) => one.status === status);
  const order = till.office.archive.get("orders", garment.orderId);
  if (!order) throw new Error("The garment has no order.");
  return order;
}

/** By the metre, if it must be. */
const sizedProduct = ({ office: { archive } }: RunningTill) => {
  const products = archive.all("products").filter(({ options, status }) => options.length > 0 && status === "active");
  return products.find(({ unit }) => unit === "pcs") ?? products[0];
};

/**
 * Works on the screen that is open, so the new order must be there first. The scenes open it by
 * their path, and `swapForOverpricedPiece` by `openNewOrder`.
 */
async function startSale(cashier: Cashier): Promise<void> {
  await chooseGoods(cashier);
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
}

/** As if the pattern had been changed twice after the order was taken. */
async function openRedrawnDesign({ page, till }: Cashier): Promise<void> {
  const { archive } = till.office;
  const design = archive.all("garment_designs").findLast(({ storeId }) => storeId === firstStore(till));
  if (!design) throw new Error("The sample shop has no saved design.");
  // The revision goes into the id, so that the copies stand beside the design instead of taking
  // its place. A design with the id `a` yields `a-2` and `a-3`, both for the same order.
  const redrawn = (designRevision: number) =>
    ({ ...design, id: `${design.id}-${designRevision}`, designRevision, cause: "amend" }) as const;
  archive.commit([2, 3].map((revision) => ["garment_designs", redrawn(revision)]));
  await goTo(page, pathTo(ROUTES.orderSummary, { orderId: design.orderId }));
}

/**
 * Sets the piece rate to the limit and the quantity to 2, so that rate times quantity is twice
 * what an amount may hold. Both must be in the archive before the work is marked complete.
 */
async function finishOverpaidWork(cashier: Cashier): Promise<void> {
  const { t, till } = cashier;
  const { archive } = till.office;
  const spell = archive
    .all("designer_assignments")
    .find((one) => one.storeId === firstStore(till) && one.outcome === "in_progress" && one.pieceRate);
  const garment = spell && archive.get("order_details", spell.orderDetailId);
  if (!spell?.pieceRate || !garment) throw new Error("The sample shop has no piece work.");
  archive.commit([
    ["designer_assignments", changed(spell, { pieceRate: { ...spell.pieceRate, amount: MAX_MONEY_AMOUNT } })],
    ["order_details", changed(garment, { quantity: 2 })],
  ]);
  const tag = tagWhere(till, ({ id }) => id === garment.id);
  await stationsDesk(cashier).actAt(t.navDesigners, tag, t.shelvesComplete);
  // The dialog's button has the same name as the one just pressed on the screen, so the search is
  // kept inside the dialog.
  await clickFirst(
    cashier.page.locator("[role=dialog], [role=alertdialog]").getByRole("button", { name: t.shelvesComplete }),
  );
}

/**
 * Borrows the stock cloth of a sample garment, puts it on a pending garment of the same business
 * line and archives the product of that cloth. The pending garment need not have had a stock cloth
 * before.
 */
async function amendGarmentOfRetiredCloth({ page, till }: Cashier): Promise<void> {
  const { archive } = till.office;
  const sample = garmentWhere(till, ({ cloth }) => cloth?.kind === "stock");
  const cloth = sample.cloth;
  if (cloth?.kind !== "stock") return;
  const line = archive.get("orders", sample.orderId)?.businessLine;
  const garment = garmentWhere(
    till,
    ({ status, orderId }) => status === "pending" && archive.get("orders", orderId)?.businessLine === line,
  );
  const product = archive.get("products", cloth.productId ?? "");
  if (!product) throw new Error("The cloth has no product.");
  archive.commit([
    ["order_details", changed(garment, { cloth })],
    ["products", changed(product, { status: "archived" })],
  ]);
  await goTo(page, pathTo(ROUTES.amendOrder, { orderId: garment.orderId }));
  await clickFirst(page.locator("[data-slot=screen] ol > li > button"));
  await page.locator("#garment-field-__cloth__").scrollIntoViewIfNeeded();
}

/**
 * The scan comes before the change, so that the piece is in the cart while its product is still
 * active. The refusal is left to F10, the next step of the scene.
 */
async function sellRetiredPiece(cashier: Cashier): Promise<void> {
  const piece = cashier.piecesForSale()[0];
  if (!piece) throw new Error("The sample shop has no piece for sale.");
  await cashier.scan(piece.barcode);
  cashier.till.office.archive.commit([["products", changed(piece.product, { status: "archived" })]]);
}

function returnToSale({ till }: Cashier): Promise<void> {
  const { archive } = till.office;
  // Takes in every archived product sold by the piece, not just the one that `sellRetiredPiece`
  // retired. Products with another unit, such as a cloth by the metre, stay archived.
  const retired = archive.all("products").filter(({ status, unit }) => status === "archived" && unit === "pcs");
  archive.commit(retired.map((product) => ["products", changed(product, { status: "active" })]));
  return Promise.resolve();
}

/** Returns the barcode of a piece that now costs as much as an order can hold. */
function overpricedPiece(cashier: Cashier): string {
  // The second piece, because `swapForOverpricedPiece` sells the first one at its ordinary price.
  const piece = cashier.piecesForSale()[1];
  if (!piece) throw new Error("The sample shop has too few pieces.");
  const price = { ...piece.variant.price, amount: MAX_MONEY_AMOUNT };
  cashier.till.office.archive.commit([["product_variants", changed(piece.variant, { price })]]);
  return piece.barcode;
}

async function sellOverpricedPieces(cashier: Cashier): Promise<void> {
  const barcode = overpricedPiece(cashier);
  await cashier.scan(barcode);
  await cashier.scan(barcode);
}

async function refundOverpricedPieces(cashier: Cashier): Promise<void> {
  const { dialog, t } = cashier;
  await cashier.type(overpricedPiece(cashier), "Enter");
  // The quantity may be a labelled text box or a spin button. If both match, `first` settles on
  // one, since `fill` refuses a locator with several matches.
  await dialog
    .getByRole("textbox", { name: t.orderGarmentQuantity })
    .or(dialog.getByRole("spinbutton"))
    .first()
    .fill("2");
}

/**
 * Sells the first piece twice at its ordinary price, starts a return of it and picks the piece at
 * the limit in exchange. The return needs the order's number, so payment and the order at head
 * office come first.
 */
async function swapForOverpricedPiece(cashier: Cashier): Promise<void> {
  const { page, t } = cashier;
  const barcode = overpricedPiece(cashier);
  const [sold] = cashier.piecesForSale();
  await cashier.openNewOrder();
  await startSale(cashier);
  await cashier.scan(sold?.barcode ?? "");
  await cashier.scan(sold?.barcode ?? "");
  await cashier.openPayment();
  const order = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  await startReturn(cashier, formatOrderNumber(order), sold?.barcode ?? "");
  await choose(page.getByRole("button", { name: t.retReasonChangedMind }));
  await cashier.use(cashier.button(t.retSwapFor));
  // Typed keys go to whatever has the focus, so the barcode must wait until the scan field has it.
  await cashier.waitForFocus(page.getByLabel(t.retPickScan));
  await cashier.type(barcode, "Enter");
  await clickFirst(cashier.dialog.locator("[data-slot=dialog-footer] button").last());
}

async function amendOverpricedOrder({ page, till, t }: Cashier): Promise<void> {
  // Leaving out stock cloth also passes over the garment that `amendGarmentOfRetiredCloth` has
  // given a retired one.
  const garment = garmentWhere(till, ({ status, cloth }) => status === "pending" && cloth?.kind !== "stock");
  const unitAmount = { ...garment.unitAmount, amount: MAX_MONEY_AMOUNT };
  till.office.archive.commit([["order_details", changed(garment, { unitAmount })]]);
  await goTo(page, pathTo(ROUTES.amendOrder, { orderId: garment.orderId }));
  await clickFirst(page.locator("[data-slot=screen] ol > li > button"));
  await clickFirst(page.getByRole("button", { name: t.orderDuplicateGarment }));
  await clickFirst(page.getByRole("button", { name: t.orderSaveGarment }));
}

async function returnOldSale(cashier: Cashier): Promise<void> {
  const { page, t, till } = cashier;
  const { archive } = till.office;
  const line = archive
    .all("order_details")
    .find((one) => one.storeId === firstStore(till) && one.goodsLine && one.status === "delivered");
  const order = line && archive.get("orders", line.orderId);
  const barcode = archive.get("product_variants", line?.goodsLine?.variantId ?? "")?.barcodes[0]?.value;
  if (!order || !barcode) throw new Error("The sample shop has no old sale.");
  await startReturn(cashier, formatOrderNumber(order), barcode);
  await choose(page.getByRole("button", { name: t.retReasonChangedMind }));
  await cashier.enter(page.getByLabel(t.retOverrideLabel), "-");
}
