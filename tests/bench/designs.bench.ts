/*
 * Fills one till with thousands of tiles and dozens of designs, then measures whether scrolling
 * them or importing pictures blocks the page. The tests share the till, the signed-in cashier and
 * an observer of long tasks that the setup installs in the page. Each measurement empties the
 * observer's list, does its work, and reads back the elapsed time and the longest task.
 */
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { STITCHED_MOTIFS, STITCHED_STRIPS, STRIPS } from "#dev/shop/tile-drawings.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { Cashier } from "../cashier.ts";
import { chooseWith, drawStrip, openDesigns, openLibrary, writeFolder } from "../design-screens.ts";
import { type RunningTill, startTill } from "../running-till.ts";
import { longestFrameGapDuring } from "./frames.ts";
import { recordWait } from "./waits.ts";

const TILES = 2000;
const DESIGNS = 60;
const PICTURES = 200;
const LONG_TASK_MS = 50;

/** Four in twelve have thousands of points. */
const DRAWINGS = [...STRIPS, ...STITCHED_STRIPS, ...STITCHED_MOTIFS];

const WATCH_LONG_TASKS = `globalThis.longTasks = [];
new PerformanceObserver((list) => longTasks.push(...list.getEntries().map(({ duration }) => duration))).observe({ type: "longtask" })`;

/** To the end and back, 60 pixels a frame. */
const SCROLL = `(async () => {
  const list = document.querySelector("[data-slot=screen-body]");
  for (const step of [60, -60]) {
    for (let last = -1; list.scrollTop !== last; await new Promise(requestAnimationFrame)) {
      last = list.scrollTop;
      list.scrollTop += step;
    }
  }
})()`;

let till: RunningTill;
let cashier: Cashier;
beforeAll(async () => {
  till = await startTill();
  const { archive } = till.office;
  const [tile] = archive.all("tappe_tiles") as [TappeTile];
  const [set] = archive.all("tappe_sets") as [TappeSet];
  for (let n = 0; n < TILES; n++) {
    // Goes through the drawings in turn, so shapes recur while ids and codes stay unique. With no
    // drawings at all, n % 0 is NaN, the lookup finds nothing, and the first tile's own shape is
    // used.
    const { widthUnits, heightUnits, paths } = DRAWINGS[n % DRAWINGS.length] ?? tile;
    archive.commit([["tappe_tiles", { ...tile, id: `tile-${n}`, code: `0-${n}`, widthUnits, heightUnits, paths }]]);
  }
  for (let n = 0; n < DESIGNS; n++)
    archive.commit([["tappe_sets", { ...set, id: `set-${n}`, name: `Design ${n}`, isDefault: false }]]);
  cashier = await Cashier.pairAndSignIn(till);
  // Installed once for all tests. It lives in the page, so a reload would end it.
  await till.page.evaluate(WATCH_LONG_TASKS);
}, 300_000);
afterAll(() => till.stop());

/** Returns the longest task, or 0 when none took over 50 ms. */
async function measure(what: string, work: () => Promise<unknown>) {
  // Drops the tasks of the setup and of earlier measurements, which would otherwise count here.
  await till.page.evaluate("longTasks.length = 0");
  const started = performance.now();
  // The elapsed time includes starting the frame watch and the two frames awaited after the work.
  const gap = await longestFrameGapDuring(till.page, work);
  const took = Math.round(performance.now() - started);
  const tasks = await till.page.evaluate<number[]>("longTasks");
  console.log(`${what}: ${took} ms, longest frame ${gap} ms, long tasks: ${tasks.join(", ") || "none"}`);
  // The 0 keeps Math.max from giving -Infinity for an empty list.
  return { took, longestTask: Math.max(0, ...tasks) };
}

test(`${DESIGNS} designs over ${TILES} tiles scroll while their pictures are drawn`, async () => {
  const { page } = till;
  const opening = await measure("designs, until the first picture", async () => {
    await openDesigns(cashier);
    await page.locator("[data-slot=screen-body] li img").first().waitFor();
  });
  recordWait("Designs: the first picture, with 2,000 tiles", { any: opening.took });
  const { longestTask } = await measure("designs, scrolling", () => page.evaluate(SCROLL));
  expect(longestTask).toBeLessThanOrEqual(LONG_TASK_MS);
});

test(`a library of ${TILES} tiles scrolls`, async () => {
  const { page } = till;
  const opening = await measure("library, opening", async () => {
    await openLibrary(cashier);
    // nth counts from 0, so the library counts as open when its 120th row is there.
    await page.locator("[data-slot=screen-body] li").nth(119).waitFor();
  });
  recordWait("Strip library: opening, with 2,000 tiles", { any: opening.took });
  const { longestTask } = await measure("library, scrolling", () => page.evaluate(SCROLL));
  // This is the code of the last tile made, n = 1999. The figures are only logged; the check below
  // is for the scrolling.
  await measure("library, typing a code", () => page.keyboard.type("0-1999", { delay: 120 }));
  // Empties the field again, as the next test works on the same till.
  await cashier.press("Control+A", "Backspace");
  expect(longestTask).toBeLessThanOrEqual(LONG_TASK_MS);
});

test(`the dialog keeps drawing while ${PICTURES} pictures are traced and imported`, async () => {
  const { page, t } = cashier;
  const strip = await drawStrip(page, 8);
  // The same strip under 200 names, p0.jpg to p199.jpg, so that each picture is equal work.
  const files = Object.fromEntries(Array.from({ length: PICTURES }, (_, n) => [`p${n}.jpg`, strip]));
  const folder = writeFolder(join(till.userData, "pictures"), files);
  await cashier.use(cashier.button(t.tdImportButton));
  // A search by role or text would itself be a long task of the page.
  const dialogText = () => page.evaluate<string>(`document.querySelector("[role=dialog]").textContent`);
  // The texts waited for end in the full count, so they are not found while the dialog still says
  // 199.
  const untilSaid = (text: string) =>
    vi.waitUntil(async () => (await dialogText()).includes(text), { interval: 100, timeout: 120_000 });
  await chooseWith(cashier, t.tdTraceChoose, folder);
  const tracing = await measure("tracing", () => untilSaid(`${t.tdTraceFolder}: ${PICTURES}`));
  await cashier.reach(cashier.button(t.tdImportRun));
  // The button is reached beforehand, so the time covers only Enter and the import.
  const importing = await measure("importing", () =>
    cashier.press("Enter").then(() => untilSaid(`${t.tdImpAdded}: ${PICTURES}`)),
  );
  recordWait("Strip library: tracing 200 pictures", { any: tracing.took });
  recordWait("Strip library: importing 200 tiles", { any: importing.took });
  // Tracing may hold the page for less than 4 * 50 = 200 ms at a stretch. Importing is recorded
  // without a check of its own.
  expect(tracing.longestTask).toBeLessThan(4 * LONG_TASK_MS);
});
