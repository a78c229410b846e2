import { cyclic, distance, type Polygon } from "#pattern/geometry/point.ts";
import { fitPolygon } from "#pattern/trace/fit-polygon.ts";
import { joinCurves } from "#pattern/trace/join-curves.ts";
import { outlinesOf } from "#pattern/trace/outlines.ts";
import type { Plane } from "#pattern/trace/pixels.ts";
import { type Segment, segmentsOf } from "#pattern/trace/segments.ts";
import { snapPath } from "#pattern/trace/snap-path.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

export interface TraceSettings {
  /** Grid pixels to a tile unit. The other settings are in grid pixels. */
  readonly scale: number;
  /** Specks and holes of at most this area are dropped. */
  readonly turdSize: number;
  /** How far a joined curve may stray. */
  readonly tolerance: number;
}

/** A tile before it has a name. */
export interface Drawing {
  readonly widthUnits: number;
  readonly heightUnits: number;
  readonly paths: readonly string[];
  readonly periodPx: number;
  readonly threshold: number;
  readonly watermarkMasked: boolean;
}

export const NO_INK = "no ink found";

const SMOOTH_ALPHA_MAX = 1;
const SHARP_ALPHA_MAX = 0;
const LONG_EDGE_UNITS = 12;
const MAX_LONG_SHARE = 0.35;
const MIN_CURVES = 4;

/** One path for each outer edge and each hole: with curves where the shape is round, else with corners only. */
export const potraceTrace = (grid: Plane, { scale, turdSize, tolerance }: TraceSettings): string[] =>
  Array.from(outlinesOf(grid, turdSize), (outline) => {
    const polygon = fitPolygon(outline);
    const isAngular = longEdgeShare(polygon, LONG_EDGE_UNITS * scale) >= MAX_LONG_SHARE;
    const smooth = isAngular ? undefined : joinCurves(segmentsOf(polygon, SMOOTH_ALPHA_MAX), tolerance);
    return snapPath(smooth && isRound(smooth) ? smooth : segmentsOf(polygon, SHARP_ALPHA_MAX), scale);
  });

function isRound(segments: readonly Segment[]): boolean {
  const curves = segments.filter(({ alpha }) => alpha !== undefined).length;
  return curves >= MIN_CURVES && curves >= 2 * (segments.length - curves);
}

function longEdgeShare(polygon: Polygon, longEdge: number): number {
  const lengths = polygon.map((vertex, i) => distance(vertex, cyclic(polygon, i + 1)));
  return sumOf(lengths.filter((length) => length >= longEdge)) / sumOf(lengths);
}
