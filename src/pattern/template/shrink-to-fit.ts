import { build } from "#pattern/template/build.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { sizedParams, WAJAB_MAX, WAJAB_MIN, WAJAB_STEP, wajabOf } from "#pattern/template/sizing.ts";

/** Pieces that are at most this much larger than the sheet count as fitting. */
export const OVERHANG_TOLERANCE = 0.5;

/** Returns the largest size, up to the current one, at which the pieces fit the fixed sheet. `keep` marks keys that stay. */
export function shrinkToFitWajab(params: ParamMap, keep?: (key: string) => boolean): number | null {
  const maxWidth = (params.sheetWidth ?? 0) + OVERHANG_TOLERANCE;
  const maxHeight = (params.sheetHeight ?? 0) + OVERHANG_TOLERANCE;
  const current = Math.min(WAJAB_MAX, wajabOf(params));
  for (let wajab = Math.floor(current / WAJAB_STEP + 1e-9) * WAJAB_STEP; wajab >= WAJAB_MIN; wajab -= WAJAB_STEP) {
    const sizes = Object.entries(sizedParams(wajab)).filter(([key]) => !keep?.(key));
    const { content } = build({ ...params, ...Object.fromEntries(sizes) });
    if (content.width <= maxWidth && content.height <= maxHeight) return wajab;
  }
  return null;
}
