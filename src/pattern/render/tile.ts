import { perObject } from "#pattern/render/memo.ts";
import type { TappeTileKind } from "#shared/constants/patterns.ts";

/** What the tracer found out about a tile's picture; 0 and false where nothing is known. */
export interface TileMeta {
  readonly sourceWidthPx: number;
  readonly sourceHeightPx: number;
  readonly periodPx: number;
  readonly threshold: number;
  readonly watermarkMasked: boolean;
}

/** A strip or a motif. Caches go by the object: a tile is never changed, and a redrawn one is a new object. */
export interface EngineTile {
  readonly id: string;
  readonly name: string;
  /** What the staff call a stored tile by, whose id is the record's. */
  readonly code?: string;
  /** What the stored tile was declared as. A traced tile that was never stored has none. */
  readonly kind?: TappeTileKind;
  readonly widthUnits: number;
  readonly heightUnits: number;
  /** Path data in tile units. Together the paths fill the ink under the even-odd rule. */
  readonly paths: readonly string[];
  readonly meta?: TileMeta;
}

/** If two tiles have the same id, the later one is drawn. */
export interface TileLibrary {
  readonly tiles: readonly EngineTile[];
}

/** If two tiles have the same id, the later one wins. */
export const tilesById = perObject(
  ({ tiles }: TileLibrary): ReadonlyMap<string, EngineTile> => new Map(tiles.map((tile) => [tile.id, tile])),
);
