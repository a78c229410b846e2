import { cpSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { PROGRAM, type RunningTill } from "../running-till.ts";
import { startStockedTill } from "../stocked-till.ts";

/** The same program with a page that says one word. */
const emptyShell = join(mkdtempSync(join(tmpdir(), "till-empty-")), "build");
let till: RunningTill;

beforeAll(async () => {
  cpSync(dirname(PROGRAM), emptyShell, { recursive: true });
  writeFileSync(join(emptyShell, "pages", "index.html"), "<!doctype html><h1>Till</h1>");
  till = await startStockedTill("large");
  await till.quit();
});
afterAll(async () => {
  await till?.stop();
  rmSync(dirname(emptyShell), { recursive: true, force: true });
});

/** When the page was last painted larger than before: the word, or the sign-in form. In milliseconds since 1970. */
const PAINTED = `new Promise((done) => new PerformanceObserver((list) =>
  done(performance.timeOrigin + list.getEntries().at(-1).startTime)
).observe({ type: "largest-contentful-paint", buffered: true }))`;

test("from the start to a usable sign-in screen, with a busy branch's documents", async () => {
  const times: Record<"signIn" | "empty", number[]> = { signIn: [], empty: [] };
  for (let round = 0; round < 7; round++) {
    for (const [what, program, awaited] of [
      ["empty", join(emptyShell, "till-chromium.mjs"), "h1"],
      ["signIn", PROGRAM, "input[type=password]"],
    ] as const) {
      const startedAt = Date.now();
      await till.start(program);
      await till.page.locator(awaited).waitFor();
      times[what].push((await till.page.evaluate<number>(PAINTED)) - startedAt);
      await till.quit();
    }
  }
  const [ours, floor] = [Math.min(...times.signIn), Math.min(...times.empty)];
  console.log(`sign-in ${ours.toFixed(0)} ms   empty shell ${floor.toFixed(0)} ms   ${(ours / floor).toFixed(2)}`);
  expect(ours / floor).toBeLessThan(1.5);
});
