/*
 * Measures opening, filtering and scanning on the shelf station and the trials list, once in a
 * small shop and once in a large one. Every act collects its times under its own name, and
 * `measure` reduces them to medians, with the filters of a screen merged into the slowest. The
 * test then holds the large shop to a fixed limit and to the small shop's figure.
 */
import { expect, test } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, textOf, timeKey } from "./keys.ts";
import { goHome, inNewSessions } from "./sessions.ts";
import { recordWait } from "./waits.ts";

const OPEN_LIMIT = 300;
const SCAN_LIMIT = 150;
const ROUNDS = 7;
const FRAME_MS = 17;

const LANES_SHOWN = `!!document.querySelector("[aria-busy=false] #shelf-lane-on-shelf")`;
/**
 * The address is checked too, because the shelf screen has a part marked with `aria-busy` in the
 * same place.
 */
const TRIALS_SHOWN = `location.href.includes("/trials") && !!document.querySelector("[data-slot=screen-body] > [aria-busy=false]")`;
const RESULTS = textOf("[data-slot=screen-body] > [aria-busy]");
const BODY = textOf("[data-slot=screen-body]");

type Times = Record<string, number>;

async function measure(size: "small" | "large"): Promise<Times> {
  const till = await startStockedTill(size);
  try {
    const cashier = await Cashier.signIn(till);
    const { t, page } = cashier;
    const { archive } = till.office;
    const shelved = archive.all("order_details").filter(({ shelfId }) => shelfId);
    const lines = archive.all("brands")[0]?.enabledBusinessLines ?? [];
    const times: Record<string, number[]> = {};
    const time = async (act: string, key: string, watched: string) =>
      (times[act] ??= []).push(await timeKey(cashier, key, watched));
    const named = (name: string) => page.getByRole("button", { name, exact: true });
    const link = (name: string) => page.getByRole("link", { name, exact: true }).first();

    /** Waits for the rows that are added frame by frame. */
    const settle = () =>
      page.evaluate(`new Promise((done) => {
        let last;
        const look = () => (last === ${BODY} ? done() : ((last = ${BODY}), setTimeout(look, 150)));
        look();
      })`);

    // Times only switching the filter on. The second Space switches it off again, so that the next
    // filter starts from the full list, and settling in between keeps late rows out of the next
    // time.
    async function timeFilter(act: string, name: string, watched: string) {
      await named(name).focus();
      await time(act, "Space", watched);
      await settle();
      await cashier.press("Space");
      await settle();
    }

    // Kept under a name of its own, since the openings in the rounds below come after the screen
    // has been open once.
    await inNewSessions(cashier, () => time("Shelves: first opening", "F4", LANES_SHOWN));
    await goHome(cashier);
    for (let round = 0; round < ROUNDS; round++) {
      // Spreads the rounds over all shelved garments: with 70 of them, round 3 takes index 70 × 3
      // / 7 = 30. An empty list gives undefined and ends in the error below.
      const garment = shelved[Math.floor((shelved.length * round) / ROUNDS)];
      const order = archive.get("orders", garment?.orderId ?? "");
      if (!garment || !order) throw new Error("The sample shop has nothing on its shelves.");
      const ticket = formatOrderNumber({ ...order, detailNumber: garment.detailNumber });
      const bin = archive.get("shelves", garment.shelfId ?? "")?.label;

      await time("Shelves: open", "F4", LANES_SHOWN);
      await settle();
      for (const line of lines) await timeFilter(`Shelves: filter ${line}`, businessLineLabel(line, t), RESULTS);
      await timeFilter("Shelves: filter overdue", t.shelvesOverdue, RESULTS);
      await timeFilter("Shelves: filter bin", `${t.shelvesRackShowBin} ${bin}`, textOf("#shelf-lane-on-shelf tbody"));
      await cashier.enter(page.getByRole("searchbox"), ticket);
      await time("Shelves: scan a ticket", "Enter", RESULTS);
      // Confirms, outside the timing, that the scan found this very garment.
      await cashier.button(`${t.shelvesHandOver} ${ticket}`).waitFor();

      await cashier.reach(link(t.navTrials));
      await time("Trials: open", "Enter", TRIALS_SHOWN);
      await settle();
      await timeFilter("Trials: filter state", t.trialsNotBack, BODY);
      await cashier.enter(page.getByRole("searchbox"), ticket);
      await time(
        "Trials: scan a ticket",
        "Enter",
        `document.body.textContent.includes(${JSON.stringify(t.orderOpenTicket)})`,
      );
    }
    return slowestFilters(Object.entries(times).map(([act, all]) => [act, Math.round(median(all))]));
  } finally {
    await till.stop();
  }
}

/**
 * Turns `Shelves: filter overdue` into `Shelves: slowest filter` and keeps the highest median
 * under that name. Names without a filter pass through unchanged.
 */
function slowestFilters(medians: readonly (readonly [string, number])[]): Times {
  const times: Times = {};
  for (const [act, time] of medians) {
    const name = act.replace(/filter .*/, "slowest filter");
    times[name] = Math.max(times[name] ?? 0, time);
  }
  return times;
}

test("the shelf station and the trials list are as fast in a large shop as in a small one", async () => {
  const small = await measure("small");
  const large = await measure("large");
  console.log({ small, large });
  const tooSlow = Object.entries(large).filter(([act, time]) => {
    const base = small[act] ?? 0;
    const limit = act.includes("scan") ? SCAN_LIMIT : OPEN_LIMIT;
    // Recorded inside the filter so that acts within their limit are reported as well.
    recordWait(act, { small: base, large: time }, limit);
    // The extra frame keeps very short times from failing on rounding to a frame. A small shop's
    // 100 ms allows min(300, 150 + 17) = 167 ms for an opening, while 250 ms would allow 392 and
    // is capped at 300.
    return time > Math.min(limit, 1.5 * base + FRAME_MS);
  });
  expect(tooSlow).toEqual([]);
}, 3_600_000);
