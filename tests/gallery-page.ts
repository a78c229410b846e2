import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import type { Page } from "playwright-core";
import { build } from "vite";
import { PATIENCE_MS } from "./patience.ts";
import { servePages } from "./served-pages.ts";

export interface GalleryPage {
  readonly page: Page;
  /** Every error that the page logged or threw. */
  readonly pageErrors: string[];
  open(query: string): Promise<void>;
  close(): Promise<void>;
}

/** Builds one page of the development gallery, serves it under the policy of the till's pages, and starts a browser. */
export async function startGallery(htmlFile: string): Promise<GalleryPage> {
  const outDir = mkdtempSync(join(tmpdir(), "till-gallery-"));
  await build({
    configFile: false, // the till's own pages are not wanted here
    root: "src",
    logLevel: "error",
    plugins: [tailwindcss()],
    worker: { format: "es" },
    build: { outDir, assetsInlineLimit: 0, rolldownOptions: { input: `src/${htmlFile}` } },
  });
  const served = await servePages(outDir);
  const page = await served.browser.newPage({ viewport: { width: 1366, height: 768 } });
  page.setDefaultTimeout(PATIENCE_MS);
  const pageErrors: string[] = [];
  page.on("console", (message) => message.type() === "error" && pageErrors.push(message.text()));
  page.on("pageerror", (error) => pageErrors.push(error.message));
  return {
    page,
    pageErrors,
    async open(query) {
      await page.goto(`${served.baseUrl}${htmlFile}?${query}`);
    },
    close: () => served.close(),
  };
}
