import type { Page } from "playwright-core";

/** How long, in milliseconds, the screen stood still at most while the work was done. */
export async function longestFrameGapDuring(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(WATCH_FRAMES);
  await work();
  await page.evaluate("new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))");
  return Math.round(await page.evaluate<number>("longestGap"));
}

const WATCH_FRAMES = `{
  globalThis.longestGap = 0;
  const watch = (last) => requestAnimationFrame((now) => {
    longestGap = Math.max(longestGap, now - last);
    watch(now);
  });
  watch(performance.now());
}`;
