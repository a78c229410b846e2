/*
 * Compares the first receipt after a program start with later ones, and checks that a job of 500
 * tags doesn't freeze the screen. Both tests share one virtual display, one print server and one
 * till, set up in that order and taken down in reverse. Each simulated day restarts the till and
 * waits for its warm-up before the first sale.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import { samplePapers } from "#bridge/testing/sample-papers.ts";
import { ean13CheckDigit } from "#shared/utils/codes.ts";
import { canPrint, startPrintServer, type PrintServer } from "../print-server.ts";
import { startTill, type RunningTill } from "../running-till.ts";
import { longestFrameGapDuring } from "./frames.ts";
import { median } from "./keys.ts";
import { recordWait } from "./waits.ts";

/**
 * Gives 3 first receipts and 3 × 4 = 12 later ones.
 */
const DAYS = 3;

// On a screen, as in a shop: only there does printing need a browser of its own.
describe.skipIf(!canPrint() || !existsSync("/usr/bin/Xvfb"))("printing", () => {
  const { job, receipt, productTag } = samplePapers("fa");
  let screen: ReturnType<typeof spawn>;
  let server: PrintServer;
  let till: RunningTill;

  beforeAll(async () => {
    screen = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1600x1000x24"]);
    // With `-displayfd 1`, Xvfb picks a free display and writes its number to stdout, so this also
    // waits until it is ready. DISPLAY has to be set before the till starts.
    vi.stubEnv("DISPLAY", `:${String((await once(screen.stdout!, "data"))[0]).trim()}`);
    server = await startPrintServer();
    till = await startTill();
    till.isOnScreen = true;
  });
  // The optional calls matter when `beforeAll` failed halfway and some of these were never
  // assigned.
  afterAll(async () => {
    await till?.stop();
    await server?.stop();
    screen?.kill();
  });

  async function beginDay(): Promise<void> {
    const warmUps = () => till.log().split("printing is warmed up").length;
    await till.quit();
    // Splitting gives one more than the number of matches, which does no harm as only the growth
    // counts. The count is taken before the start, so warm-ups of earlier days can't end the wait.
    const before = warmUps();
    await till.start();
    await vi.waitUntil(() => warmUps() > before, { timeout: 60_000 });
  }

  /** From the request until the print server has the job. */
  async function timeOf(job: PrintJob): Promise<number> {
    const startedAt = performance.now();
    await till.invoke("print:document", { job });
    const time = performance.now() - startedAt;
    // Taken after the clock has stopped. Exactly one printout shows that this job arrived and that
    // none was left over from the one before.
    expect(await server.takePrintouts()).toHaveLength(1);
    return time;
  }

  test("the day's first receipt beside the later ones", async () => {
    const [firsts, laters]: [number[], number[]] = [[], []];
    for (let day = 0; day < DAYS; day++) {
      await beginDay();
      for (let sale = 0; sale < 5; sale++)
        (sale === 0 ? firsts : laters).push(await timeOf(job({ ...receipt, paper: "a6" })));
    }
    const [first, later] = [median(firsts), median(laters)];
    console.log(`first receipt ${first.toFixed(0)} ms   later ${later.toFixed(0)} ms   ${(first / later).toFixed(2)}`);
    recordWait("Printing: the day's first receipt", { any: first });
    recordWait("Printing: a later receipt", { any: later });
    expect(first / later).toBeLessThanOrEqual(1.5);
  });

  test("500 different tags leave the screen moving", async () => {
    // Gives every tag its own barcode, 12 digits and a check digit: place 7 becomes 626000000007
    // plus the digit computed from it.
    const tags = Array.from({ length: 500 }, (_, place) => {
      const digits = String(626_000_000_000 + place);
      return { ...productTag, barcode: { value: `${digits}${ean13CheckDigit(digits)}` } };
    });
    let time = 0;
    // All 500 tags go in one job. The helper returns the longest gap, so the callback hands its
    // own time out through the variable.
    const longestGap = await longestFrameGapDuring(till.page, async () => (time = await timeOf(job(...tags))));
    console.log(`500 tags ${time.toFixed(0)} ms   longest wait for a frame ${longestGap.toFixed(0)} ms`);
    expect(longestGap).toBeLessThan(250);
  });
});
