/*
 * Types forty digits, one at a time, into the quantity of a garment and measures in the page how
 * long each takes to show with its new total. The listener and the test work in step: a key is
 * pressed only after the one before has been painted. The medians of a small and a large shop are
 * then held to a limit and to each other.
 */
import { expect, test } from "vitest";
import { openOrderAsManager, startGarment } from "../garment-page.ts";
import { startStockedTill } from "../stocked-till.ts";
import { recordWait } from "./waits.ts";

/** Records, for every key, the time to the next frame and the total in that frame. */
const WATCH = `globalThis.painted = [];
document.addEventListener("input", ({ timeStamp }) => requestAnimationFrame(() => {
  const total = document.querySelector("[data-slot=payable]").textContent;
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => painted.push({ total, ms: performance.now() - timeStamp });
  port2.postMessage(null);
}))`;

/**
 * The digits run from 2 to 9 and start again at 2, so neighbouring keys differ and each has to
 * change the total.
 */
const KEYS = Array.from({ length: 40 }, (_, index) => String(2 + (index % 8)));

async function medianKeyMs(size: "small" | "large"): Promise<number> {
  const till = await startStockedTill(size);
  try {
    const { page } = till;
    const t = await openOrderAsManager(till);
    await startGarment(page, "mens", t);
    await page.locator("[id^=garment-field-] [role=radio]").first().press("Space");
    const quantity = page.getByRole("textbox", { name: t.orderGarmentQuantity, exact: true });
    await page.evaluate(WATCH);
    for (const [index, key] of KEYS.entries()) {
      // With the old digit selected the key replaces it: 3 after 2 gives 3, not 23.
      await quantity.selectText();
      await page.keyboard.press(key);
      await expect.poll(() => page.evaluate("painted.length"), { timeout: 10_000 }).toBe(index + 1);
    }
    const painted = await page.evaluate<{ total: string; ms: number }[]>("painted");
    // A total equal to the one before means that the frame did not yet show the new one, so its
    // time would be worthless. The first key has nothing before it and passes.
    expect(painted.filter(({ total }, index) => total === painted[index - 1]?.total)).toEqual([]);
    const times = painted.map(({ ms }) => ms).sort((a, b) => a - b);
    // Of 40 sorted times this is index 20, the upper of the two in the middle.
    const median = times[times.length >> 1] ?? Infinity;
    console.log(`${size} shop: a key with its total ${median.toFixed(1)} ms, at worst ${times.at(-1)?.toFixed(1)} ms`);
    return median;
  } finally {
    await till.stop();
  }
}

test("a key in the garment form shows with the new total within 50 ms", async () => {
  const small = await medianKeyMs("small");
  const large = await medianKeyMs("large");
  recordWait("New order: a key in the garment form", { small, large }, 50);
  expect(large).toBeLessThan(50);
  expect(large / small).toBeLessThan(1.5);
});
