import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { type HeadOffice, type HeadOfficeOptions, startHeadOffice } from "#dev/head-office/start.ts";

export interface RunningTill {
  readonly office: HeadOffice;
  readonly page: Page;
  /** What the page threw or its policy refused. */
  readonly complaints: readonly string[];
  /** Starts the program once more over the same folders, as a person who clicks its icon again. */
  readonly launchAgain: () => ChildProcess;
  /** The till's log of this run. */
  readonly log: () => string;
  /** Ends the till as a person does. */
  readonly quit: () => Promise<void>;
  /** Ends everything and forgets it. */
  readonly stop: () => Promise<void>;
}

const PROGRAM = join(import.meta.dirname, "..", "build", "till-chromium.mjs");

/** The whole till as `node tools/build.mjs` last built it, new and unpaired, beside a head office of its own. */
export async function startTill(options: HeadOfficeOptions = {}): Promise<RunningTill> {
  if (!existsSync(PROGRAM)) throw new Error("Build the till first: node tools/build.mjs");
  const office = await startHeadOffice(options);
  const appData = mkdtempSync(join(tmpdir(), "till-"));
  const debuggingPort = await freePort();
  const launch = () =>
    spawn(process.execPath, [PROGRAM], {
      stdio: "ignore",
      env: {
        ...process.env,
        KORVANEST_DEV_SERVER_ORIGIN: office.origin,
        TILL_SHELL: JSON.stringify({ appData, debuggingPort, headless: true }),
      },
    });
  const log = () => readFileSync(join(appData, "Korvanest POS Dev", "logs", "till.log"), "utf8");
  const till = launch();
  const ended = new Promise((resolve) => till.once("exit", resolve));
  const quit = async () => {
    till.kill();
    await ended;
  };
  const stop = async () => {
    await quit();
    await office.close();
    rmSync(appData, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    const page = await untilThere(() => findPage(debuggingPort));
    await page.setViewportSize({ width: 1366, height: 768 });
    const complaints: string[] = [];
    page.on("pageerror", ({ message }) => complaints.push(message));
    page.on("console", (message) => message.type() === "error" && complaints.push(message.text()));
    return { office, page, complaints, launchAgain: launch, log, quit, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}

async function findPage(port: number): Promise<Page> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const pages = browser.contexts().flatMap((context) => context.pages());
  const page = pages.find((one) => one.url().startsWith("https://-/"));
  if (page) return page;
  await browser.close();
  throw new Error("The till has no window.");
}

async function untilThere<T>(look: () => Promise<T>, deadline = Date.now() + 20_000): Promise<T> {
  try {
    return await look();
  } catch (error) {
    if (Date.now() > deadline) throw error;
    await new Promise((resolve) => setTimeout(resolve, 200));
    return untilThere(look, deadline);
  }
}

const freePort = (): Promise<number> =>
  new Promise((resolve, reject) => {
    const server = createServer().once("error", reject);
    server.listen(0, "127.0.0.1", () => {
      const address = server.address();
      server.close(() => resolve(typeof address === "object" && address ? address.port : 0));
    });
  });
