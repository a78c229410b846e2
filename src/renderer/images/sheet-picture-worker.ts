import { exportSvg } from "#pattern/export/svg.ts";
import { renderSheet } from "#pattern/render/render-sheet.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { paintSheet, pathOfItem } from "#ui/images/paint-sheet.ts";
import type { PictureAnswer, PictureJob } from "#ui/images/sheet-picture-job.ts";

const TILES_KEPT = 200;

/** The renderer caches by tile object, and every message brings new ones. Least recently used first. */
const knownTiles = new Map<number, EngineTile>();

addEventListener("message", ({ data }: MessageEvent<PictureJob>) => {
  const answer = (message: PictureAnswer) => postMessage(message);
  draw(data).then(
    (picture) => answer({ picture }),
    (failure: unknown) => answer({ failure: String(failure) }),
  );
});

async function draw({ built, state, tiles, format }: PictureJob): Promise<Blob> {
  const sheet = renderSheet(built, state, { tiles: tiles.map(knownTile) });
  return format === "svg" ? new Blob([exportSvg(sheet)], { type: "image/svg+xml" }) : paint(sheet, format);
}

function knownTile({ key, tile }: PictureJob["tiles"][number]): EngineTile {
  const known = knownTiles.get(key) ?? tile;
  knownTiles.delete(key);
  knownTiles.set(key, known);
  for (const oldest of [...knownTiles.keys()].slice(0, -TILES_KEPT)) knownTiles.delete(oldest);
  return known;
}

function paint(sheet: RenderedSheet, width: number): Promise<Blob> {
  const scale = width / sheet.width;
  const canvas = new OffscreenCanvas(width, Math.max(1, Math.round(sheet.height * scale)));
  // Painted in this thread: the graphics process also draws the page, and would keep it waiting.
  const surface = canvas.getContext("2d", { willReadFrequently: true });
  if (!surface) throw new Error("No drawing surface");
  surface.scale(scale, scale);
  paintSheet(surface, sheet);
  surface.lineWidth = 0.5 / scale;
  for (const item of sheet.layers.flatMap(({ stroke, items }) => (stroke ? items : [])))
    surface.stroke(pathOfItem(item));
  return canvas.convertToBlob();
}
