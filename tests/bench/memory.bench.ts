/*
 * Repeats the same round of work in one till and checks that the page does not keep growing. After
 * every third round it forces a garbage collection and reads the heap, the counts of nodes,
 * listeners and documents, and the private memory of the page and host processes. The last reading
 * is compared with the first, which comes after three rounds, so what is loaded once and kept does
 * not count as growth. The process figures are only logged.
 */
import { readFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import type { CDPSession } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { Cashier, personWith } from "../cashier.ts";
import { startEmbroideredGarment } from "../preview-page.ts";
import { canPrint, type PrintServer, startPrintServer } from "../print-server.ts";
import type { RunningTill } from "../running-till.ts";
import { recordsIn } from "../screenshots/scenes.ts";
import { goTo } from "../screenshots/window.ts";
import { startStockedTill } from "../stocked-till.ts";

const ROUNDS = 12;
/**
 * With 12 rounds this gives four readings, after rounds 3, 6, 9 and 12. If it did not divide the
 * rounds, the last ones would go unmeasured.
 */
const MEASURED_EVERY = 3;
/** What garbage collection and the browser's own processes need to come to rest. */
const REST_MS = 1500;

let server: PrintServer | undefined;
let till: RunningTill;
beforeAll(async () => {
  // Where printing is not possible the server stays undefined, and the rounds skip the printouts.
  server = canPrint() ? await startPrintServer() : undefined;
  till = await startStockedTill("small");
});
afterAll(async () => {
  await till?.stop();
  await server?.stop();
});

/** Two orders, their papers, every screen, and a new sign-in. */
async function workOneRound(cashier: Cashier): Promise<void> {
  const { page, t } = cashier;
  await cashier.takeOrder("retail");
  const { stripBox, drawnSheet } = await startEmbroideredGarment(cashier);
  await cashier.enter(stripBox, "103", "Tab");
  await drawnSheet.waitFor();
  await cashier.openPayment();
  await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  await server?.takePrintouts();

  const records = recordsIn(till.office.archive);
  for (const route of Object.values(ROUTES)) await goTo(page, pathTo<string>(route, records));
  await goTo(page, ROUTES.home.path);
  await cashier.use(cashier.button(personWith(till, "store_manager").name));
  await page.getByRole("menuitem", { name: t.signOut, exact: true }).press("Enter");
  // Ends signed in with the role the test started with, which is the state the next round begins
  // from.
  await Cashier.signIn(till, "store_manager");
}

/**
 * What is left after a collection. The page process also holds the pictures that the browser has decoded: about 10 MB more
 * after each round, until its cache is full at 512 MB.
 */
async function measure(page: CDPSession, browser: CDPSession) {
  await pause(REST_MS);
  // What the first collection finalises is freed by the second.
  for (let time = 0; time < 2; time++) await page.send("HeapProfiler.collectGarbage");
  const { usedSize } = await page.send("Runtime.getHeapUsage");
  const counters = await page.send("Memory.getDOMCounters");
  const { processInfo } = await browser.send("SystemInfo.getProcessInfo");
  // The browser can have several renderer processes; the largest one stands for the page.
  const pages = processInfo.filter(({ type }) => type === "renderer").map(({ id }) => privateMegabytes(id));
  // Without a process id this fails, as there is no /proc/0 to read.
  const host = privateMegabytes(till.processId ?? 0);
  return { ...counters, heap: Math.round(usedSize / 1e6), page: Math.max(...pages), host };
}

/**
 * Adds the clean and dirty private memory, which Linux gives in kB, and leaves out what is shared
 * with other processes. Private_Clean of 2048 and Private_Dirty of 10240 give 12288 / 1024 = 12.
 */
function privateMegabytes(processId: number): number {
  const text = readFileSync(`/proc/${processId}/smaps_rollup`, "utf8");
  const kilobytes = [...text.matchAll(/^Private_(?:Clean|Dirty): +(\d+)/gm)].map(([, size]) => Number(size));
  return Math.round(kilobytes.reduce((sum, size) => sum + size, 0) / 1024);
}

test(
  `${ROUNDS} equal rounds of work leave no nodes, listeners or documents behind`,
  { timeout: 1_800_000 },
  async () => {
    const cashier = await Cashier.signIn(till, "store_manager");
    const page = await till.page.context().newCDPSession(till.page);
    const browser = await till.page.context().browser()!.newBrowserCDPSession();
    const figures: Awaited<ReturnType<typeof measure>>[] = [];
    for (let round = 1; round <= ROUNDS; round++) {
      await workOneRound(cashier);
      if (round % MEASURED_EVERY > 0) continue;
      const now = await measure(page, browser);
      figures.push(now);
      console.log(
        `after ${round} rounds: heap ${now.heap} MB   page process ${now.page} MB   host ${now.host} MB   ` +
          `${now.nodes} nodes   ${now.jsEventListeners} listeners   ${now.documents} documents`,
      );
    }
    const [first, last] = [figures[0]!, figures.at(-1)!];
    // Documents must match exactly, while nodes and listeners may differ a little: 20,000 nodes at
    // first allow about 22,000 at the end.
    expect(last.documents).toBe(first.documents);
    expect(last.nodes).toBeLessThan(1.1 * first.nodes);
    expect(last.jsEventListeners).toBeLessThan(1.1 * first.jsEventListeners);
    // Less than 12 MB for the nine rounds between the first reading and the last.
    expect(last.heap - first.heap).toBeLessThan(ROUNDS);
  },
);
