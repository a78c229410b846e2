import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import tailwindcss from "@tailwindcss/vite";
import { chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import { contentSecurityPolicy } from "#main/security/policy.ts";
import { findBrowser } from "#main/shell/chromium/find-browser.ts";

export interface GalleryPage {
  readonly page: Page;
  /** Every error that the page logged or threw. */
  readonly complaints: string[];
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
  const headers = { "Content-Security-Policy": contentSecurityPolicy([], null) };
  const server = await preview({
    configFile: false,
    logLevel: "error",
    build: { outDir },
    preview: { port: 0, headers },
  });
  const browser = await chromium.launch({ executablePath: findBrowser() ?? "", args: ["--no-sandbox"] });
  const page = await browser.newPage({ viewport: { width: 1366, height: 768 } });
  const complaints: string[] = [];
  page.on("console", (message) => message.type() === "error" && complaints.push(message.text()));
  page.on("pageerror", (error) => complaints.push(error.message));
  return {
    page,
    complaints,
    async open(query) {
      await page.goto(`${server.resolvedUrls?.local[0]}${htmlFile}?${query}`);
    },
    async close() {
      await browser.close();
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
  };
}
