import { join } from "node:path";
import type { Page } from "playwright-core";
import { rolldown } from "rolldown";
import type { Control, Point, StrangerInPage, View } from "./view.ts";

const bundle = await rolldown({ input: join(import.meta.dirname, "../pages/stranger.ts"), platform: "browser" });
const SCRIPT = (await bundle.generate({ format: "iife" })).output[0].code;

const FROZEN = new Error("The page has not answered for two minutes.");

function unlessFrozen<Result>(answer: Promise<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(FROZEN), 120_000);
    void answer.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** Calls the stranger's script in the page, and puts it there first if the page is new. */
async function call<Name extends keyof StrangerInPage>(
  page: Page,
  name: Name,
  ...args: Parameters<StrangerInPage[Name]>
): Promise<Awaited<ReturnType<StrangerInPage[Name]>>> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await unlessFrozen(page.evaluate<never>(`stranger.${name}(...${JSON.stringify(args)})`));
    } catch (error) {
      if (attempt === 5 || error === FROZEN) throw error;
      // The page may be reloading. The next attempt will show whether it was.
      await page
        .waitForLoadState()
        .then(() => page.evaluate(SCRIPT))
        .catch(() => {});
    }
  }
}

export const look = (page: Page): Promise<View> => call(page, "look");
export const go = (page: Page, path: string): Promise<void> => call(page, "go", path);
export const tap = (page: Page, { index }: Control): Promise<boolean> => call(page, "tap", index);
export const audit = (page: Page): Promise<readonly string[]> => call(page, "audit");
export const aim = (page: Page, { index }: Control, across = 0.5, down = 0.5): Promise<Point | undefined> =>
  call(page, "aim", index, across, down);
