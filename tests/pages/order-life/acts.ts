import { hasFinal } from "#shared/business/fiscal/fiscal-records.ts";
import { proposeRefundSplit } from "#shared/business/payments/refund-split.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { money } from "#shared/utils/money.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { newId } from "#ui/db/ids.ts";
import { addGarment, amendGarment, type GarmentContext, setGarmentCloth } from "#ui/db/orders/amend-garment.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { addDraftGarment } from "#ui/db/orders/draft-garments.ts";
import { readOrderView } from "#ui/db/orders/order-view.ts";
import type { PaymentOutcome } from "#ui/db/payments/outcome.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { handOverGarments, handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { tender } from "#ui/db/testing/cash-desk.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { type Line, OrderBooks } from "./books.ts";

const METHODS = keysOf(PAYMENT_METHODS);
export const STOCK = 1000;

export type Life = Awaited<ReturnType<typeof beginLife>>;

/** A shop, and an order that has just been taken there. */
export async function beginLife(shop: Partial<Brand> & Pick<Brand, "currencyCode">, salesTaxRatePercent: number) {
  const counter = await openTestCounter();
  const { database, context: till } = counter;
  const { currencyCode } = shop;
  const prices = { shirt: 1000, rush: 1500, silk: 200 };
  const books = new OrderBooks();

  async function setPrices(): Promise<void> {
    const price = { normal: money(prices.shirt, currencyCode), rush: money(prices.rush, currencyCode) };
    await database.attribute_options.modify("shirt", (option) => ({ ...option, price }));
    await database.product_variants.modify("silk", (silk) => ({ ...silk, price: money(prices.silk, currencyCode) }));
  }
  const brand = await database.brands.get(till.brandId);
  await database.brands.remove(till.brandId);
  await database.brands.insert({ ...brand!, ...shop });
  await database.stores.insert(
    documentFor("stores", { id: till.storeId, brandId: till.brandId, deletedAt: "", salesTaxRatePercent }),
  );
  await database.devices.modify(till.deviceId, (device) => ({ ...device, fbrPosId: "4711" }));
  await counter.stock("silk", STOCK);
  await setPrices();
  await finishFirstPull(database, till);

  const draftId = await counter.draftFor("mens");
  const first = await addDraftGarment(database, draftId, "normal", SHIRT);
  const taken = await counter.take(draftId, { currencyCode });
  if (taken.kind !== "committed") throw new Error(`The order was not taken: ${taken.kind}.`);
  const { orderId } = taken;
  books.lines.set(first, { price: prices.shirt, pieces: 1, rush: false, state: "open" });

  const view = async () => (await readOrderView(database, orderId, currencyCode))!;
  const context = async (): Promise<GarmentContext> => ({ ...(await counter.commitContext()), currencyCode });
  return { database, till, orderId, books, prices, setPrices, view, context, cashRounding: shop.cashRounding };
}

/** `x` chooses among garments or receipts, and `y` an amount. An act whose writer refuses has written nothing down. */
type Act = (life: Life, x: number, y: number) => Promise<unknown>;

const silk = (length: number, discountAmount = 0): ClothChoice => ({
  kind: "stock",
  variantId: "silk",
  quantity: length,
  ...(discountAmount > 0 && { discountAmount }),
});

export const ACTS = {
  async pay(life, x, y) {
    const { computedBalanceDue: due } = (await life.view()).totals;
    const amount = y < 50 ? due.amount : Math.ceil((due.amount * y) / 100);
    await pay(life, x, amount, due.amount, (row, context) =>
      recordPayments(life.database, life.orderId, [row], context),
    );
  },

  async refund({ database, orderId, books, view, context }, x, y) {
    const { order, payments, totals } = await view();
    const owed = totals.computedOverpaidAmount.amount;
    // A gift can only be made good while the order takes payments.
    const amount = y < 70 || order.cancelledAt ? owed : Math.ceil((books.held() * y) / 100);
    const rows = proposeRefundSplit(amount, payments).filter(({ take }) => take > 0);
    const method = METHODS[x % METHODS.length]!;
    await recordRefunds(
      database,
      orderId,
      rows.map(({ paymentId, take }) => ({ ...tender(method, take), refundsPaymentId: paymentId, notes: "Changed" })),
      await context(),
    );
    for (const { paymentId, take } of rows) books.receipts.get(paymentId)!.refunds.push({ method, amount: take });
  },

  async void({ database, books, context }, x) {
    const [id, receipt] = pick([...books.receipts], x);
    await voidPayment(database, id, "Mis-keyed", await context());
    receipt.isVoid = true;
  },

  async amend({ database, books, prices, context }, x, y) {
    const [id, line] = pick(openLines(books), x);
    const rush = y % 4 === 0;
    const edit = { entries: SHIRT, quantity: 1 + (y % 3), pricingTier: rush ? "rush" : "normal" } as const;
    expectSaved(await amendGarment(database, id, edit, await context()));
    if (rush !== line.rush) line.price = rush ? prices.rush : prices.shirt;
    Object.assign(line, { rush, pieces: edit.quantity });
  },

  async add({ database, orderId, books, prices, view, context }, x) {
    const length = x % 4;
    const cloth = length > 0 ? silk(length) : undefined;
    const garment = { entries: SHIRT, quantity: 1, pricingTier: "normal", cloth } as const;
    expectSaved(await addGarment(database, orderId, garment, newId(), await context()));
    const added = (await view()).garments.find(({ id }) => !books.lines.has(id))!;
    const line: Line = { price: prices.shirt, pieces: 1, rush: false, state: "open" };
    if (cloth) line.cloth = { length, price: prices.silk, cost: length * prices.silk };
    books.lines.set(added.id, line);
  },

  async cloth({ database, books, prices, context }, x, y) {
    const [id, line] = pick(openLines(books), x);
    const [length, newDiscount] = [y % 5, y % 7];
    const held = line.cloth ?? { length: 0, price: prices.silk, cost: 0 };
    const added = Math.max(0, length - held.length);
    const price = added > 0 ? Math.max(held.price, prices.silk) : held.price;
    const cost = held.cost + added * prices.silk - Math.max(0, held.length - length) * held.price - newDiscount;
    if (cost < 0 && length > 0) throw new NothingToDo();
    // The form shows what is off already.
    const choice = length > 0 ? silk(length, held.price * held.length - held.cost + newDiscount) : null;
    expectSaved(await setGarmentCloth(database, id, choice, await context()));
    line.cloth = length > 0 ? { length, price, cost } : undefined;
  },

  async discount({ database, till, orderId, books, context }, _x, y) {
    const discount = y * 10;
    await amendOrderHeader(database, orderId, { discount: discount || null }, await context());
    books.discount = discount;
    const records = await findOrderRecords(database, till.brandId, orderId);
    if (hasFinal(records)) books.isDiscountedLate = true;
  },

  async raisePrices({ prices, setPrices }) {
    for (const name of keysOf(prices)) prices[name] += 110;
    await setPrices();
  },

  async cancelGarment({ database, books, context }, x) {
    const [id, line] = pick(openLines(books), x);
    await cancelGarment(database, id, "Not wanted", await context());
    line.state = "cancelled";
  },

  async cancelOrder({ database, orderId, books, context }) {
    await cancelOrder(database, orderId, "Moved away", await context());
    for (const [, line] of openLines(books)) line.state = "cancelled";
  },

  async handOver(life, x) {
    const { database, books, context } = life;
    const [id, line] = pick(openLines(books), x);
    await makeReady(life, [id]);
    await handOverGarments(database, [id], await context());
    line.state = "taken";
  },

  async payAndHandOver(life, x) {
    const { database, orderId, books } = life;
    const { computedBalanceDue: due } = (await life.view()).totals;
    const lines = openLines(books);
    if (lines.length === 0 || due.amount === 0) return;
    const ids = lines.map(([id]) => id);
    await makeReady(life, ids);
    await pay(life, x, due.amount, due.amount, async (row, context) => {
      const { outcome, handOverFailure } = await handOverWithPayment(database, orderId, ids, [row], context);
      if (handOverFailure) throw handOverFailure;
      return outcome;
    });
    for (const [, line] of lines) line.state = "taken";
  },
} satisfies Record<string, Act>;

const openLines = (books: OrderBooks) => [...books.lines].filter(([, { state }]) => state === "open");

/** Thrown where an act has nothing to act on. */
export class NothingToDo extends Error {}

function pick<T>(list: readonly T[], x: number): T {
  const one = list[x % Math.max(1, list.length)];
  if (one === undefined) throw new NothingToDo();
  return one;
}

function expectSaved(outcome: { readonly kind: string }): void {
  if (outcome.kind !== "saved") throw new Error(`A change was not saved: ${JSON.stringify(outcome)}`);
}

/** The workshop's part of a garment's life. */
async function makeReady({ database }: Life, ids: readonly string[]): Promise<void> {
  for (const id of ids) await database.order_details.modify(id, (one) => ({ ...one, status: "ready_for_delivery" }));
}

/** Cash that settles the order is rounded down where the shop does so. */
async function pay(
  { books, context, cashRounding }: Life,
  x: number,
  amount: number,
  due: number,
  record: (row: ReturnType<typeof tender>, context: GarmentContext) => Promise<PaymentOutcome>,
): Promise<void> {
  const method = METHODS[x % METHODS.length]!;
  const rounding = cashRounding === "down_to_5" && method === "cash" && amount === due && due >= 5 ? due % 5 : 0;
  const row = tender(method, amount - rounding, rounding || undefined);
  const { written, failed } = await record(row, await context());
  if (failed[0]) throw failed[0].failure;
  for (const { id } of written)
    books.receipts.set(id, { method, amount: amount - rounding, rounding, refunds: [], isVoid: false });
}
