import { join } from "node:path";
import type { Page } from "playwright-core";
import { rolldown } from "rolldown";
import { SCALED_WINDOW } from "../running-till.ts";

const bundle = await rolldown({ input: join(import.meta.dirname, "../pages/layout-faults.ts"), platform: "browser" });
const { output } = await bundle.generate({ format: "iife", name: "layout" });

/** The smallest window that the till allows, and that of a laptop whose display is scaled up. */
export const SMALL_WINDOWS = [{ width: 1024, height: 720 }, SCALED_WINDOW];

export const findLayoutFaults = (page: Page): Promise<string[]> =>
  page.evaluate(`{ ${output[0].code}; layout.findLayoutFaults() }`);

/** Changes the route without a reload, also from a page that would ask about what is typed there. */
export async function goTo(page: Page, path: string): Promise<void> {
  await page.evaluate(`{
    history.pushState(null, "", ${JSON.stringify(path)});
    dispatchEvent(new PopStateEvent("popstate"));
  }`);
  await waitUntilStill(page);
}

/** Waits until nothing is loading or moving and the page has stopped changing, or for ten seconds. */
export async function waitUntilStill(page: Page): Promise<void> {
  await page.evaluate(`(async () => {
    const ends = ({ effect }) => effect?.getComputedTiming().endTime !== Infinity;
    const isMoving = () => document.getAnimations().some((one) => one.playState === "running" && ends(one));
    const deadline = Date.now() + 10_000;
    let before;
    while (Date.now() < deadline) {
      await new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve), 250));
      const now = document.body.innerHTML;
      const isLoading = document.querySelector("[aria-busy=true], [data-slot=skeleton], p.late") !== null;
      if (now === before && !isLoading && !isMoving()) return;
      before = now;
    }
  })()`);
}

/** Switches the theme directly in the page, because going to the settings screen would close the scene. */
export async function paintIn(page: Page, theme: "light" | "dark"): Promise<void> {
  // Otherwise a picture catches the colours on their way.
  await page.emulateMedia({ reducedMotion: "reduce" });
  await page.evaluate(`{
    const root = document.documentElement;
    root.classList.remove("light", "dark");
    root.classList.add("${theme}");
    root.style.colorScheme = "${theme}";
    for (const host of document.querySelectorAll("[data-owns-keys]"))
      host.shadowRoot?.querySelector(".tp")?.setAttribute("data-theme", "${theme}");
  }`);
}

/** Scrolls the largest scrolling area of the dialog or the screen by its height. Returns whether it moved much. */
export function scrollOn(page: Page): Promise<boolean> {
  return page.evaluate(`{
    const root = [...document.querySelectorAll("[role=dialog], [role=alertdialog]")].at(-1) ?? document.body;
    const [area] = [root, ...root.querySelectorAll("*")]
      .filter((one) => one.scrollHeight > one.clientHeight + 60 && getComputedStyle(one).overflowY === "auto")
      .sort((one, other) => other.clientWidth - one.clientWidth);
    const before = area?.scrollTop;
    area?.scrollBy({ top: area.clientHeight - 40, behavior: "instant" });
    area !== undefined && area.scrollTop > before + 60;
  }`);
}

export const scrollBack = (page: Page): Promise<void> =>
  page.evaluate(`for (const one of document.querySelectorAll("*")) if (one.scrollTop > 0) one.scrollTop = 0;`);
