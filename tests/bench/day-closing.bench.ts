/*
 * Opens the day closing seven times from the home screen, in a small and a large shop, and checks
 * the median wait until both the day's figures and the history have a table row. The clock runs
 * inside the page, so the round trip to the test process is not counted.
 */
import { expect, test } from "vitest";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median } from "./keys.ts";
import { recordWait } from "./waits.ts";

const TIME_TO_FIGURES_AND_HISTORY = `new Promise((done) => {
  const startedAt = performance.now();
  document.querySelector("nav a[href$='/day-closing']").click();
  const isShown = () => ["[data-slot=day]", "#closing-history"].every((part) => document.querySelector(part + " tbody tr"));
  const look = () => isShown() ? done(performance.now() - startedAt) : requestAnimationFrame(look);
  look();
})`;

test.each(["small", "large"] as const)(
  "%s shop: the day closing shows its figures within 300 ms",
  async (size) => {
    const till = await startStockedTill(size);
    try {
      const { page, t } = await Cashier.signIn(till, "store_manager");
      const times: number[] = [];
      for (let visit = 0; visit < 7; visit++) {
        await page.locator("nav a").filter({ hasText: t.navHome }).click();
        // The history must be gone first: rows left from the last visit would satisfy the first
        // look and give a time near 0.
        await page.locator("#closing-history").waitFor({ state: "detached" });
        times.push(Math.round(await page.evaluate<number>(TIME_TO_FIGURES_AND_HISTORY)));
      }
      console.log(`from the click to figures and history: ${times.join(", ")} ms`);
      recordWait("Day closing: opens", { [size]: median(times) }, 300);
      expect(median(times)).toBeLessThan(300);
    } finally {
      await till.stop();
    }
  },
  1_200_000,
);
