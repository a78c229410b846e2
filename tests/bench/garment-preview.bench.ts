/*
 * Measures whether the pattern sheet beside the garment form slows typing in the form. In each
 * shop it logs how long the sheet takes to appear, then types the same strip codes in three
 * rounds, once with the sheet and once without. The median key beside the sheet must stay under a
 * limit and within a frame of the median without it.
 */
import { expect, test } from "vitest";
import { Cashier } from "../cashier.ts";
import { startEmbroideredGarment } from "../preview-page.ts";
import { startStockedTill } from "../stocked-till.ts";
import { recordWait } from "./waits.ts";

/** Records, for every key, the time to the next frame. */
const WATCH = `globalThis.painted = [];
document.addEventListener("input", ({ timeStamp }) => requestAnimationFrame(() => {
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => painted.push(performance.now() - timeStamp);
  port2.postMessage(null);
}))`;

const WATCH_LONG_TASKS = `globalThis.longTasks = [];
new PerformanceObserver((list) => longTasks.push(...list.getEntries().map(({ duration }) => duration))).observe({ type: "longtask" })`;

/** The last two are the strips with the most points. */
const CODES = ["101", "104", "107", "109", "110"];

const FRAME_MS = 17;

/**
 * Gives the value at a share of the sorted times: of 45 times, 0.5 gives index 22 and 1 gives
 * index 44, the slowest. An empty list gives Infinity, which fails the limits below.
 */
const at = (times: readonly number[], share: number) =>
  times.toSorted((a, b) => a - b)[Math.floor((times.length - 1) * share)] ?? Infinity;

test.each(["small", "large"] as const)("%s shop: the sheet beside the form delays no key", async (size) => {
  const till = await startStockedTill(size);
  try {
    const { page } = till;
    const cashier = await Cashier.signIn(till);
    const { stripBox, drawnSheet } = await startEmbroideredGarment(cashier);
    await drawnSheet.waitFor();

    const togglePane = (name: string) => cashier.use(cashier.button(name));
    const showSheet = async () => {
      await togglePane(cashier.t.previewShowAction);
      await page.getByRole("button", { name: cashier.t.tappeViewSet, exact: true }).press("Enter");
      await drawnSheet.waitFor();
    };

    await togglePane(cashier.t.previewHideAction);
    // Installed while the sheet is hidden, so the list covers only its showing.
    await page.evaluate(WATCH_LONG_TASKS);
    const shownAt = performance.now();
    await showSheet();
    const longTasks = await page.evaluate<number[]>("longTasks");
    console.log(
      `${size} shop: the first sheet after ${Math.round(performance.now() - shownAt)} ms, long tasks: ${longTasks.join(", ") || "none"}`,
    );

    await page.evaluate(WATCH);
    const typeCodes = async () => {
      for (const code of CODES) {
        await stripBox.selectText();
        await page.keyboard.type(code, { delay: 80 });
      }
      // Taking the times out of the page's list empties it, so each turn returns only its own
      // keys.
      return page.evaluate<number[]>("painted.splice(0)");
    };
    // In turns, so that both see the same load on the machine.
    const beside: number[] = [];
    const alone: number[] = [];
    for (let round = 0; round < 3; round++) {
      beside.push(...(await typeCodes()));
      await togglePane(cashier.t.previewHideAction);
      alone.push(...(await typeCodes()));
      // The next round begins with the sheet shown, so this one has to end that way.
      await showSheet();
    }
    const summary = (times: readonly number[]) =>
      `${at(times, 0.5).toFixed(1)} ms, at worst ${at(times, 1).toFixed(1)} ms`;
    console.log(`${size} shop: a key beside the sheet ${summary(beside)}; without it ${summary(alone)}`);
    recordWait("New order: a key beside the pattern sheet", { [size]: at(beside, 0.5) }, 50);
    expect(at(beside, 0.5)).toBeLessThan(50);
    // Medians of 30 ms beside the sheet and 10 ms alone pass the limit of 50 but fail here, as the
    // sheet then costs 20 ms.
    expect(at(beside, 0.5) - at(alone, 0.5)).toBeLessThan(FRAME_MS);
  } finally {
    await till.stop();
  }
});
