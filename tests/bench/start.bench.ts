import { cpSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { PROGRAM, type RunningTill, startTill } from "../running-till.ts";

/** The same program with a page that says one word. */
const emptyShell = join(mkdtempSync(join(tmpdir(), "till-empty-")), "build");
let till: RunningTill;

beforeAll(async () => {
  cpSync(dirname(PROGRAM), emptyShell, { recursive: true });
  writeFileSync(join(emptyShell, "pages", "index.html"), "<!doctype html><h1>Till</h1>");
  till = await startTill({ size: "large" });
  await till.page.getByRole("textbox").fill(till.office.pairingCodes[0]?.code ?? "");
  await till.page.keyboard.press("Enter");
  await till.page.locator("input[type=password]").waitFor({ timeout: 240_000 });
  // Until the whole branch is here.
  const garments = till.office.archive.all("order_details").filter(isOfBranch).length;
  const isFetched = async () => (await till.page.evaluate(COUNT_GARMENTS)) === garments;
  await vi.waitUntil(isFetched, { timeout: 240_000, interval: 1000 });
  await till.quit();
}, 600_000);
afterAll(async () => {
  await till?.stop();
  rmSync(dirname(emptyShell), { recursive: true, force: true });
});

const isOfBranch = ({ storeId }: { readonly storeId?: string }) =>
  storeId === till.office.archive.get("pairing_codes", till.office.pairingCodes[0]?.code ?? "")?.storeId;

const COUNT_GARMENTS = `new Promise((done) => {
  indexedDB.open("korvanest_pos").onsuccess = ({ target: { result } }) => {
    result.transaction("order_details").objectStore("order_details").count().onsuccess = ({ target }) => {
      done(target.result);
      result.close();
    };
  };
})`;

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
