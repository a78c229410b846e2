import { newSetParams, type ParamMap, paramValue } from "#pattern/template/params.ts";
import { ADULT_WAJAB, sizedParams, wajabOf } from "#pattern/template/sizing.ts";
import type { Store } from "#ui/builder/store/store.ts";

/** "size" means that only the size of the whole set was changed. */
export type Difference = "none" | "size" | "frames";

export const SIZE_KEYS: ReadonlySet<string> = new Set(Object.keys(sizedParams(ADULT_WAJAB)));

export function diffFrom({ state: { params } }: Store, target: ParamMap, ignoreSize = false): Difference {
  const differing = differingKeys(params, target).filter((key) => !ignoreSize || !SIZE_KEYS.has(key));
  if (differing.length === 0) return "none";
  const isUniform = differingKeys(params, sizedParams(wajabOf(params))).length === 0;
  return isUniform && differing.every((key) => SIZE_KEYS.has(key)) ? "size" : "frames";
}

/** True when the frames hold work that a new set does not have. */
export const differsFromFactory = (store: Store): boolean =>
  diffFrom(store, newSetParams()) === "frames" || store.hasCustomLinks;

const differingKeys = (params: ParamMap, target: ParamMap): string[] =>
  Object.entries(target).flatMap(([key, value]) =>
    Math.abs((paramValue(params, key) ?? Infinity) - value) < 1e-6 ? [] : key,
  );
