/*
 * Holds the acts that a test can perform on one order: each calls the till's own writers and then
 * notes the expected effect in the test's separate books. Two numbers steer an act, so the same
 * numbers on the same state make the same choices. Where a writer is involved, the books change
 * after it has succeeded, so a refusal that throws leaves them as they were. An act that finds
 * nothing to choose from throws `NothingToDo`, which a caller can tell from a real failure.
 */
import { vi } from "vitest";
import { calculateClothTotal } from "#shared/business/orders/order-figures.ts";
import { proposeRefundSplit } from "#shared/business/payments/refund-split.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { fileDayClosing } from "#ui/db/day-closing/writes.ts";
import { newClientId, newId } from "#ui/db/ids.ts";
import { addGarment, amendGarment, type GarmentContext, setGarmentCloth } from "#ui/db/orders/amend-garment.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import type { ClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { recordPayout } from "#ui/db/pay/pay-out.ts";
import type { PaymentOutcome } from "#ui/db/payments/outcome.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { handOverGarments, handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { tender } from "#ui/db/testing/cash-desk.ts";
import { SHIRT } from "#ui/db/testing/counter.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { completeStep } from "#ui/db/workshop/finish-step.ts";
import { openStored, withCloth } from "#ui/screens/amend-order/open-garment.ts";
import { type Line, METHODS, type OrderBooks } from "./books.ts";
import { type Life, TAILOR } from "./life.ts";
import { returnGoods } from "./returned-goods.ts";

const DAY = 86_400_000;

/** `x` chooses among garments or receipts, and `y` an amount. An act whose writer refuses has written nothing down. */
type Act = (life: Life, x: number, y: number) => Promise<unknown>;

/**
 * A discount of zero leaves the key out altogether instead of storing 0.
 */
const silk = (length: number, discountAmount = 0): ClothChoice => ({
  kind: "stock",
  variantId: "silk",
  quantity: length,
  ...(discountAmount > 0 && { discountAmount }),
});

export const ACTS = {
  async pay(life, x, y) {
    const { computedBalanceDue: due } = (await life.view()).totals;
    // Half of the range from 0 to 99 pays the whole balance; the rest pays `y` percent, rounded
    // up. With 1001 due, a `y` of 60 pays 601.
    const amount = y < 50 ? due.amount : Math.ceil((due.amount * y) / 100);
    await pay(life, x, amount, due.amount, (row, context) =>
      recordPayments(life.database, life.orderId, [row], context),
    );
  },

  async refund({ database, orderId, books, view, context }, x, y) {
    const { payments, totals } = await view();
    const owed = totals.computedOverpaidAmount.amount;
    // Below 70 only the overpaid amount goes back. From 70 on it is `y` percent of what the books
    // hold, whether or not it is owed: 2000 held and a `y` of 75 give 1500.
    const amount = y < 70 ? owed : Math.ceil((books.held() * y) / 100);
    const rows = proposeRefundSplit(amount, payments).filter(({ take }) => take > 0);
    const method = METHODS[x % METHODS.length]!;
    const { written } = await recordRefunds(
      database,
      orderId,
      rows.map(({ paymentId, take }) => ({ ...tender(method, take), refundsPaymentId: paymentId, notes: "Changed" })),
      await context(),
    );
    // The books follow the rows that were written, not those asked for, and each refund is filed
    // under the receipt that it gives back.
    for (const { id, refundsPaymentId = "", amount: given } of written) {
      books.refund(refundsPaymentId, { id, method, amount: given.amount });
    }
  },

  async void({ database, books, context }, x) {
    // Receipts and refunds share one list, and `books.void` accepts either id. A void receipt
    // stays in the list and can be picked again, while a voided refund is removed from it.
    const id = pick([...books.receipts.keys(), ...books.refundIds], x);
    await voidPayment(database, id, "Mis-keyed", await context());
    books.void(id);
  },

  async amend({ database, books, prices, context }, x, y) {
    const [id, line] = pick(openLines(books), x);
    const rush = y % 4 === 0;
    const edit = { entries: SHIRT, quantity: 1 + (y % 3), pricingTier: rush ? "rush" : "normal" } as const;
    expectSaved(await amendGarment(database, id, edit, await context()));
    // The price is taken anew only when the tier changes. A garment that stays in its tier keeps
    // its agreed price, even after `raisePrices`.
    if (rush !== line.rush) line.price = rush ? prices.rush : prices.shirt;
    Object.assign(line, { rush, pieces: edit.quantity });
  },

  async add({ database, orderId, books, prices, view, context }, x) {
    const length = x % 4;
    const cloth = length > 0 ? silk(length) : undefined;
    const garment = { entries: SHIRT, quantity: 1, pricingTier: "normal", cloth } as const;
    expectSaved(await addGarment(database, orderId, garment, newId(), await context()));
    // The new garment is recognised as the one that the books do not know, so they must already
    // hold all the others of this order.
    const added = (await view()).garments.find(({ id }) => !books.lines.has(id))!;
    const line: Line = { price: prices.shirt, pieces: 1, rush: false, state: "open" };
    if (cloth) line.cloth = { length, price: prices.silk, discount: 0 };
    books.lines.set(added.id, line);
  },

  async cloth({ database, books, prices, context }, x, y) {
    const [id, line] = pick(openLines(books), x);
    // A `y` of 9 gives a length of 4 and 2 more discount; a multiple of 5 takes the cloth off.
    const [length, newDiscount] = [y % 5, y % 7];
    const open = openStored((await database.order_details.get(id))!);
    // The screen's own functions work out how much of the stored discount survives the new length,
    // and the extra discount is added to that.
    const edited = withCloth(open, silk(length, open.opened?.cloth?.discount?.amount)).cloth?.choice;
    const kept = (edited?.kind === "stock" && edited.discountAmount) || 0;
    expectSaved(
      await setGarmentCloth(database, id, length > 0 ? silk(length, kept + newDiscount) : null, await context()),
    );

    const before = line.cloth ?? { length: 0, price: 0, discount: 0 };
    line.cloth = undefined;
    if (length === 0) return;
    const isShorter = length < before.length;
    const keptLength = Math.min(length, before.length);
    // Length that was already there keeps its old price, and only the addition costs today's.
    // Going from 2 at 100 to 4 while silk costs 210 gives (200 + 420) / 4 = 155 for each unit.
    const price = Math.round((keptLength * before.price + (length - keptLength) * prices.silk) / length);
    // Shortening keeps a proportional share of the old discount: 8 on a length of 4 becomes 6 on a
    // length of 3.
    const discount = newDiscount + (isShorter ? (before.discount * length) / before.length : before.discount);
    const { cloth } = (await database.order_details.get(id))!;
    const stored = calculateClothTotal({ cloth: cloth!, isCancelled: false });
    const due = length * price - discount;
    // Its share of the discount is rounded.
    if (Math.abs(stored - due) > (isShorter ? 1 : 0)) throw new Error(`The cloth costs ${stored} instead of ${due}.`);
    // The discount is derived from the stored total, so an accepted rounding difference does not
    // carry over into later acts.
    line.cloth = { length, price, discount: length * price - stored };
  },

  async discount({ database, orderId, books, context }, _x, y) {
    const discount = y * 10;
    // Zero is passed as null, while the books keep the number 0.
    await amendOrderHeader(database, orderId, { discount: discount || null }, await context());
    books.discount = discount;
  },

  async raisePrices({ prices, setPrices }) {
    // Changes the shared object in place. Lines hold their price as a number of their own, so what
    // was agreed before does not move.
    for (const name of keysOf(prices)) prices[name] += 110;
    await setPrices();
  },

  async cancelGarment({ database, books, context }, x) {
    const [id, line] = pick(openLines(books), x);
    await cancelGarment(database, id, "Not wanted", await context());
    books.cancel([line]);
  },

  async cancelOrder({ database, orderId, books, context }) {
    await cancelOrder(database, orderId, "Moved away", await context());
    // Goods sold over the counter are cancelled although they were taken, but a garment that was
    // handed over stays in the books with its value.
    books.cancel([...books.lines.values()].filter(({ goods, state }) => goods || state === "open"));
  },

  async sew({ database, books, context }, x) {
    const [id, line] = pick(
      openLines(books).filter(([, { isSewn }]) => !isSewn),
      x,
    );
    await assignDesigner(database, id, TAILOR, await context());
    await completeStep(database, id, await context());
    line.isSewn = true;
    // The tailor earns half of the sewing price, without the cloth: 3 pieces at 125 give 187.5,
    // booked as 188. `isSewn` keeps a garment from earning twice.
    books.wage += Math.round((line.price * line.pieces) / 2);
  },

  async payTailor({ database, books, context }, x, y) {
    // Pays `y` + 1 percent of the wage, rounded up: of 188, a `y` of 49 pays 94 and 99 pays
    // everything. The amount is zero only when nothing is owed.
    const amount = Math.ceil((books.wage * (y + 1)) / 100);
    if (amount === 0) throw new NothingToDo();
    const payout = { clientDesignerPaymentId: newClientId(), designerId: TAILOR, amount, method: METHODS[x % 3]! };
    await recordPayout(database, payout, await context());
    books.wage -= amount;
  },

  async bringBack(life, x, y) {
    const { books, prices, view } = life;
    const sold = [...books.lines].filter(([, { goods, pieces, state }]) => goods && pieces > 0 && state === "taken");
    const [id, line] = pick(sold, x);
    // Between one piece and all that the customer still has.
    const quantity = 1 + (y % line.pieces);
    const disposition = y % 5 === 0 ? "damaged" : "restock";
    const instead = ([undefined, "belt", "coat"] as const)[x % 3];
    const method = METHODS[y % 3]!;
    // Noted before the return, so that the payments it creates can be told apart afterwards.
    const known = (await view()).payments.map((payment) => payment.id);
    const body = await returnGoods(life, { orderDetailId: id, quantity, disposition }, instead, method);

    const value = quantity * line.price;
    // The part of the returned value that the replacement covers. Goods worth 500 exchanged for a
    // belt at 200 leave 300 unreplaced; exchanged for something dearer, they leave 0.
    const isReplaced = instead ? Math.min(value, prices[instead]) : 0;
    // Must come before the pieces are reduced, because the share is taken of the order's worth
    // with the goods still in it. With a discount of 100 on 1000, an unreplaced 300 leaves 70.
    books.dropDiscountFor(value - isReplaced);
    line.pieces -= quantity;
    if (disposition === "damaged") books.damaged[line.goods!] += quantity;
    const [piece] = body.exchangeLines;
    if (instead && piece) {
      const line = { price: prices[instead], pieces: 1, rush: false, state: "taken", goods: instead } as const;
      books.lines.set(piece.clientOrderDetailId, { ...line });
    }
    // A new payment that names another one is money given back; one that does not is money the
    // customer added for a dearer replacement.
    for (const payment of (await view()).payments.filter((one) => !known.includes(one.id))) {
      const { id: paymentId, refundsPaymentId } = payment;
      const { amount } = payment.amount;
      if (refundsPaymentId) books.refund(refundsPaymentId, { id: paymentId, method, amount });
      else books.receive(paymentId, { method, amount, rounding: 0, fee: 0 });
    }
  },

  async closeDay({ database, books, context }) {
    if (books.closedDays.has(books.day)) throw new NothingToDo();
    const { zone, ...acting } = await context();
    const businessDate = businessDateInZone(new Date().toISOString(), zone);
    await fileDayClosing(database, { clientDayClosingId: newClientId(), businessDate }, { ...acting, zone });
    // Stores the day's takings by method as they stand now, so later changes to the receipts do
    // not alter the closed figures.
    books.closeDay();
  },

  async sleep({ books }) {
    // The clock and the books' day have to move together, since the books sort money by their own
    // day number and the till's dates come from the clock.
    vi.setSystemTime(Date.now() + DAY);
    books.day += 1;
  },

  async handOver(life, x) {
    const { database, books, context } = life;
    const [id, line] = pick(openLines(books), x);
    // The garment is made ready first, and no payment is asked for here.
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
    // Passing the balance as both amount and due marks the payment as settling the order, which
    // lets cash be rounded.
    await pay(life, x, due.amount, due.amount, async (row, context) => {
      const { outcome, handOverFailure } = await handOverWithPayment(database, orderId, ids, [row], context);
      // Thrown before anything is booked, so neither the receipt nor the taken garments enter the
      // books.
      if (handOverFailure) throw handOverFailure;
      return outcome;
    });
    for (const [, line] of lines) line.state = "taken";
  },
} satisfies Record<string, Act>;

/**
 * The pairs carry the books' own `Line` objects, so changing a picked line changes the books.
 */
const openLines = (books: OrderBooks) => [...books.lines].filter(([, { state }]) => state === "open");

/** Thrown where an act has nothing to act on. */
export class NothingToDo extends Error {}

function pick<T>(list: readonly T[], x: number): T {
  // Any whole number from 0 up finds an entry: 7 in a list of three picks index 1. An empty list
  // is read at index 0, which is undefined and leads to `NothingToDo`.
  const one = list[x % Math.max(1, list.length)];
  if (one === undefined) throw new NothingToDo();
  return one;
}

/**
 * Turns a refusal reported in the result into an error, which stops the act before it touches the
 * books.
 */
function expectSaved(outcome: { readonly kind: string }): void {
  if (outcome.kind !== "saved") throw new Error(`A change was not saved: ${JSON.stringify(outcome)}`);
}

/** The workshop's part of a garment's life. */
async function makeReady({ database }: Life, ids: readonly string[]): Promise<void> {
  // Sets the status directly, without assigning a tailor or finishing a step, so no wage arises.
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
  // Cash for a balance of 1003 is booked as 1000 with a rounding of 3. Part payments are left
  // exact, and so is a balance below 5, which would otherwise round to nothing.
  const rounding = cashRounding === "down_to_5" && method === "cash" && amount === due && due >= 5 ? due % 5 : 0;
  const row = tender(method, amount - rounding, rounding || undefined);
  const { written, failed } = await record(row, await context());
  // One failed row stops the act before any receipt is booked.
  if (failed[0]) throw failed[0].failure;
  for (const { id, posFee } of written) {
    books.receive(id, { method, amount: amount - rounding, rounding, fee: posFee?.amount ?? 0 });
  }
}
