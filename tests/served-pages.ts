import { rmSync } from "node:fs";
import { type Browser, chromium } from "playwright-core";
import { preview } from "vite";
import { contentSecurityPolicy } from "#main/security/policy.ts";
import { findBrowser } from "#main/shell/chromium/find-browser.ts";

export interface ServedPages {
  readonly browser: Browser;
  /** Ends with a slash. */
  readonly baseUrl: string;
  /** Also removes the folder. */
  close(): Promise<void>;
}

/** Serves a folder of built pages under the till's content security policy, and starts a browser. */
export async function servePages(outDir: string): Promise<ServedPages> {
  const headers = { "Content-Security-Policy": contentSecurityPolicy([], null) };
  const server = await preview({
    configFile: false,
    logLevel: "error",
    build: { outDir },
    preview: { port: 0, headers },
  });
  // The features cost every window two processes for an address bar that nobody sees, and a pause before the first frame.
  const features = "WebUIOmniboxPopup,WebUIOmniboxAimPopup,PaintHolding";
  const browser = await chromium.launch({
    executablePath: findBrowser() ?? "",
    args: ["--no-sandbox", `--disable-features=${features}`],
  });
  return {
    browser,
    baseUrl: server.resolvedUrls?.local[0] ?? "",
    async close() {
      await browser.close();
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
  };
}
