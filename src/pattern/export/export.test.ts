import { decodePDFRawStream, PDFDocument, PDFName, PDFRawStream } from "pdf-lib";
import { describe, expect, test } from "vitest";
import { fitAffine } from "#pattern/export/affine-fit.ts";
import { instanceSheet } from "#pattern/export/instancing.ts";
import { approxMeasure, type ExportMeta, layoutExtras } from "#pattern/export/page-extras.ts";
import { exportAi } from "#pattern/export/pdf.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { formatLen } from "#pattern/export/units.ts";
import { parsePath, transformParsedInto } from "#pattern/geometry/path-data.ts";
import { stampItems } from "#pattern/render/motifs.ts";
import type { RenderedSheet, SheetItem } from "#pattern/render/sheet.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { drawSet, points, ringTile, sawTile } from "#pattern/testing/sheets.ts";

const NOW = new Date("2026-03-21T22:30:00.000Z");
const sheetOf = (...items: SheetItem[]): RenderedSheet => ({
  width: 200,
  height: 100,
  layers: [{ name: "a&b", items }],
});
const stamped = (tile: EngineTile, size: number, ...at: number[]) =>
  stampItems({ id: "", partId: "", label: "", linkGroup: "", at: points(...at), size }, tile, []);
/** How many placements each item has. 0 is an item that is written out. */
const placements = (sheet: RenderedSheet) =>
  instanceSheet(sheet).layers.flatMap(({ items }) =>
    items.map((item) => (item.kind === "inst" ? item.uses.length : 0)),
  );

const TRIANGLE = "M0 0 L10 0 L0 10 Z";
const MIRRORED = "M30 0 L20 0 L30 10 Z";
const RING = "M20 0 L40 20 L20 40 L0 20 Z M20 10 L30 20 L20 30 L10 20 Z";
const NEXT_RING = "M70 0 L90 20 L70 40 L50 20 Z M70 10 L80 20 L70 30 L60 20 Z";

test("lengths are written in their unit", () => {
  const written = [
    formatLen(1125, "cm"),
    formatLen(1016, "in"),
    formatLen(1120.14, "in", false),
    formatLen(1100, "mm"),
  ];
  expect(written).toEqual(["112.5 cm", "40 in", "44.10", "1100 mm"]);
});

describe("reused shapes", () => {
  test.each([
    ["mirror images", [`${TRIANGLE} ${MIRRORED}`], [2]],
    ["an outline and its hole", [RING], [0]],
    ["two rings, and a single one before them", [RING, `${RING} ${NEXT_RING}`], [1, 2]],
    ["a single subpath", [`${TRIANGLE} ${MIRRORED}`, TRIANGLE], [2, 0]],
    ["shapes that only look alike", ["M0 0 L9 0 L9 9 L0 9 Z M20 0 L29 0 L29 9.2 L20 9 Z"], [0]],
    ["slivers", ["M0 0 L1 1 L2 2 Z M5 0 L6 1 L7 2 Z"], [0]],
    ["a subpath left open", [`${TRIANGLE} ${MIRRORED} M50 0 L60 0 L50 10`], [0]],
  ])("%s", (_, items, expected) => {
    expect(placements(sheetOf(...items.map((d) => ({ d }))))).toEqual(expected);
  });

  test("a motif with a hole is placed whole, and not from a copy so small that its rounding would show", () => {
    const tile = ringTile();
    const sheet = sheetOf(
      ...stamped(tile, 10, 5, 5),
      ...stamped(tile, 3, 0, 0, 9, 0),
      ...stamped(tile, 90, 0, 0, 99, 0),
    );
    expect(placements(sheet)).toEqual([1, 2, 2]);
    expect(instanceSheet(sheet).symbols.map(({ d }) => d.split("M").length - 1)).toEqual([2, 2]);
  });

  test("on a whole sheet, every placed point lies where the renderer put it", () => {
    const style = { pocketStem: 1, flankMotifs: 2, jeegLaneWidth: 5.5 };
    const { sheet } = drawSet(style, [ringTile(), sawTile()], (group) => (group.length % 2 === 0 ? "ring" : "saw"));
    const { layers, symbols } = instanceSheet(sheet);
    const original = sheet.layers.flatMap(({ items }) => items);
    const errors = layers
      .flatMap(({ items }) => items)
      .flatMap((item, index) => {
        if (item.kind === "inline") return [];
        const texts: string[] = [];
        for (const { sym, m } of item.uses) transformParsedInto(parsePath(symbols[sym]!.d), m, texts);
        const placed = parsePath(texts.join(" ")).nums;
        return parsePath(original[index]!.d).nums.map((value, i) => Math.abs(value - placed[i]!));
      });
    expect(errors.length).toBeGreaterThan(10_000);
    expect(errors.filter((error) => !(error <= 0.0201))).toEqual([]);
    expect(symbols.length).toBeLessThan(10);
  });

  test("an affine fit finds a rotation with a shear", () => {
    const map = fitAffine([0, 0, 1, 0, 0, 1, 1, 1], [5, 6, 6, 8, 2, 10, 3, 12], 0.02);
    expect(map).toEqual([1, 2, -3, 4, 5, 6].map((value) => expect.closeTo(value)));
  });
});

const FRAME = { label: "Yoke یوک", outer: { x: 0, y: 0, w: 50.8, h: 25.4 }, inner: { x: 5, y: 6, w: 25.4, h: 12.7 } };
const ALL: ExportMeta = {
  title: "<Sara> & سارا",
  options: { infoBlock: true, cropMarks: true, workspaceGuides: true, orderNo: 'A"<1)' },
  frames: [FRAME, { ...FRAME, inner: null }],
};

describe("the page", () => {
  test.each<[string, ExportMeta, number, number]>([
    ["nothing", { frames: [FRAME] }, 200, 100],
    ["crop marks", { options: { cropMarks: true } }, 224, 124],
    ["three pieces", { options: { infoBlock: true }, frames: [FRAME, FRAME, FRAME] }, 204, 108 + 22.65 + 11.1],
    [
      "four, in two columns",
      { options: { infoBlock: true }, frames: [FRAME, FRAME, FRAME, FRAME] },
      204,
      108 + 22.65 + 7.4,
    ],
    ["everything", ALL, 224, 128 + 22.65 + 7.4],
  ])("with %s", (_, meta, width, height) => {
    const { pageW, pageH } = layoutExtras(sheetOf(), meta, approxMeasure, NOW);
    expect([pageW, pageH]).toEqual([width, expect.closeTo(height)]);
  });

  test("grows to hold a block that is wider than the sheet", () => {
    const meta: ExportMeta = { unit: "in", options: { infoBlock: true }, frames: [FRAME, { ...FRAME, inner: null }] };
    const { pageW, info } = layoutExtras({ ...sheetOf(), width: 50.8 }, meta, approxMeasure, NOW);
    expect(pageW).toBeCloseTo(101.6 + 3 + 5.3 + 8);
    expect(info?.bar.map(({ x }) => x)).toEqual([4, 29.4, 54.8, 80.2].map((x) => expect.closeTo(x)));
    expect(info?.texts.map(({ text }) => text)).toEqual([
      "TAPPE SET",
      "Order -   |   2026-03-21",
      "Sheet 2 x 3.94 in",
      "Yoke ???: 2 x 1 in  |  work 1 x 0.50 in",
      "Yoke ???: 2 x 1 in  |  work no field",
    ]);
  });
});

const SMALL: RenderedSheet = {
  ...sheetOf(),
  layers: [
    { name: "a&b", items: [{ d: `${TRIANGLE} ${MIRRORED}`, clip: points(0, 0, 25.4, 0, 0, 1 / 3) }, { d: TRIANGLE }] },
    { name: "outlines", stroke: true, items: [{ d: "M0 0 25.4 0 C1 2 3" }] },
  ],
};

describe("SVG", () => {
  test("a bare sheet gives exactly this document", () => {
    expect(exportSvg(SMALL)).toBe(
      '<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:inkscape="http://www.inkscape.org/namespaces/inkscape" width="200mm" height="100mm" viewBox="0 0 200 100">' +
        `<defs><path id="t0" d="${TRIANGLE}"/><clipPath id="sheet"><rect x="0" y="0" width="200" height="100"/></clipPath><clipPath id="c0"><path d="M0 0 L25.4 0 L0 0.333 Z"/></clipPath></defs>` +
        '<g id="a&amp;b" inkscape:groupmode="layer" inkscape:label="a&amp;b" clip-path="url(#sheet)" fill="#000" fill-rule="evenodd">' +
        `<g clip-path="url(#c0)"><use xlink:href="#t0" transform="matrix(1 0 0 1 0 0)"/><use xlink:href="#t0" transform="matrix(-1 0 0 1 30 0)"/></g><path d="${TRIANGLE}"/></g>\n` +
        '<g id="outlines" inkscape:groupmode="layer" inkscape:label="outlines" clip-path="url(#sheet)" fill="none" stroke="#000" stroke-width="0.25"><path d="M0 0 25.4 0 C1 2 3"/></g></svg>',
    );
  });

  test("the extras are layers of their own around the moved art, and typed text cannot break out", () => {
    const svg = exportSvg(SMALL, ALL, NOW);
    expect(svg.match(/(?<=label=")[^"]+/g)).toEqual(["a&amp;b", "outlines", "guides", "marks", "info"]);
    expect(svg).toContain('<g transform="translate(12 12)">');
    expect(svg).toContain('<rect x="17" y="18" width="25.4" height="12.7"/>');
    expect(svg).toContain(">Order A&quot;&lt;1)   |   2026-03-21</text>");
    expect(exportSvg(SMALL, { ...ALL, frames: [] })).not.toMatch(/guides|artboard/);
  });
});

describe("PDF", () => {
  async function read(meta?: ExportMeta) {
    const bytes = await exportAi(SMALL, meta, NOW);
    const document = await PDFDocument.load(bytes, { updateMetadata: false });
    const page = document.getPage(0);
    const stream = page.node.lookup(PDFName.of("Contents"));
    const content = stream instanceof PDFRawStream ? new TextDecoder().decode(decodePDFRawStream(stream).decode()) : "";
    return { document, page, content, text: new TextDecoder().decode(bytes) };
  }

  test("a bare sheet is the whole page, drawn in points from the bottom in pure black", async () => {
    const { page, content, text } = await read();
    expect(text).toMatch(/^%PDF-1\.6[^]*\nxref\n/);
    expect(page.getTrimBox()).toEqual(page.getMediaBox());
    const onSheet = ["q", "1 0 0 1 0 0 cm", "0 0 566.929 283.465 re W n"];
    expect(content.split("\n")).toEqual([
      "/OC /MC0 BDC",
      ...onSheet,
      "0 0 0 1 k",
      "q",
      "0 283.465 m 72 283.465 l 0 282.52 l h W n",
      "q 2.83465 0 0 -2.83465 0 283.465 cm /T0 Do Q",
      "q -2.83465 0 0 -2.83465 85.039 283.465 cm /T0 Do Q",
      "Q",
      "0 283.46 m 28.35 283.46 l 0 255.12 l h",
      "f*",
      "Q",
      "EMC",
      "/OC /MC1 BDC",
      ...onSheet,
      "0 0 0 1 K",
      "0.709 w",
      "1 j 1 J",
      "0 283.46 m 72 283.46 l",
      "S",
      "Q",
      "EMC",
    ]);
  });

  test("with extras the trim box is still the sheet, and titles and typed text are made safe", async () => {
    const { document, page, content, text } = await read(ALL);
    const { x, y, width, height } = page.getTrimBox();
    expect([x, page.getHeight() - y - height, width]).toEqual(
      [34.016, 34.016, 566.929].map((pt) => expect.closeTo(pt)),
    );
    expect(document.getTitle()).toBe("<Sara> & سارا");
    expect(text).toContain('"x-default">Sara>  سارا</rdf:li>');
    expect(content).toContain('(Order A"<1\\)   |   2026-03-21) Tj');
  });
});
