/*
 * Measures how long the payouts screen, an artisan's record and a new payout take to show, in a
 * small and a large shop. The first test starts a new till for each figure, because a program has
 * only one first sign-in. The second keeps one till signed in and takes medians of seven visits.
 * Openings are timed by an expression that runs in the page, so messages between test and browser
 * don't count.
 */
import { expect, test } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { Cashier, personWith } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, textOf, timeKey } from "./keys.ts";
import { recordWait } from "./waits.ts";

const PAYOUTS_LINK = "nav a[href$='/payouts']";
const BALANCES = "#payouts-balances tbody tr";
const NEWEST_PAYOUT = "#payouts-history tbody tr";

/**
 * Builds the source of a promise, with the selectors quoted by JSON.stringify because they contain
 * quotes themselves. The parts are looked for right after the click and then once per frame. The
 * final setTimeout ends the time in a later task, so that work still queued in that frame can
 * count. If a part never appears, the promise stays pending until the test times out.
 */
const timeToOpen = (link: string, parts: readonly string[]) => `new Promise((done) => {
  const startedAt = performance.now();
  document.querySelector(${JSON.stringify(link)}).click();
  const isShown = () => ${JSON.stringify(parts)}.every((part) => document.querySelector(part));
  const look = () => isShown() ? setTimeout(() => done(Math.round(performance.now() - startedAt))) : requestAnimationFrame(look);
  look();
})`;

/**
 * Signs in and opens the payouts, all within the page: head office runs in this process and holds it up for seconds,
 * which would give the till that much time to prepare.
 */
async function timeFirstOpening(size: "small" | "large", pace: { keyMs: number; menuMs: number }): Promise<number> {
  const till = await startStockedTill(size);
  try {
    // Ordered like the form's inputs, since the index of each text picks the input it goes into.
    const texts = [personWith(till, "store_manager").username, STAFF_PASSWORD];
    // Pauses after each letter and once more after each field: at 200 ms a key, a name of eight
    // letters takes 9 × 200 = 1,800 ms. With both paces at 0, the link is clicked as soon as it is
    // found.
    return await till.page.evaluate<number>(`(async () => {
      const pause = (ms) => new Promise((done) => setTimeout(done, ms));
      for (const [at, text] of ${JSON.stringify(texts)}.entries()) {
        document.querySelectorAll("form input")[at].focus();
        for (const letter of text) {
          document.execCommand("insertText", false, letter);
          await pause(${pace.keyMs});
        }
        await pause(${pace.keyMs});
      }
      document.querySelector("form").requestSubmit();
      while (!document.querySelector(${JSON.stringify(PAYOUTS_LINK)})) await new Promise(requestAnimationFrame);
      await pause(${pace.menuMs});
      return ${timeToOpen(PAYOUTS_LINK, [BALANCES, NEWEST_PAYOUT])};
    })()`);
  } finally {
    await till.stop();
  }
}

test.each(["small", "large"] as const)(
  "%s shop: the payouts open within 500 ms after the program's first sign-in, at a quick person's pace",
  async (size) => {
    const byPerson = await timeFirstOpening(size, { keyMs: 200, menuMs: 1000 });
    // Nothing has been read in the background yet, so this is the time of reading every spell.
    const unprepared = await timeFirstOpening(size, { keyMs: 0, menuMs: 0 });
    console.log(`after the first sign-in: ${byPerson} ms by a person, ${unprepared} ms without any pause`);
    recordWait("Payouts: opens a second after the program's first sign-in", { [size]: byPerson }, 500);
    recordWait("Payouts: opens before anything was read in the background", { [size]: unprepared }, 500);
    // Only the pace of a person has to pass here; the figure without pauses is printed and
    // recorded.
    expect(byPerson).toBeLessThan(500);
  },
  1_200_000,
);

test.each(["small", "large"] as const)(
  "%s shop: the payouts and an artisan's record open within 500 ms, and a payout shows within 100 ms",
  async (size) => {
    const till = await startStockedTill(size);
    try {
      const manager = await Cashier.signIn(till, "store_manager");
      const { page, t, dialog } = manager;
      const openPayouts = () => page.evaluate<number>(timeToOpen(PAYOUTS_LINK, [BALANCES, NEWEST_PAYOUT]));
      const openRecord = () =>
        page.evaluate<number>(
          timeToOpen(`${BALANCES} a`, ["[data-slot=owed] [dir=ltr]", "[data-slot=spells] tbody tr"]),
        );

      // Not timed: it keeps the first opening out of the medians and puts the balances on screen,
      // whose first link `openRecord` clicks. Each later visit ends on the payouts again for the
      // same reason.
      await openPayouts();
      const times = { record: [] as number[], payouts: [] as number[], payout: [] as number[] };
      for (let visit = 0; visit < 7; visit++) {
        times.record.push(await openRecord());
        times.payouts.push(await openPayouts());
      }
      for (let payout = 0; payout < 7; payout++) {
        await manager.use(page.locator(BALANCES).first().getByText(t.payoutsPay, { exact: true }));
        await manager.enter(dialog.locator("#payout-amount"), "1");
        // Lets running animations end before the key is timed. A cancelled animation rejects its
        // `finished` promise, which allSettled tolerates, and the empty `then` keeps animation
        // objects out of the result.
        await page.evaluate(
          "Promise.allSettled(document.getAnimations().map(({ finished }) => finished)).then(() => {})",
        );
        times.payout.push(Math.round(await timeKey(manager, "Enter", textOf(NEWEST_PAYOUT))));
        // The next round clicks a button on the screen beneath, so the dialog has to be gone
        // first.
        await dialog.waitFor({ state: "detached" });
      }

      console.log(times);
      recordWait("Payouts: opens", { [size]: median(times.payouts) }, 500);
      recordWait("Payouts: a new payout shows", { [size]: median(times.payout) }, 100);
      recordWait("Artisan's record: opens", { [size]: median(times.record) }, 500);
      expect(median(times.payouts)).toBeLessThan(500);
      expect(median(times.record)).toBeLessThan(500);
      expect(median(times.payout)).toBeLessThan(100);
    } finally {
      await till.stop();
    }
  },
  1_200_000,
);
