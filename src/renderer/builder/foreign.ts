import type { EngineTile } from "#pattern/render/tile.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { isRecord, textOf } from "#shared/utils/unknown-values.ts";
import { PATH_OK } from "#ui/builder/library/constants.ts";

/* Reading values that come from a file or from storage. */

export type Fields = Readonly<Record<string, unknown>>;

export const isNumber = (value: unknown): value is number => Number.isFinite(value);

export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export const entriesOf = (value: unknown): [string, unknown][] => (isRecord(value) ? Object.entries(value) : []);

/** A timestamp followed by random characters, in base 36. */
export const newId = (randomLength: number): string =>
  currentTime().toString(36) +
  Math.random()
    .toString(36)
    .slice(2, 2 + randomLength);

/** Path data is copied into exported files unescaped, so only commands and numbers are accepted. */
export const arePaths = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((path) => typeof path === "string" && PATH_OK.test(path));

/** Library files call a strip a "border". */
export function kindOf(value: unknown): EngineTile["kind"] {
  if (value === "strip" || value === "border") return "strip";
  return value === "motif" ? value : undefined;
}

/** Returns `undefined` for anything that cannot be drawn safely. */
export function cleanTile(raw: unknown): EngineTile | undefined {
  if (!isRecord(raw) || typeof raw.id !== "string" || !arePaths(raw.paths)) return undefined;
  const [widthUnits, heightUnits] = [numberOrZero(raw.widthUnits), numberOrZero(raw.heightUnits)];
  if (widthUnits <= 0 || heightUnits <= 0) return undefined;
  const meta = isRecord(raw.meta) ? raw.meta : {};
  const kind = kindOf(raw.kind);
  return {
    id: raw.id,
    name: textOf(raw.name) ?? raw.id,
    ...(kind && { kind }),
    widthUnits,
    heightUnits,
    paths: raw.paths,
    meta: {
      sourceWidthPx: numberOrZero(meta.sourceWidthPx) || widthUnits,
      sourceHeightPx: numberOrZero(meta.sourceHeightPx) || heightUnits,
      periodPx: numberOrZero(meta.periodPx) || widthUnits,
      watermarkMasked: Boolean(meta.watermarkMasked),
      threshold: numberOrZero(meta.threshold),
    },
  };
}

/** Numeric text counts as its number. */
export function numberOrZero(value: unknown): number {
  const number = typeof value === "string" ? Number(value) : value;
  return isNumber(number) ? number : 0;
}
