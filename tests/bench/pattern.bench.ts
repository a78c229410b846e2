/*
 * Times a pattern's way from answers to finished output inside a browser page, for two shapes with
 * two kinds of tiles each. A second test starts the till, goes as far as the password field and
 * searches the scripts loaded by then for marks of the pattern engine.
 */
import { readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { STYLES } from "#pattern/template/styles.ts";
import { PageUnderTest } from "../page-under-test.ts";
import { PROGRAM, startTill } from "../running-till.ts";
import { PLAIN_TILES, sampleTiles, STITCHED_TILES } from "../sample-tiles.ts";
import { recordWait } from "./waits.ts";

type Figures = Record<"first" | "again" | "paint" | "pdf" | "png" | "svgLength", number>;
/**
 * Exists only inside the served page. The callback given to `evaluate` is sent there and finds
 * `measure` as a global; in this process the name has no value.
 */
declare const measure: (...given: unknown[]) => Promise<Figures>;

const FULL = STYLES.find(({ id }) => id === "flanked-buti")!.params;
const CURVED = { ...FULL, pocketShape: 2, backNeckShape: 1 };

test.each([
  ["plain tiles", FULL, PLAIN_TILES],
  ["plain tiles, arched pocket and round neck", CURVED, PLAIN_TILES],
  ["tiles of 2,000 points", FULL, STITCHED_TILES],
  // Every repeat on a curve is bent point by point and written out.
  ["tiles of 2,000 points, arched pocket and round neck", CURVED, STITCHED_TILES],
])("from answers to the SVG of a full set, out of 2,000 tiles: %s", async (name, params, codes) => {
  const server = await PageUnderTest.serve("tests/pages/pattern-bench.ts");
  onTestFinished(() => server.close());
  const page = await server.open();
  // `evaluate` passes a single argument, so the three inputs travel as one array and are spread in
  // the page. `svgLength` is split off because everything left in `times` is printed as
  // milliseconds.
  const { svgLength, ...times } = await page.evaluate((given) => measure(...given), [params, sampleTiles(), codes]);

  const listed = Object.entries(times).map(([what, time]) => `${what} ${time.toFixed(0)} ms`);
  const ratio = (times.first / times.paint).toFixed(2);
  console.log(`${name}: ${listed.join("   ")}   first / paint ${ratio}   SVG ${(svgLength / 1000).toFixed(0)} kB`);
  // Compares by identity, which works because the table rows hold these very objects. One of the
  // four cases is recorded, so each wait gets one figure; the limits below hold for all four.
  if (params === FULL && codes === STITCHED_TILES) {
    recordWait("Patterns: a full sheet is drawn", { any: times.first }, 500);
    recordWait("Patterns: a sheet is drawn again after a change", { any: times.again }, 50);
  }
  expect(times.first).toBeLessThan(500);
  expect(times.again).toBeLessThan(50);
});

test("none of the engine is loaded at the start", async () => {
  const till = await startTill({ size: "small" });
  onTestFinished(() => till.stop());
  await till.page.getByRole("textbox").fill(till.office.pairingCodes[0]?.code ?? "");
  await till.page.keyboard.press("Enter");
  await till.page.locator("input[type=password]").waitFor();

  const loaded = await till.page.evaluate<string[]>(`performance.getEntriesByType("resource").map(({ name }) => name)`);
  // Keeps the path alone, without origin or query, so that it can be joined to the program's
  // `pages` folder and the file read from disk.
  const scripts = loaded.map((address) => new URL(address).pathname).filter((path) => path.endsWith(".js"));
  // A part id of the template, a layer name of the renderer, and words of the SVG and the PDF.
  const hasEngine = (path: string) =>
    /jeeg-left|["`]outlines["`]|inkscape|OCProperties/.test(
      readFileSync(join(dirname(PROGRAM), "pages", path), "utf8"),
    );
  // With no scripts listed, the next check would pass without having looked at anything.
  expect(scripts.length).toBeGreaterThan(0);
  expect(scripts.filter(hasEngine)).toEqual([]);
});
