import type { Page } from "playwright-core";
import { tabTo, type TillPages } from "./till-page.ts";

export async function openList(page: Page): Promise<void> {
  await tabTo(page, "nav a[href='/customers']");
  await page.keyboard.press("Enter");
  await page.locator("input[type=search]:focus").waitFor();
}

/** Opens the list of thirty thousand customers, once the till has read them. */
export async function openListOfThousands(till: TillPages): Promise<Page> {
  const page = await till.open({ customers: 30_000 });
  await openList(page);
  await page.keyboard.type("0");
  await page.locator("li a:has(b)").first().waitFor();
  return page;
}

interface Painted {
  readonly typed: string;
  /** From the key press to the painted frame. */
  readonly ms: number;
  readonly names: readonly string[];
}

/** Types at speed, and returns what the window showed in the first frame after each letter. */
export async function typeAndWatch(page: Page, text: string): Promise<readonly Painted[]> {
  await page.evaluate(`(() => {
    globalThis.painted = [];
    globalThis.watch = ({ target, timeStamp }) => requestAnimationFrame(() => {
      const names = [...document.querySelectorAll("li a bdi")].map((name) => name.textContent);
      const shown = { typed: target.value, names };
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => painted.push({ ...shown, ms: performance.now() - timeStamp });
      port2.postMessage(null);
    });
    document.addEventListener("input", watch);
  })()`);
  await page.keyboard.press("Control+A");
  await page.keyboard.type(text, { delay: 30 });
  return page.evaluate<Painted[]>(`new Promise((resolve) => {
    const look = () => {
      if (painted.length < ${text.length}) return requestAnimationFrame(look);
      document.removeEventListener("input", watch);
      resolve(painted);
    };
    look();
  })`);
}
