/*
 * Times the ways to find an order and to open what belongs to it, from the key press to the first
 * frame with a changed answer. measure takes one till through five rounds and returns a median for
 * each act by its name. Those names tie the times to the budgets and to the recorded waits, and an
 * act named in neither table counts as a filter. The test runs the small shop first, because its
 * medians set the limits for the large one.
 */
import { expect, test } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { ORDER_STATUSES } from "#shared/business/orders/order-status.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { orderStatusLabel, paymentStatusLabel } from "#ui/strings/statuses.ts";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, textOf, timeKey } from "./keys.ts";
import { recordWait } from "./waits.ts";

/** Medians in milliseconds, with the large shop. Everything else is a list or a record. */
const BUDGETS: Readonly<Record<string, number>> = { scan: 200, summary: 200, "longest task": 50 };
const LIST_BUDGET = 300;

/** Every other act is a filter of the list. */
const WAITS = {
  scan: "Finder: a scanned ticket is shown",
  summary: "Orders: an order opens",
  "customer's record": "Customers: a record opens",
  "no filter": "Orders: the list opens",
  "first and last name": "Orders: a common first and last name is searched",
  "last name": "Orders: a common last name is searched",
};
/**
 * An act named in either table becomes an empty list, which flatMap drops. With scan at 250, paid
 * at 90 and days at 140 the result is 140. The search by phone, timed as "customer", counts as a
 * filter here.
 */
const slowestFilter = (times: Record<string, number>) =>
  Math.max(...Object.entries(times).flatMap(([act, time]) => (act in WAITS || act in BUDGETS ? [] : time)));

/** The names that most customers share, from the whole one and from its last word. */
function commonNames(names: readonly string[]) {
  // Groups equal names and takes the largest group. Of "A B", "C B" and "C B" the whole names give
  // "C B", and their last words give "B".
  const mostFrequent = (all: readonly string[]) =>
    [...groupBy(all, (name) => name).values()].sort((a, b) => b.length - a.length)[0]?.[0] ?? "";
  return {
    "first and last name": mostFrequent(names),
    "last name": mostFrequent(names.map((name) => name.split(" ").at(-1) ?? "")),
  };
}

const ROUNDS = 5;
const FRAME_MS = 17;
const RESULTS = textOf("[data-slot=screen-body] > [aria-busy]");
/** Rows below the window follow in later frames, and must not be taken for the answer to the next key. */
const RESULTS_AT_REST = `new Promise((done) => {
  const look = (before, frames) => requestAnimationFrame(() => {
    const now = ${RESULTS};
    if (now !== before) look(now, 0);
    else if (frames < 4) look(now, frames + 1);
    else done();
  });
  look(undefined, 0);
})`;

async function measure(size: "small" | "large"): Promise<Record<string, number>> {
  const till = await startStockedTill(size);
  try {
    const cashier = await Cashier.signIn(till);
    const { t, page } = cashier;
    const { archive } = till.office;
    // By the end of a first sale, what is read once at the start has been read.
    const { storeId } = await cashier.takeOrder("retail");
    // Keeps to the store of the order just taken, the one this till sells for.
    const orders = archive.all("orders").filter((order) => order.storeId === storeId);
    const names = commonNames(archive.all("customers").map(({ name }) => name));
    const times: Record<string, number[]> = {};
    const time = async (act: string, key: string, watched: string) => {
      // Both waits lie outside the measured time. The first keeps late rows of the previous answer
      // from ending this measurement early, and the second lets this answer's own rows arrive. At
      // rest means the same text at five looks in a row, one in each frame.
      await page.evaluate(RESULTS_AT_REST);
      (times[act] ??= []).push(await timeKey(cashier, key, watched));
      await page.evaluate(RESULTS_AT_REST);
    };
    const chip = (name: string) => page.getByRole("button", { name, exact: true });
    // Pairs the name under which a time is kept with the label that finds the button on the page.
    const chips: (readonly [string, string])[] = [
      ...ORDER_STATUSES.map((status) => [status, orderStatusLabel(status, t)] as const),
      ...(["unpaid", "partially_paid", "paid"] as const).map(
        (status) => [status, paymentStatusLabel(status, t)] as const,
      ),
      ...(archive.all("brands")[0]?.enabledBusinessLines ?? []).map(
        (line) => [line, businessLineLabel(line, t)] as const,
      ),
    ];
    await page.evaluate(
      `window.tasks = []; new PerformanceObserver((seen) => tasks.push(...seen.getEntries().map((task) => task.duration))).observe({ type: "longtask" })`,
    );

    for (let round = 0; round < ROUNDS; round++) {
      // Spreads the rounds over the orders: with 100 of them, the indexes are 0, 20, 40, 60 and
      // 80.
      const order = orders[Math.floor((orders.length * round) / ROUNDS)];
      if (!order) throw new Error("The sample shop has no orders.");
      await cashier.press("F2");
      await cashier.type(formatOrderNumber(order));
      await time("scan", "Enter", textOf("[role=dialog] h3"));
      await cashier.reach(cashier.dialog.getByRole("link", { name: t.orderOpenTicket }));
      // Watched as true or false, so the time ends when a garment appears and not at a change in
      // its text.
      await time("summary", "Enter", `!!document.querySelector("li[id^=garment-]")`);
      await cashier.reach(page.getByRole("region", { name: t.orderTermsTitle }).getByRole("link"));
      await time("customer's record", "Enter", `!!document.querySelector("tbody")`);
      await cashier.reach(page.getByRole("link", { name: t.navOrders }).first());
      await time("no filter", "Enter", `!!document.querySelector("[aria-busy] tbody")`);
      for (const [act, name] of chips) {
        await chip(name).focus();
        await time(act, "Space", RESULTS);
        // The second Space takes the filter off again, so the next chip starts from the same list.
        // Its time is not kept, but timeKey also waits until the list has changed.
        await timeKey(cashier, "Space", RESULTS);
      }
      await cashier.use(cashier.button(t.ordersColumnTaken));
      await cashier.reach(chip(t.filterLastMonth));
      await time("days", "Enter", RESULTS);
      await cashier.reach(chip(t.filterClear).last());
      await timeKey(cashier, "Enter", RESULTS);
      await cashier.use(page.getByRole("combobox", { name: t.ordersFilterTakenBy }));
      await page.getByRole("option").last().focus();
      await time("taken by", "Enter", RESULTS);
      await cashier.reach(chip(t.filterClear).last());
      await timeKey(cashier, "Enter", RESULTS);
      for (const [act, term] of Object.entries({ customer: order.customerPhone, ...names })) {
        // In the small shop the last term can have found the same orders.
        await cashier.reach(page.getByRole("searchbox"));
        // Searches for nothing first, so that the term is sure to change the results. timeKey
        // fails when nothing has changed after 30 seconds.
        await cashier.press("Control+A", "Delete", "Enter");
        await page.evaluate(RESULTS_AT_REST);
        // Without a pause before Enter: soon after the last letter the search starts by itself.
        await cashier.type(term);
        (times[act] ??= []).push(await timeKey(cashier, "Enter", RESULTS));
      }
      // Taking the tasks out empties the list, so each round gives only its own longest task, or 0
      // if it had none. The figure returned is the median of these five.
      (times["longest task"] ??= []).push(await page.evaluate<number>("Math.max(0, ...tasks.splice(0))"));
    }
    return Object.fromEntries(Object.entries(times).map(([act, all]) => [act, Math.round(median(all))]));
  } finally {
    await till.stop();
  }
}

test("an order is found as fast in a large shop as in a small one", async () => {
  const small = await measure("small");
  const large = await measure("large");
  console.table(Object.fromEntries(Object.keys(large).map((act) => [act, { small: small[act], large: large[act] }])));
  for (const [act, what] of Object.entries(WAITS)) {
    recordWait(what, { small: small[act] ?? NaN, large: large[act] ?? NaN }, BUDGETS[act] ?? LIST_BUDGET);
  }
  recordWait("Orders: the slowest filter", { small: slowestFilter(small), large: slowestFilter(large) }, LIST_BUDGET);
  // For a filter, a small shop's median of 40 ms allows 1.5 * 40 + 2 * 17 = 94 ms. A median of 200
  // ms would allow 334, so there the budget of 300 holds. An act that the small shop never timed
  // counts as 0 and leaves only the two frames, 34 ms.
  const limitOf = (act: string) => {
    const budget = BUDGETS[act] ?? LIST_BUDGET;
    // Only a large shop has a name that a thousand customers share.
    if (act.endsWith("last name")) return budget;
    // A filter may read twice, and each answer waits for a frame.
    return Math.min(budget, 1.5 * (small[act] ?? 0) + 2 * FRAME_MS);
  };
  expect(Object.entries(large).filter(([act, time]) => time > limitOf(act))).toEqual([]);
}, 3_600_000);
