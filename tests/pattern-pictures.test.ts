// The three files of a sheet, each painted by another program. The pictures stay in artefacts/patterns, to be looked at.
import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { PDFArray, PDFDict, PDFDocument, PDFName } from "pdf-lib";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { exportAi } from "#pattern/export/pdf.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { sizedParams } from "#pattern/template/sizing.ts";
import { STYLES } from "#pattern/template/styles.ts";
import { drawSet } from "#pattern/testing/sheets.ts";
import { PageUnderTest } from "./page-under-test.ts";
import type { Picture, PicturesPage } from "./pattern-pictures-page.ts";
import { PLAIN_TILES, sampleTiles, STITCHED_TILES } from "./sample-tiles.ts";

/**
 * The value exists in the browser page alone, so name `pictures` just inside functions handed to
 * `page.evaluate`.
 */
declare const pictures: PicturesPage;

const FOLDER = "artefacts/patterns";
/**
 * Worked out while the module loads, because `describe.skipIf` needs the answer before any hook
 * runs.
 */
const MISSING = ["rsvg-convert", "pdftoppm", "qpdf"].filter((program) => !existsSync(`/usr/bin/${program}`));
/** Our PNG of this width has a margin of 50 pixels. */
const PNG_WIDTH = 2000;
const MARGIN = 50;
/**
 * 2000 - 2 × 50 = 1900 pixels. The SVG and the PDF are painted this wide without a margin, so that
 * a pixel covers the same spot of the sheet in all three pictures.
 */
const SHEET_WIDTH = PNG_WIDTH - 2 * MARGIN;

const CURVES = { pocketShape: 2, backNeckShape: 1, backLanes: 2, yokeCorner: 2, yokeField: 3, pocketFill: 3 };
const OVERLAPS = { hemStyle: 3, hemCapArt: 1, hemCapGap: -17, flankMotifs: 1, flankGap: -30, jeegLaneGap: -3 };
/** So that a stitch is several pixels wide, and not all edge. */
const WIDE_LANES = { jeegLanes: 1, jeegLaneWidth: 24, pendulLanes: 2, pendulLaneWidth: 20, daamanLaneWidth: 24 };
/**
 * The first item names both the test and its files in `FOLDER`: two sheets of one name would
 * overwrite each other's pictures.
 */
const SHEETS: [string, ParamMap, Record<string, string>][] = [
  ...STYLES.map(({ id, params }): [string, ParamMap, Record<string, string>] => [id, params, PLAIN_TILES]),
  ["curves-and-overlaps", { ...CURVES, ...OVERLAPS }, PLAIN_TILES],
  [
    "stitched",
    { ...sizedParams(2.5), includeBack: 0, includeAasteen: 0, includeShalwar: 0, pocketShape: 2, ...WIDE_LANES },
    STITCHED_TILES,
  ],
];

const run = promisify(execFile);
const tiles = sampleTiles();
let server: PageUnderTest;
let page: Page;

// Stands outside the `describe`, since the PNG sizes are tested even where the programs are
// missing.
beforeAll(async () => {
  await mkdir(FOLDER, { recursive: true });
  server = await PageUnderTest.serve("tests/pages/pattern-pictures.ts");
  page = await server.open();
});
// `server` is still undefined if `serve` failed.
afterAll(() => server?.close());

/**
 * The function runs in the browser and can't see this module's variables, so everything it needs
 * travels in the second argument.
 */
const ourPng = (params: ParamMap, tileIds: Record<string, string>, options: Parameters<PicturesPage["png"]>[3]) =>
  page.evaluate((given) => pictures.png(given.params, given.tiles, given.tileIds, given.options), {
    params,
    tiles,
    tileIds,
    options,
  });

/**
 * Sheets are measured in millimetres: one 1120 wide gives 1900 / 1120 × 25.4, about 43.09 dots per
 * inch.
 */
const dotsPerInch = (sheet: RenderedSheet) => String((SHEET_WIDTH / sheet.width) * 25.4);

async function paintSvg(name: string, svg: string, sheet: RenderedSheet): Promise<Picture> {
  const file = join(FOLDER, `${name}.svg`);
  await writeFile(file, svg);
  const dpi = dotsPerInch(sheet);
  // `-d` and `-p` set the horizontal and the vertical resolution, and both must change together.
  // Without `-b white` the background would stay transparent.
  await run("rsvg-convert", ["-b", "white", "-d", dpi, "-p", dpi, "-o", `${file}.png`, file]);
  return { base64: await readFile(`${file}.png`, "base64"), margin: 0 };
}

async function paintPdf(name: string, pdf: Uint8Array, sheet: RenderedSheet): Promise<Picture> {
  const file = join(FOLDER, `${name}.pdf`);
  await writeFile(file, pdf);
  // `-singlefile` keeps the page number out of the output's name, which becomes `name.pdf.png`,
  // next to `name.svg.png` and the page's own `name.png`.
  await run("pdftoppm", ["-r", dotsPerInch(sheet), "-gray", "-png", "-singlefile", file, file]);
  return { base64: await readFile(`${file}.png`, "base64"), margin: 0 };
}

function differencesOf(sheet: RenderedSheet, ...compared: Picture[]): Promise<number[]> {
  // A 1120 x 1300 sheet is compared at 1900 x 2205, the height rounded down from 2205.36.
  const size = { width: SHEET_WIDTH, height: Math.floor((SHEET_WIDTH * sheet.height) / sheet.width) };
  return page.evaluate((given) => pictures.differences(given.compared, given.width, given.height), {
    compared,
    ...size,
  });
}

// The sizes fit a margin of a fortieth of the width: 2400 leaves 2280 for the sheet, and 2280 ×
// 1300 / 1120 + 2 × 60 is about 2766. The title adds 87 rows. A width of 0 counts as none given,
// and 150 is raised to 200.
test.each([
  [{}, 2400, 2766],
  [{ widthPx: 0, title: "سارا" }, 2400, 2853],
  [{ widthPx: 150 }, 200, 231],
])("a PNG of a 1120 x 1300 sheet with the options %j has the expected size", async (options, width, height) => {
  const png = Buffer.from(await ourPng({ sheetMode: 1 }, PLAIN_TILES, options), "base64");
  // Eight bytes of signature, then the length and the type of the header chunk at four bytes each,
  // put the width at byte 16 and the height at byte 20.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([width, height]);
  if ("title" in options) await writeFile(join(FOLDER, "with-title.png"), png);
});

if (MISSING.length > 0) console.warn(`Exported patterns are not compared: ${MISSING.join(", ")} not installed.`);

describe.skipIf(MISSING.length > 0)("with rsvg-convert, pdftoppm and qpdf", () => {
  test.each(SHEETS)("the SVG, the PDF and the PNG of %s agree", async (name, params, tileIds) => {
    const { sheet } = drawSet(params, tiles, (id) => tileIds[id]);
    const [svg, pdf, base64] = await Promise.all([
      paintSvg(name, exportSvg(sheet), sheet),
      exportAi(sheet).then((bytes) => paintPdf(name, bytes, sheet)),
      ourPng(params, tileIds, { widthPx: PNG_WIDTH }),
    ]);
    await writeFile(join(FOLDER, `${name}.png`), base64, "base64");
    const differences = await differencesOf(sheet, svg, pdf, { base64, margin: MARGIN });
    expect(Math.max(...differences)).toBeLessThan(0.01);
    // A complaint from `qpdf` gives a non-zero exit code, which rejects the promise and so fails
    // the test.
    await run("qpdf", ["--check", join(FOLDER, `${name}.pdf`)]);
  });

  test("a picture that is too large for a print job goes as a bitmap of the same sheet", async () => {
    const { sheet } = drawSet({}, tiles, (id) => PLAIN_TILES[id]);
    const svg = exportSvg(sheet);
    const printable = (text: string) => page.evaluate((given) => pictures.printablePicture(given), text);
    expect(await printable(svg)).toBe(svg);
    // Trailing spaces make the text too long without changing the drawing, so both pictures must
    // still match.
    const bitmap = await printable(svg + " ".repeat(6_000_000));
    expect(bitmap.length).toBeLessThan(3_000_000);
    // The bitmap's size is a bare number of pixels. In millimetres, the resolution passed to
    // `rsvg-convert` brings it to the same 1900 pixels as the paths.
    const inMillimetres = bitmap.replace(
      /width="\d+" height="\d+"/,
      `width="${sheet.width}mm" height="${sheet.height}mm"`,
    );
    const painted = await Promise.all([paintSvg("as-paths", svg, sheet), paintSvg("as-bitmap", inMillimetres, sheet)]);
    expect(Math.max(...(await differencesOf(sheet, ...painted)))).toBeLessThan(0.05);
  });

  test("the PDF lists its layers, and one that is switched off is gone from the picture", async () => {
    const { sheet, built } = drawSet({ includeBack: 0 }, tiles, (id) => PLAIN_TILES[id], { includeOutlines: true });
    // The lone parenthesis in `orderNo` has to be escaped in a PDF string, or the `qpdf` check
    // below would fail.
    const options = { infoBlock: true, cropMarks: true, workspaceGuides: true, orderNo: "A(1" };
    const file = join(FOLDER, "with-extras.pdf");
    await writeFile(file, await exportAi(sheet, { options, frames: built.frames }));
    await run("qpdf", ["--check", file]);
    const { stdout } = await run("qpdf", ["--json", "--json-key=qpdf", file]);
    // `qpdf` marks text strings with `u:`. The pattern relies on `/Name` standing directly before
    // `/Type`.
    const names = [...stdout.matchAll(/"\/Name": "u:([^"]+)",\s+"\/Type": "\/OCG"/g)].map(([, name]) => name);
    expect(names).toEqual([...sheet.layers.map(({ name }) => name), "guides", "marks", "info"]);

    // Exported again without the extras, which the SVG pictures lack and which would count as
    // differences.
    const document = await PDFDocument.load(await exportAi(sheet));
    const defaults = document.catalog.lookup(PDFName.of("OCProperties"), PDFDict).lookup(PDFName.of("D"), PDFDict);
    // The index from the other export holds here too, because the extras come after the sheet's
    // own layers. `get` returns the entry without resolving it, so `OFF` points at the same layer
    // object as `Order`.
    const pocket = defaults.lookup(PDFName.of("Order"), PDFArray).get(names.indexOf("pendul"));
    defaults.set(PDFName.of("OFF"), document.context.obj([pocket]));
    const withoutPocket = { ...sheet, layers: sheet.layers.filter(({ name }) => name !== "pendul") };
    const painted = await Promise.all([
      document.save().then((bytes) => paintPdf("pocket-off", bytes, sheet)),
      paintSvg("pocket-left-out", exportSvg(withoutPocket), sheet),
      paintSvg("pocket-on", exportSvg(sheet), sheet),
    ]);
    const [fromLeftOut, fromWhole] = await differencesOf(sheet, ...painted);
    expect(fromLeftOut).toBeLessThan(0.01);
    // Shows that the layer has enough ink for the check above to mean something: had it stayed
    // visible, the first share would be this large as well.
    expect(fromWhole).toBeGreaterThan(0.1);
  });
});
