import { isBlank } from "#pattern/trace/blank.ts";
import { traceMotifImage } from "#pattern/trace/motif.ts";
import { grayOf, invertInPlace, mostlyDarkRing, type Picture } from "#pattern/trace/pixels.ts";
import { traceStrip } from "#pattern/trace/strip.ts";
import { NO_INK } from "#pattern/trace/trace-grid.ts";

/** Tracers and library files call a strip a "border". */
export type TraceKind = "border" | "motif";

const BORDER_ASPECT = 4;
const MOTIF_MAX_SIDE = 2000;
const MAX_PIXELS = 24_000_000;

export const guessKind = (width: number, height: number): TraceKind =>
  width / Math.max(1, height) >= BORDER_ASPECT ? "border" : "motif";

/** The size at which a picture is traced. It is never enlarged. */
export function tracedSize(width: number, height: number, kind: TraceKind): { width: number; height: number } {
  const room = kind === "motif" ? MOTIF_MAX_SIDE / Math.max(width, height) : Math.sqrt(MAX_PIXELS / (width * height));
  const scaled = (side: number) => Math.max(1, Math.round(side * Math.min(1, room)));
  return { width: scaled(width), height: scaled(height) };
}

/** Returns a tile without id and name, in the picture's pixels. A picture with a dark ground is inverted in place. */
export function tracePicture(picture: Picture, kind: TraceKind) {
  if (isBlank(grayOf(picture))) throw new Error(NO_INK);
  const inverted = mostlyDarkRing(picture, kind === "border");
  if (inverted) invertInPlace(picture);
  const { widthUnits, heightUnits, paths, ...facts } = (kind === "border" ? traceStrip : traceMotifImage)(picture);
  if (paths.length === 0) throw new Error(NO_INK);
  const meta = { sourceWidthPx: picture.width, sourceHeightPx: picture.height, ...facts };
  return { tile: { widthUnits, heightUnits, paths, meta }, inverted };
}
