import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import type { Page } from "playwright-core";
import { build } from "vite";
import { vi } from "vitest";
import { PATIENCE_MS } from "./patience.ts";
import { type ServedPages, servePages } from "./served-pages.ts";

/** What `tests/pages/till.ts` reads from its address. */
interface TillOptions {
  readonly lang?: string;
  readonly customers?: number;
}

/**
 * The till's own application in a browser, over a stand-in for the host and a database of its own for every page. For
 * what a person sees and does on one screen family; what crosses to the host or to head office is tested elsewhere.
 */
export class TillPages {
  readonly #served: ServedPages;

  private constructor(served: ServedPages) {
    this.#served = served;
  }

  static async serve(): Promise<TillPages> {
    const outDir = mkdtempSync(join(tmpdir(), "till-pages-"));
    vi.stubEnv("NODE_ENV", "production"); // or React would be the slow one for developers
    await build({
      configFile: false, // the till's own pages are not wanted here
      root: "tests/pages",
      logLevel: "error",
      plugins: [tailwindcss()],
      build: { outDir, assetsInlineLimit: 0, target: "chrome120", rolldownOptions: { input: "tests/pages/till.html" } },
    });
    vi.unstubAllEnvs();
    return new TillPages(await servePages(outDir));
  }

  /** Somebody is signed in, and the home screen is shown. */
  async open({ lang = "fa", customers = 0 }: TillOptions = {}): Promise<Page> {
    const context = await this.#served.browser.newContext({ viewport: { width: 1366, height: 768 } });
    context.setDefaultTimeout(PATIENCE_MS);
    const page = await context.newPage();
    await page.goto(`${this.#served.baseUrl}till.html?lang=${lang}&customers=${customers}`);
    await page.locator("nav a").first().waitFor();
    return page;
  }

  close(): Promise<void> {
    return this.#served.close();
  }
}

/** Presses Tab until the wanted control has the focus. */
export async function tabTo(page: Page, selector: string): Promise<void> {
  for (let presses = 0; presses < 40; presses++) {
    if (await page.evaluate<boolean>(`document.activeElement.matches(${JSON.stringify(selector)})`)) return;
    await page.keyboard.press("Tab");
  }
  throw new Error(`The tab key leads to no ${selector}.`);
}
