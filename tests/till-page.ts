import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import { type Browser, chromium, type Page } from "playwright-core";
import { build, preview, type PreviewServer } from "vite";
import { vi } from "vitest";
import { contentSecurityPolicy } from "#main/security/policy.ts";
import { findBrowser } from "#main/shell/chromium/find-browser.ts";

/** What `tests/pages/till.ts` reads from its address. */
export interface TillOptions {
  readonly lang?: string;
  readonly customers?: number;
}

/**
 * The till's own application in a browser, over a stand-in for the host and a database of its own for every page. For
 * what a person sees and does on one screen family; what crosses to the host or to head office is tested elsewhere.
 */
export class TillPages {
  readonly #folder: string;
  readonly #server: PreviewServer;
  readonly #browser: Browser;

  private constructor(folder: string, server: PreviewServer, browser: Browser) {
    this.#folder = folder;
    this.#server = server;
    this.#browser = browser;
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
    const headers = { "Content-Security-Policy": contentSecurityPolicy([], null) };
    const server = await preview({
      configFile: false,
      logLevel: "error",
      build: { outDir },
      preview: { port: 0, headers },
    });
    const browser = await chromium.launch({ executablePath: findBrowser() ?? "", args: ["--no-sandbox"] });
    return new TillPages(outDir, server, browser);
  }

  /** Somebody is signed in, and the home screen is shown. */
  async open({ lang = "fa", customers = 0 }: TillOptions = {}): Promise<Page> {
    const context = await this.#browser.newContext({ viewport: { width: 1366, height: 768 } });
    const page = await context.newPage();
    await page.goto(`${this.#server.resolvedUrls?.local[0]}till.html?lang=${lang}&customers=${customers}`);
    await page.locator("nav a").first().waitFor();
    return page;
  }

  async close(): Promise<void> {
    await this.#browser.close();
    await this.#server.close();
    rmSync(this.#folder, { recursive: true, force: true });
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
