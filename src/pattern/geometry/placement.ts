import type { Box, Point } from "#pattern/geometry/point.ts";

/** Keeps the order of the points, and so reverses a polygon's turning sense. */
export const mirrorX = (points: readonly Point[], axis: number): Point[] =>
  points.map(({ x, y }) => ({ x: 2 * axis - x, y }));

/** `count` positions, `pitch` apart, around a centre. */
export const run = (centre: number, count: number, pitch: number): number[] =>
  Array.from({ length: count }, (_, i) => centre + (i - (count - 1) / 2) * pitch);

export type ScatterMode = "zigzag" | "rows" | "triangle" | "sided";

interface ScatterOptions {
  /** The side of a motif's box. */
  readonly size: number;
  readonly gapX: number;
  readonly gapY: number;
  /** How many motifs the bottom row of a triangle has. */
  readonly base: number;
  readonly startFromBottom: number;
}

/** The centres of spot motifs in a box, row by row from the bottom, left to right. */
export function scatterPoints(mode: ScatterMode, box: Box, options: ScatterOptions): Point[] {
  const size = Math.max(1, options.size);
  const columnPitch = Math.max(options.gapX, size + 10);
  const rowPitch = Math.max(options.gapY, size + 10);
  const left = box.x0 + size / 2;
  const right = box.x1 - size / 2;
  const top = box.y0 + size / 2;
  const bottom = box.y1 - Math.max(0, options.startFromBottom) - size / 2;
  if (!(right >= left && bottom >= top)) return [];

  const centre = (left + right) / 2;
  const span = right - left;
  const base = Math.max(1, Math.round(options.base));
  const points: Point[] = [];
  for (let row = 0; bottom - row * rowPitch >= top - 1e-9; row++) {
    if (mode === "triangle" && base - row < 1) break;
    for (const x of positionsOf(row)) {
      if (x >= left - 1e-9 && x <= right + 1e-9) points.push({ x, y: bottom - row * rowPitch });
    }
  }
  return points;

  function positionsOf(row: number): number[] {
    if (mode === "sided") return span > 0.5 ? [left, right] : [centre];
    if (mode === "triangle") {
      const pitch = base > 1 ? Math.max(Math.min(columnPitch, span / (base - 1)), size + 4) : columnPitch;
      return run(centre, Math.min(base - row, Math.floor(span / pitch + 1e-9) + 1), pitch);
    }
    const full = Math.floor(span / columnPitch) + 1;
    return run(centre, mode === "zigzag" && row % 2 === 1 && full > 1 ? full - 1 : full, columnPitch);
  }
}
