import { expect, test } from "vitest";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, textOf, timeKey } from "./keys.ts";
import { recordWait } from "./waits.ts";

const BALANCES = "#payouts-balances tbody tr";
const NEWEST_PAYOUT = "#payouts-history tbody tr";

const timeToOpen = (link: string, parts: readonly string[]) => `new Promise((done) => {
  const startedAt = performance.now();
  document.querySelector(${JSON.stringify(link)}).click();
  const isShown = () => ${JSON.stringify(parts)}.every((part) => document.querySelector(part));
  const look = () => isShown() ? setTimeout(() => done(Math.round(performance.now() - startedAt))) : requestAnimationFrame(look);
  look();
})`;

test.each(["small", "large"] as const)(
  "%s shop: the payouts and an artisan's record open within 500 ms, and a payout shows within 100 ms",
  async (size) => {
    const till = await startStockedTill(size);
    try {
      const manager = await Cashier.signIn(till, "store_manager");
      const { page, t, dialog } = manager;
      const openPayouts = () => page.evaluate<number>(timeToOpen("nav a[href$='/payouts']", [BALANCES, NEWEST_PAYOUT]));
      const openRecord = () =>
        page.evaluate<number>(
          timeToOpen(`${BALANCES} a`, ["[data-slot=owed] [dir=ltr]", "[data-slot=spells] tbody tr"]),
        );

      // The worst case: nothing has been read in the background yet. It happens once each time the program starts.
      const atOnce = await openPayouts();
      const times = { record: [] as number[], payouts: [] as number[], payout: [] as number[] };
      for (let visit = 0; visit < 7; visit++) {
        times.record.push(await openRecord());
        times.payouts.push(await openPayouts());
      }
      for (let payout = 0; payout < 7; payout++) {
        await manager.use(page.locator(BALANCES).first().getByText(t.payoutsPay, { exact: true }));
        await manager.enter(dialog.locator("#payout-amount"), "1");
        await page.evaluate(
          "Promise.allSettled(document.getAnimations().map(({ finished }) => finished)).then(() => {})",
        );
        times.payout.push(Math.round(await timeKey(manager, "Enter", textOf(NEWEST_PAYOUT))));
        await dialog.waitFor({ state: "detached" });
      }

      console.log(`straight after signing in: ${atOnce} ms; then`, times);
      recordWait("Payouts: opens straight after the program's first sign-in", { [size]: atOnce }, 500);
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
