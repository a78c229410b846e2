import { type CompleteParams, completeParams, type ParamMap, paramValue } from "#pattern/template/params.ts";

export const POCKET_INSET = "pocketInset";

const RECTANGLE = 1;
const MIN_POCKET_INSET = -30;

export const capHeightOf = (params: Pick<CompleteParams, "pocketCap" | "pendulLength">): number =>
  Math.max(10, Math.min(params.pocketCap, 0.45 * params.pendulLength));

export const hasSeparateTriangle = (params: CompleteParams): boolean => Math.round(params.separateTriangle) === 1;

/** Whether the cap is part of the pocket's own outline. */
export const hasMergedCap = (params: CompleteParams): boolean =>
  !hasSeparateTriangle(params) && Math.round(params.pocketShape) !== RECTANGLE;

/** Only a cap reaches into the yoke. */
export function maxPocketInset(params: ParamMap): number {
  const complete = completeParams(params);
  return hasSeparateTriangle(complete) || hasMergedCap(complete) ? capHeightOf(complete) : 0;
}

/** The stored value stays as written, so that its maximum keeps meaning "fully inside" when the cap changes. */
export const effectivePocketInset = (params: ParamMap): number =>
  Math.max(MIN_POCKET_INSET, Math.min(completeParams(params).pocketInset, maxPocketInset(params)));

/** Returns a size as the sheet shows it. */
export const valueInForce = (params: ParamMap, key: string): number =>
  key === POCKET_INSET ? effectivePocketInset(params) : (paramValue(params, key) ?? 0);
