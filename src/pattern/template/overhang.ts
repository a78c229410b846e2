import type { BuiltGeometry, Size } from "#pattern/template/built-geometry.ts";

/** Pieces that are at most this much larger than the sheet count as fitting. */
export const OVERHANG_TOLERANCE = 0.5;

/** By how many millimetres the pieces are larger than the sheet. One of the two may be negative. */
export interface Overhang {
  readonly dx: number;
  readonly dy: number;
}

/** Returns `null` if the pieces fit. */
export function overhangOf(content: Size, sheet: Size): Overhang | null {
  const dx = content.width - sheet.width;
  const dy = content.height - sheet.height;
  return Math.max(dx, dy) > OVERHANG_TOLERANCE ? { dx, dy } : null;
}

/** The pieces always fit on a sheet that is not fixed: it has the size of its content. */
export const sheetOverhang = ({ built }: { readonly built: BuiltGeometry }): Overhang | null =>
  overhangOf(built.content, built.sheet);
