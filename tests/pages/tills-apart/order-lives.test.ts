/*
 * Generates random histories of one order with fast-check and checks that they all end in the same
 * place. A history has up to 14 steps, each an act, a till and two numbers that the act interprets
 * against what that till knows at the moment. Afterwards the tills meet, the first one hands over
 * the rest and evens out the money, and every till must then report the same figures. Refusals by
 * validation belong to the game; any other failure ends the run.
 */
import * as fc from "fast-check";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { proposeRefundSplit } from "#shared/business/payments/refund-split.ts";
import { AppError } from "#shared/errors.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import { handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { INTEGRATED, tender } from "#ui/db/testing/cash-desk.ts";
import { COLLECTIONS, meet, openBranch, type Till } from "./branch.ts";

/*
 * One order lives at two or three tills that are mostly out of touch. In the end, however their records met, the order is
 * declared at its worth. `LIVES=2000 SEED=2` lives others.
 */
const { LIVES = "150", SEED = "1" } = import.meta.env as Readonly<Partial<Record<"LIVES" | "SEED", string>>>;

const MINUTE = 60_000;

/** `x` chooses among garments or payments, and `y` an amount. */
type Act = (till: Till, x: number, y: number) => Promise<unknown>;

const ACTS = {
  async pay(till, _x, y) {
    const amount = partOf((await till.ledger()).balanceDue, y);
    if (amount > 0) await till.pay(amount);
  },
  async refund(till, _x, y) {
    const { payments, moneyReceived, total } = await till.ledger();
    // Half of the draws give back just the surplus: 1300 received for a total of 1000 gives 300.
    // The others take a share of what was received, so a refund may also leave the order
    // underpaid.
    const amount = y < 50 ? moneyReceived - total : partOf(moneyReceived, y);
    const rows = proposeRefundSplit(amount, payments).filter(({ take }) => take > 0);
    for (const { paymentId, take } of rows) await till.refund(paymentId, take);
  },
  async void(till, x) {
    // Starts looking at a place set by `x` and takes the first payment not yet voided, if there is
    // one.
    const [payment] = rotated((await till.ledger()).payments, x).filter(({ cancelledAt }) => !cancelledAt);
    if (payment) await till.void(payment.id);
  },
  async handOver(till, x) {
    await till.handOver(...rotated(await readyAt(till), x).slice(0, 1));
  },
  async payAndHandOver(till, _x, y) {
    const [amount, ready] = [partOf((await till.ledger()).balanceDue, y), await readyAt(till)];
    if (amount === 0 || ready.length === 0) return;
    await handOverWithPayment(till.database, "order", ready, [tender("cash", amount)], till.context);
  },
  async discount({ database, context }, _x, y) {
    // Gives discounts from 5 to 495, and null in place of 0.
    await amendOrderHeader(database, "order", { discount: y * 5 || null }, context);
  },
  async cancel(till, x) {
    const [id] = rotated(await readyAt(till), x);
    if (id) await cancelGarment(till.database, id, "Not wanted", till.context);
  },
  async cancelAll({ database, context }) {
    await cancelOrder(database, "order", "Not wanted", context);
  },
  async meetAlone(till) {
    await meet([till]);
  },
  /** The line is cut before the fiscal records, or before the garments. */
  async meetInPart(till, x) {
    const missing = x % 2 === 0 ? "fiscal_invoices" : "order_details";
    await till.goOnline(COLLECTIONS.filter((name) => name !== missing));
    // `x` runs from 0 to 5, so the till settles at 0 with the fiscal records missing and at 3 with
    // the garments missing. In the other cases it stays unsettled until later.
    if (x % 3 === 0) await till.checkSent();
  },
} satisfies Record<string, Act>;

/**
 * Below 50 the whole amount, otherwise `y` percent rounded up: 60 of 1000 gives 600. Rounding up
 * keeps a part of a positive amount above zero.
 */
const partOf = (amount: number, y: number) => (y < 50 ? amount : Math.ceil((amount * y) / 100));

const rotated = <T>(list: readonly T[], x: number): T[] => {
  // The lower bound of 1 avoids a remainder by zero for an empty list. With three entries, 4 gives
  // the order second, third, first.
  const at = x % Math.max(1, list.length);
  return [...list.slice(at), ...list.slice(0, at)];
};

const readyAt = async (till: Till) =>
  (await till.ledger()).garments.filter(({ status }) => status === "ready_for_delivery").map(({ id }) => id);

const anyStep = fc.tuple(fc.constantFrom(...keysOf(ACTS)), fc.nat(2), fc.nat(5), fc.nat(99));

// Just the date is faked; real timers keep running, and polling and replication depend on them.
beforeAll(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterAll(() => void vi.useRealTimers());

test("an order is declared at its worth, whichever tills dealt with it", async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.integer({ min: 2, max: 3 }),
      fc.array(anyStep, { maxLength: 14, size: "max" }),
      async (count, steps) => {
        const branch = openBranch(INTEGRATED, [1000, 700, 300]);
        const tills = await Promise.all(["T1", "T2", "T3"].slice(0, count).map((code) => branch.openTill(code)));
        const play = async (act: keyof typeof ACTS, at: number, x: number, y: number) => {
          // The faked date stands still by itself, so each act moves it on by a minute and no two
          // acts share a time.
          vi.setSystemTime(Date.now() + MINUTE);
          await ACTS[act](tills[at % count]!, x, y).catch((failure: unknown) => {
            if (!(failure instanceof AppError && failure.primary.code === "VALIDATION_FAILED")) throw failure;
          });
        };
        for (const [act, at, x, y] of steps) await play(act, at, x, y);
        await meet(tills);
        // One till hands over the rest, gives back what was paid twice, and takes what is owed.
        await tills[0]!.handOver(...(await readyAt(tills[0]!)));
        await meet(tills);
        // With `y` at 0 this gives back exactly the surplus, and the next line pays exactly what
        // is owed.
        await play("refund", 0, 0, 0);
        await play("pay", 0, 0, 0);
        await meet(tills);

        const { order, total, moneyReceived } = await tills[0]!.ledger();
        // A cancelled order takes no money, so what two tills gave back twice stays owed.
        const balanceDue = order.cancelledAt ? total - moneyReceived : 0;
        const figures = { moneyReceived: total - balanceDue, balanceDue, declared: total };
        expect(await Promise.all(tills.map((till) => till.figures()))).toEqual(tills.map(() => figures));
      },
    ),
    { numRuns: Number(LIVES), seed: Number(SEED) },
  );
}, 3_600_000);
