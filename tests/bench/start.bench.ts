import { cpSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { PROGRAM } from "../running-till.ts";
import { startStockedTill } from "../stocked-till.ts";
import { recordWait } from "./waits.ts";

/** The same program with a page that says one word. */
const emptyShell = join(mkdtempSync(join(tmpdir(), "till-empty-")), "build");

beforeAll(() => {
  cpSync(dirname(PROGRAM), emptyShell, { recursive: true });
  writeFileSync(join(emptyShell, "pages", "index.html"), "<!doctype html><h1>Till</h1>");
});
afterAll(() => rmSync(dirname(emptyShell), { recursive: true, force: true }));

/** When the page was last painted larger than before: the word, or the sign-in form. In milliseconds since 1970. */
const PAINTED = `new Promise((done) => new PerformanceObserver((list) =>
  done(performance.timeOrigin + list.getEntries().at(-1).startTime)
).observe({ type: "largest-contentful-paint", buffered: true }))`;

/** A paint is reported some frames late. Until then the last one is that of the screen before the form. */
const PAINT_REPORTED_MS = 500;

test.each(["small", "large"] as const)(
  "%s shop: from the start to a usable sign-in screen",
  async (size) => {
    const till = await startStockedTill(size);
    onTestFinished(() => till.stop());
    await till.quit();
    const times: Record<"signIn" | "empty", number[]> = { signIn: [], empty: [] };
    for (let round = 0; round < 7; round++) {
      for (const [what, program, awaited] of [
        ["empty", join(emptyShell, "till-chromium.mjs"), "h1"],
        ["signIn", PROGRAM, "input[type=password]"],
      ] as const) {
        const startedAt = Date.now();
        await till.start(program);
        await till.page.locator(awaited).waitFor();
        await pause(PAINT_REPORTED_MS);
        times[what].push((await till.page.evaluate<number>(PAINTED)) - startedAt);
        await till.quit();
      }
    }
    const [ours, floor] = [Math.min(...times.signIn), Math.min(...times.empty)];
    console.log(`sign-in ${ours.toFixed(0)} ms   empty shell ${floor.toFixed(0)} ms   ${(ours / floor).toFixed(2)}`);
    recordWait("Start: to the sign-in screen", { [size]: ours }, 1.5 * floor);
    recordWait("Start: the same program with an empty page", { [size]: floor });
    expect(ours / floor).toBeLessThan(1.5);
  },
  3_600_000,
);
