import { perObject } from "#pattern/render/memo.ts";
import { flatten } from "#pattern/render/tile-shapes.ts";
import type { EngineTile } from "#pattern/render/tile.ts";

export interface MirrorAxis {
  /** As a share of the tile's width, below 0.5. A row of repeats is symmetric about it and every half repeat on. */
  readonly a: number;
  /** The share of the ink that the best mirror does not match. */
  readonly score: number;
  readonly symmetric: boolean;
}

const SYM_LIMIT = 0.08;
const NO_AXIS: MirrorAxis = { a: 0, score: 1, symmetric: false };

/** Tries every mirror on a coarse raster, then those around the best one on a raster four times as wide. */
export const tileAxis = perObject((tile: EngineTile): MirrorAxis => {
  const coarse = raster(tile, 192, 40);
  if (!coarse || coarse.ink === 0) return NO_AXIS;
  const around = 4 * bestMirror(coarse, 0, coarse.columns - 1).shift;
  const fine = raster(tile, 768, 80)!;
  const { shift, score } = bestMirror(fine, around - 4, around + 8);
  return { a: modulo((shift + 1) / 2, fine.columns / 2) / fine.columns, score, symmetric: score <= SYM_LIMIT };
});

/** Whether there is ink at a position given in shares of the tile's width and height. It repeats across the width. */
export type InkLookup = (xf: number, yf: number) => boolean;

export const tileInk = perObject((tile: EngineTile): InkLookup | undefined => {
  const rows = 128;
  const columns = Math.min(Math.max(Math.round((rows * tile.widthUnits) / tile.heightUnits), 32), 1024);
  const pixels = raster(tile, columns, rows)?.pixels;
  if (!pixels) return undefined;
  return (xf, yf) =>
    yf >= 0 && yf < 1 && pixels[Math.floor((xf - Math.floor(xf)) * columns) * rows + Math.floor(yf * rows)] === 1;
});

interface Raster {
  readonly columns: number;
  readonly rows: number;
  /** Column by column. */
  readonly pixels: Uint8Array;
  readonly ink: number;
}

const modulo = (value: number, period: number): number => ((value % period) + period) % period;

const coarseRings = perObject((tile: EngineTile) => flatten(tile, () => 6));

function raster(tile: EngineTile, columns: number, rows: number): Raster | undefined {
  if (!(tile.widthUnits > 0 && tile.heightUnits > 0) || coarseRings(tile).length === 0) return undefined;
  const pixels = new Uint8Array(columns * rows);
  let ink = 0;
  crossingsByRow(tile, rows).forEach((crossings, row) => {
    const xs = crossings.map((x) => (x * columns) / tile.widthUnits).sort((a, b) => a - b);
    for (let i = 0; i + 1 < xs.length; i += 2) {
      for (let x = Math.max(0, Math.ceil(xs[i]! - 0.5)); x < columns && x + 0.5 <= xs[i + 1]!; x++) {
        ink += 1 - pixels[x * rows + row]!;
        pixels[x * rows + row] = 1;
      }
    }
  });
  return { columns, rows, pixels, ink };
}

/** Where the tile's edges cross the centre line of each row. */
function crossingsByRow(tile: EngineTile, rows: number): number[][] {
  const crossings = Array.from({ length: rows }, (): number[] => []);
  const rowHeight = tile.heightUnits / rows;
  for (const ring of coarseRings(tile)) {
    for (let i = 0; i < ring.length; i += 2) {
      const next = (i + 2) % ring.length;
      const ay = ring[i + 1]!;
      const by = ring[next + 1]!;
      const lastRow = Math.min(Math.floor(Math.max(ay, by) / rowHeight), rows - 1);
      for (let row = Math.max(Math.floor(Math.min(ay, by) / rowHeight), 0); row <= lastRow; row++) {
        const y = (row + 0.5) * rowHeight;
        if (ay <= y !== by <= y) crossings[row]!.push(ring[i]! + ((y - ay) * (ring[next]! - ring[i]!)) / (by - ay));
      }
    }
  }
  return crossings;
}

function bestMirror(grid: Raster, firstShift: number, lastShift: number) {
  let best = { shift: firstShift, score: Infinity };
  for (let shift = firstShift; shift <= lastShift; shift++) {
    const score = mirrorScore(grid, shift);
    if (score < best.score) best = { shift, score };
  }
  return best;
}

/** The mirror takes column x to column `shift` - x, around the tile's width. */
function mirrorScore({ columns, rows, pixels, ink }: Raster, shift: number): number {
  let differing = 0;
  for (let column = 0; column < columns; column++) {
    const partner = modulo(shift - column, columns);
    if (partner <= column) continue;
    for (let row = 0; row < rows; row++) differing += pixels[column * rows + row]! ^ pixels[partner * rows + row]!;
  }
  return (2 * differing) / Math.max(ink, 1);
}
