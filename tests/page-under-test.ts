import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { rolldown } from "rolldown";
import { findBrowser } from "#main/shell/chromium/find-browser.ts";
import { PATIENCE_MS } from "./patience.ts";

/** A script of `tests/pages`, alone in a page of its own, in a browser that can be killed and started again. */
export class PageUnderTest {
  readonly #folder = mkdtempSync(join(tmpdir(), "till-store-"));
  readonly #server: Server;
  #browser: ChildProcess | undefined;

  private constructor(server: Server) {
    this.#server = server;
  }

  static async serve(script: string): Promise<PageUnderTest> {
    const bundle = await rolldown({ input: script, platform: "browser", logLevel: "warn" });
    const { output } = await bundle.generate({ format: "es", codeSplitting: false });
    const server = createServer(({ url }, response) => {
      const isScript = url === "/script.js";
      response.setHeader("content-type", isScript ? "text/javascript" : "text/html");
      response.end(isScript ? output[0].code : '<!doctype html><script type="module" src="/script.js"></script>');
    });
    await new Promise<void>((resolve) => server.listen(0, "localhost", resolve));
    return new PageUnderTest(server);
  }

  /** A page of a browser that was just started; what earlier ones stored is there. `origin` tells stores apart. */
  async open(origin = "localhost"): Promise<Page> {
    this.#browser = spawn(
      findBrowser() ?? "",
      ["--headless=new", "--no-sandbox", "--remote-debugging-port=0", `--user-data-dir=${this.#folder}`, "about:blank"],
      // A group of its own, so that all its processes can be killed at once.
      { detached: true, stdio: ["ignore", "ignore", "pipe"] },
    );
    const browser = await chromium.connectOverCDP(await debuggingAddress(this.#browser));
    const page = await (browser.contexts()[0] ?? (await browser.newContext())).newPage();
    page.setDefaultTimeout(PATIENCE_MS);
    await page.goto(`http://${origin}:${(this.#server.address() as AddressInfo).port}/`);
    return page;
  }

  /** Kills the browser, as a power cut would. */
  async kill(): Promise<void> {
    const browser = this.#browser;
    this.#browser = undefined;
    if (browser?.pid === undefined) return;
    const ended = new Promise((resolve) => browser.once("exit", resolve));
    process.kill(-browser.pid, "SIGKILL");
    await ended;
  }

  async close(): Promise<void> {
    await this.kill();
    this.#server.close();
    rmSync(this.#folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

const debuggingAddress = (browser: ChildProcess): Promise<string> =>
  new Promise((resolve, reject) => {
    let output = "";
    browser.once("exit", () => reject(new Error(`The browser did not start: ${output}`)));
    browser.stderr?.on("data", (text: Buffer) => {
      output += text.toString();
      const address = /DevTools listening on (ws:\S+)/.exec(output)?.[1];
      if (address) resolve(address);
    });
  });
