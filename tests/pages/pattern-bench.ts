// What the order screen does for every answer that is typed, for `tests/bench/pattern.bench.ts`.
import { resolveTappeSet } from "#pattern/design/resolve.ts";
import { exportAi } from "#pattern/export/pdf.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { newSetParams, type ParamMap } from "#pattern/template/params.ts";
import { answering, aSet, asked, aTile } from "#pattern/testing/documents.ts";
import { exportPng } from "#ui/images/export-png.ts";
import { timed } from "./timed.ts";

/**
 * The given drawings are repeated until the library holds this many tiles, so an answer is timed
 * against a long list to search.
 */
const LIBRARY_SIZE = 2000;

/** The floor: what the browser needs to paint the SVG once, as wide as the preview. */
async function paint(svg: string): Promise<void> {
  const image = new Image();
  image.src = URL.createObjectURL(new Blob([svg], { type: "image/svg+xml" }));
  // Drawing has to wait for this, because an image that is not decoded yet would put nothing on
  // the canvas.
  await image.decode();
  const surface = new OffscreenCanvas(600, 550).getContext("2d")!;
  surface.drawImage(image, 0, 0, 600, 550);
  // Reading one pixel back makes the browser finish the drawing, which it may otherwise put off
  // until after the timing ends.
  surface.getImageData(0, 0, 1, 1);
}

async function measure(changes: ParamMap, drawings: readonly EngineTile[], codes: Record<string, string>) {
  const tiles = Array.from({ length: LIBRARY_SIZE }, (_, index) => {
    const { id, widthUnits, heightUnits, paths } = drawings[index % drawings.length]!;
    const kind = id.startsWith("1") ? "strip" : "motif";
    // Only the first round keeps the ids of the drawings. With 30 drawings, tile 30 repeats
    // drawing 0 under the id "spare-30", so ids stay unique.
    return aTile(index < drawings.length ? id : `spare-${index}`, { kind, widthUnits, heightUnits, paths: [...paths] });
  });
  const set = aSet({
    params: Object.entries({ ...newSetParams(), ...changes }).map(([key, value]) => ({ key, value })),
    groupBindings: Object.keys(codes).map((group) => asked(group, group)),
    paramBindings: [{ paramKey: "jeegWidth", fieldId: "width" }],
  });
  const sheetFor = (width: number) => {
    const resolved = resolveTappeSet({ set, tiles, ...answering({ ...codes, width }) });
    // An incomplete sheet would be quicker to draw and make the timings look better than they are,
    // so it stops the run.
    if (resolved.status !== "ready" || resolved.filledCount < resolved.itemCount)
      throw new Error("The set is not full.");
    return renderSheet(resolved.built, resolved.state, resolved.library);
  };

  let svg = "";
  const first = await timed(() => (svg = exportSvg(sheetFor(560))));
  // A wider yoke moves every piece of the sheet, so nothing can be kept.
  const changed: number[] = [];
  for (let width = 561; width <= 569; width++) changed.push(await timed(() => exportSvg(sheetFor(width))));
  // Index 4 of the nine sorted timings is their median, so one slow run does not distort it. The
  // awaits run in turn, so the timings do not overlap.
  return {
    first,
    again: changed.toSorted((a, b) => a - b)[4]!,
    paint: await timed(() => paint(svg)),
    pdf: await timed(() => exportAi(sheetFor(560))),
    png: await timed(() => exportPng(sheetFor(560))),
    svgLength: svg.length,
  };
}

Object.assign(globalThis, { measure });
