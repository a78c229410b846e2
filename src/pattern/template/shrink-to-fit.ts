import { build } from "#pattern/template/build.ts";
import { overhangOf } from "#pattern/template/overhang.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { sizedParams, WAJAB_MAX, WAJAB_MIN, WAJAB_STEP, wajabOf } from "#pattern/template/sizing.ts";

/** Returns the largest size, up to the current one, at which the pieces fit the fixed sheet. `keep` marks keys that stay. */
export function shrinkToFitWajab(params: ParamMap, keep?: (key: string) => boolean): number | null {
  const sheet = { width: params.sheetWidth ?? 0, height: params.sheetHeight ?? 0 };
  const current = Math.min(WAJAB_MAX, wajabOf(params));
  for (let wajab = Math.floor(current / WAJAB_STEP + 1e-9) * WAJAB_STEP; wajab >= WAJAB_MIN; wajab -= WAJAB_STEP) {
    const sizes = Object.entries(sizedParams(wajab)).filter(([key]) => !keep?.(key));
    const { content } = build({ ...params, ...Object.fromEntries(sizes) });
    if (!overhangOf(content, sheet)) return wajab;
  }
  return null;
}
