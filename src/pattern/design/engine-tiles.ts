import type { EngineTile, TileLibrary, TileMeta } from "#pattern/render/tile.ts";
import type { FrozenTile } from "#shared/collections/garment-design/garment-design.blocks.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";

/*
 * The renderer caches by tile object, so an unchanged document must keep giving the same one. The conversions differ in
 * the name only, and each has a cache of its own.
 */

/** What a design reads of a tile document. */
export type TileDocument = FrozenTile & Pick<TappeTile, "name" | "active" | "version" | "updatedAt">;

/** For the builder, which shows the tiles of all libraries together, each after its code. */
const toEngineTile = cachedConversion(
  ({ name, code, library }) => [name !== code && name, library].filter(Boolean).join(" · ") || name,
);

/** For a garment's design. */
export const engineTile = cachedConversion(({ name }) => name);

export const engineLibrary = (tiles: readonly TileDocument[]): TileLibrary => ({
  tiles: tiles.filter(({ active }) => active).map(toEngineTile),
});

const convertedFrozenTiles = new WeakMap<FrozenTile, EngineTile>();

/** A frozen tile shares its id with a library tile that may have been redrawn since, so the id is no key here. */
export function frozenEngineTile(tile: FrozenTile): EngineTile {
  const converted = convertedFrozenTiles.get(tile) ?? convert(tile, tile.code);
  convertedFrozenTiles.set(tile, converted);
  return converted;
}

export const completeMeta = (meta: FrozenTile["meta"]): TileMeta => ({
  sourceWidthPx: meta?.sourceWidthPx ?? 0,
  sourceHeightPx: meta?.sourceHeightPx ?? 0,
  periodPx: meta?.periodPx ?? 0,
  threshold: meta?.threshold ?? 0,
  watermarkMasked: meta?.watermarkMasked ?? false,
});

/** Two writes within one millisecond differ in the version only. */
export const revisionOf = ({ updatedAt, version }: Pick<TileDocument, "updatedAt" | "version">): string =>
  `${updatedAt}:${version}`;

function cachedConversion(nameOf: (document: TileDocument) => string): (document: TileDocument) => EngineTile {
  const tileCache = new Map<string, { readonly revision: string; readonly tile: EngineTile }>();
  return (document) => {
    const revision = revisionOf(document);
    const cached = tileCache.get(document.id);
    if (cached?.revision === revision) return cached.tile;
    const tile = convert(document, nameOf(document));
    tileCache.set(document.id, { revision, tile });
    return tile;
  };
}

function convert({ id, code, kind, widthUnits, heightUnits, paths, meta }: FrozenTile, name: string): EngineTile {
  return { id, name, code, kind, widthUnits, heightUnits, paths, meta: completeMeta(meta) };
}
