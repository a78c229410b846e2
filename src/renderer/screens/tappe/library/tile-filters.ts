/*
 * Decides which tiles the library lists and in which order. Filters are plain values, and a tile
 * must pass all of them; `NO_FILTERS` hides only the retired ones.
 */
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { TappeTileKind } from "#shared/constants/patterns.ts";
import { foldLettersForMatching, someContain } from "#shared/utils/text-folding.ts";
import { byCode } from "#ui/features/tappe/by-code.ts";

/* No library's name has an underscore. */
export const ANY = "__all__";
export const UNNAMED = "__unnamed__";

export interface TileFilters {
  readonly search: string;
  readonly kind: TappeTileKind | "all";
  /** `ANY`, `UNNAMED` or a name. */
  readonly library: string;
  readonly showsRetired: boolean;
}

export const NO_FILTERS: TileFilters = { search: "", kind: "all", library: ANY, showsRetired: false };

/**
 * A search of blanks alone does not count as applied.
 */
export const appliedCountOf = ({ search, kind, library, showsRetired }: TileFilters): number =>
  [search.trim() !== "", kind !== "all", library !== ANY, showsRetired].filter(Boolean).length;

/**
 * A missing or empty library becomes an empty array, which `flatMap` drops.
 */
export const libraryNamesOf = (tiles: readonly TappeTile[]): string[] =>
  [...new Set(tiles.flatMap(({ library }) => library || []))].sort();

/** Active tiles first. */
export function matchingTiles(tiles: readonly TappeTile[], filters: TileFilters): TappeTile[] {
  const { kind, library, showsRetired } = filters;
  const needle = foldLettersForMatching(filters.search);
  const matches = (tile: TappeTile) =>
    (showsRetired || tile.active) &&
    (kind === "all" || tile.kind === kind) &&
    (library === ANY || library === (tile.library || UNNAMED)) &&
    someContain([tile.code, tile.name, tile.library], needle);
  // The difference is 1 when only `b` is active, which puts `b` first, and 0 when both are alike,
  // which leaves the order to `byCode`. `filter` made a new array, so the caller's list keeps its
  // order.
  return tiles.filter(matches).sort((a, b) => Number(b.active) - Number(a.active) || byCode(a, b));
}
