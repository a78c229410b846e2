import { perObject } from "#pattern/render/memo.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { MOTIF_PX } from "#ui/builder/library/constants.ts";

const INK = "#12162b";
const MOTIF_PADDING = 0.08;

/**
 * Joins all of a tile's paths into one, as the renderer does, because a hole may be in a different path from its
 * outline.
 */
const tilePaths = perObject(({ paths }: EngineTile) => new Path2D(paths.join(" ")));

/** Two or three repeats of a strip, as large as fits. */
function stripThumbLayout({ widthUnits, heightUnits }: EngineTile, maxWidth: number, maxHeight: number) {
  const scale = Math.min(maxHeight / heightUnits, maxWidth / (2 * widthUnits));
  const repeats = Math.max(2, Math.min(3, Math.floor(maxWidth / (widthUnits * scale))));
  return { scale, repeats, width: Math.ceil(repeats * widthUnits * scale), height: Math.ceil(heightUnits * scale) };
}

/** Sizes the canvas and draws the tile into it as a strip. */
export function drawTileThumb(canvas: HTMLCanvasElement, tile: EngineTile, maxWidth: number, maxHeight: number): void {
  const { scale, repeats, width, height } = stripThumbLayout(tile, maxWidth, maxHeight);
  const dpr = devicePixelRatio || 1;
  Object.assign(canvas, { width: Math.round(width * dpr), height: Math.round(height * dpr) });
  Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
  for (let repeat = 0; repeat < repeats; repeat++) {
    drawTile(canvas, tile, scale * dpr, repeat * tile.widthUnits * scale * dpr, 0);
  }
}

export function drawMotifThumb(canvas: HTMLCanvasElement, tile: EngineTile): void {
  const size = Math.round(MOTIF_PX * Math.min(2, devicePixelRatio || 1));
  const scale = (size * (1 - 2 * MOTIF_PADDING)) / Math.max(tile.widthUnits, tile.heightUnits);
  Object.assign(canvas, { width: size, height: size });
  drawTile(canvas, tile, scale, (size - tile.widthUnits * scale) / 2, (size - tile.heightUnits * scale) / 2);
}

function drawTile(canvas: HTMLCanvasElement, tile: EngineTile, scale: number, x: number, y: number): void {
  const context = canvas.getContext("2d");
  if (!context) return;
  context.setTransform(scale, 0, 0, scale, x, y);
  context.fillStyle = INK;
  context.fill(tilePaths(tile), "evenodd");
}
