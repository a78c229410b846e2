import { expect, test } from "vitest";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";

const TIME_TO_FIGURES_AND_HISTORY = `new Promise((done) => {
  const startedAt = performance.now();
  document.querySelector("nav a[href$='/day-closing']").click();
  const isShown = () => ["[data-slot=day]", "#closing-history"].every((part) => document.querySelector(part + " tbody tr"));
  const look = () => isShown() ? done(performance.now() - startedAt) : requestAnimationFrame(look);
  look();
})`;

test("the day closing of the large shop shows its figures and its history within 300 ms", async () => {
  const till = await startStockedTill("large");
  try {
    const { page, t } = await Cashier.signIn(till, "store_manager");
    const times: number[] = [];
    for (let visit = 0; visit < 7; visit++) {
      await page.locator("nav a").filter({ hasText: t.navHome }).click();
      await page.locator("#closing-history").waitFor({ state: "detached" });
      times.push(Math.round(await page.evaluate<number>(TIME_TO_FIGURES_AND_HISTORY)));
    }
    console.log(`from the click to figures and history: ${times.join(", ")} ms`);
    expect(times.toSorted((a, b) => a - b)[3]).toBeLessThan(300);
  } finally {
    await till.stop();
  }
}, 1_200_000);
