/*
 * Compares a small and a large shop at four acts: opening a new order, scanning a piece, changing
 * a quantity and confirming a payment. openCounter starts a till, takes one order untimed, and
 * returns functions that share its cashier and its lists of times. The test calls them for both
 * tills in turns, first the sales and then the quantity keys, which need the garment that
 * openGarment leaves open.
 */
import { loadavg } from "node:os";
import { expect, onTestFinished, test } from "vitest";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, textOf, timeKey } from "./keys.ts";
import { recordWait } from "./waits.ts";

/** Medians in milliseconds, with the large shop. */
const BUDGETS = { open: 300, scan: 100, key: 50, confirm: 500 };
type Act = keyof typeof BUDGETS;

const WAITS: Readonly<Record<Act, string>> = {
  open: "New order: opens",
  scan: "New order: a scan becomes a line",
  key: "New order: a key changes the total",
  confirm: "New order: from confirming to its number",
};

const ROUNDS = 15;

const PAYABLE = textOf("[data-slot=payable]");

async function openCounter(size: "small" | "large") {
  const till = await startStockedTill(size);
  // Registered as soon as the till runs, so it is stopped even if signing in fails. The till
  // outlives this function, so a finally here would stop it too early.
  onTestFinished(() => till.stop());
  const cashier = await Cashier.signIn(till);
  const { t } = cashier;
  const times: Record<Act, number[]> = { open: [], scan: [], key: [], confirm: [] };
  const phone = cashier.customers()[0]?.phone ?? "";
  const pieces = cashier.piecesForSale().filter(({ onHand }) => onHand >= 5);
  await cashier.takeOrder("retail");

  async function sell(round: number) {
    await cashier.press("F8");
    // The order screen must be gone before F1 is timed, so that the payable total goes from absent
    // to present.
    await cashier.button(t.orderTake).waitFor({ state: "detached" });
    times.open.push(await timeKey(cashier, "F1", PAYABLE));
    await cashier.findCustomer(phone);
    // The rounds go through the pieces in turn: with 4 pieces, round 5 scans the one at index 1.
    await cashier.enter(cashier.scanBox, pieces[round % pieces.length]?.barcode ?? "");
    times.scan.push(await timeKey(cashier, "Enter", PAYABLE));
    await cashier.openPayment();
    times.confirm.push(await timeKey(cashier, "Enter", textOf("[data-slot=taken-number]")));
    // Its printing must not fall into the other till's turn.
    await cashier.button(t.orderPrintFull).waitFor();
  }

  async function openGarment() {
    await cashier.chooseLine("mens");
    await cashier.findCustomer(phone);
    await cashier.addGarment();
    await cashier.openPayment();
    await cashier.press("Escape");
    await cashier.reach(till.page.getByRole("textbox", { name: t.orderGarmentQuantity }).first());
  }

  const raiseQuantity = async () => void times.key.push(await timeKey(cashier, "ArrowUp", PAYABLE));
  return { sell, openGarment, raiseQuantity, medianOf: (act: Act) => Math.round(median(times[act])) };
}

test("the counter is as fast in a large shop as in a small one", async () => {
  const small = await openCounter("small");
  const large = await openCounter("large");
  // The two tills take turns, so that whatever else the machine does slows both alike.
  const counters = [small, large];
  for (let round = 0; round < ROUNDS; round++) for (const { sell } of counters) await sell(round);
  for (const { openGarment } of counters) await openGarment();
  for (let round = 0; round < ROUNDS; round++) for (const { raiseQuantity } of counters) await raiseQuantity();

  // A small shop's median of 20 ms for a key sets the limit at 1.5 * 20 = 30 ms. At 40 ms the
  // budget of 50 holds, being less than 60.
  const figures = (Object.keys(BUDGETS) as Act[]).map((act) => ({
    act,
    small: small.medianOf(act),
    large: large.medianOf(act),
    limit: Math.min(BUDGETS[act], 1.5 * small.medianOf(act)),
  }));
  for (const { act, small, large } of figures) recordWait(WAITS[act], { small, large }, BUDGETS[act]);
  console.log(`Medians in ms, at load ${loadavg()[0]?.toFixed(1)}`);
  console.table(figures);
  // Written as a negation so that NaN, the median of an act without times, counts as a failure;
  // large > limit would let it pass.
  expect(figures.filter(({ large, limit }) => !(large <= limit))).toEqual([]);
}, 3_600_000);
