import { foldCode, foldedSpellings, normaliseCode } from "#pattern/design/answers.ts";
import type { TileDocument } from "#pattern/design/engine-tiles.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";

/** The active tiles of a brand, ready to be looked up. */
export interface TileIndex {
  readonly byId: ReadonlyMap<string, TileDocument>;
  /** With "" for the unnamed library. */
  readonly libraries: ReadonlySet<string>;
  readonly byCode: ReadonlyMap<string, readonly TileDocument[]>;
  readonly byFoldedCode: ReadonlyMap<string, readonly TileDocument[]>;
}

/** The ids of tiles by what may be typed for them, so that only the drawings which an answer could mean are read. */
export type TileSpellings = ReadonlyMap<string, readonly { readonly id: string }[]>;

export const tileSpellings = (library: readonly Pick<TileDocument, "id" | "code">[]): TileSpellings => {
  const spelt = library.flatMap(({ id, code }) => foldedSpellings(code).map((spelling) => ({ spelling, id })));
  return groupBy(spelt, ({ spelling }) => spelling);
};

/** Returns the ids of the tiles that a typed code could mean. An alias may name one that is no more. */
export const tilesMeantBy = (
  code: string,
  aliases: TappeSet["codeAliases"] = [],
  spellings: TileSpellings,
): readonly string[] => [
  ...(spellings.get(foldCode(code)) ?? []).map(({ id }) => id),
  ...aliases.filter((alias) => foldedSpellings(alias.code).includes(foldCode(code))).map(({ tileId }) => tileId),
];

interface CodeRequest {
  readonly code: string;
  /** The library of the question that was answered; "" when it has none. */
  readonly library: string;
  readonly variant: string | undefined;
}

/** The order form resolves on every keystroke, with the same list of thousands of tiles. */
const indexes = new WeakMap<readonly TileDocument[], TileIndex>();

export function indexTiles(tiles: readonly TileDocument[]): TileIndex {
  const known = indexes.get(tiles);
  if (known) return known;
  const active = tiles.filter((tile) => tile.active);
  const index = {
    byId: new Map(active.map((tile) => [tile.id, tile])),
    libraries: new Set(active.map(({ library }) => library ?? "")),
    byCode: groupBy(active, ({ code }) => normaliseCode(code)),
    byFoldedCode: groupBy(active, ({ code }) => foldCode(code)),
  };
  indexes.set(tiles, index);
  return index;
}

/** Finds the tile of a typed code: as typed first, then as another keyboard would write it. */
export function findTile(
  index: TileIndex,
  aliases: TappeSet["codeAliases"] = [],
  { code, library, variant }: CodeRequest,
): TileDocument | undefined {
  const hasVariant = !variant || normaliseCode(code).endsWith(normaliseCode(variant));
  const spellings = hasVariant ? [code] : [code + variant, code];
  for (const [keyOf, tilesByKey] of [
    [normaliseCode, index.byCode],
    [foldCode, index.byFoldedCode],
  ] as const) {
    for (const key of spellings.map(keyOf)) {
      const alias = aliases.findLast((entry) => keyOf(entry.code) === key && index.byId.has(entry.tileId));
      const tile = alias ? index.byId.get(alias.tileId) : ownOrUnnamed(tilesByKey.get(key) ?? [], library);
      if (tile) return tile;
    }
  }
  return undefined;
}

/** A tile with the same code in another named library is a different drawing, and is never used. */
const ownOrUnnamed = (tiles: readonly TileDocument[], library: string) =>
  tiles.find((tile) => tile.library === library) ?? tiles.find((tile) => !tile.library);
