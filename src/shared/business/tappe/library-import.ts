import type { ParsedTile, WireTile } from "#shared/business/tappe/library-file.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MAX_TAPPE_LIBRARY_LENGTH, TAPPE_LIBRARY_PATTERN, type TappeTileKind } from "#shared/constants/patterns.ts";

/** "auto" keeps the kind that the file gives each tile. */
export type ImportKind = TappeTileKind | "auto";

export interface PreviewRow {
  readonly tile: ParsedTile;
  readonly status: "new" | "same" | "changed" | "blocked";
}

type StoredTile = Pick<TappeTile, "active" | "library" | "code" | "widthUnits" | "heightUnits" | "paths">;

const BATCH_TILES = 40;
const BATCH_CHARS = 700_000;
const LIBRARY_NAME = new RegExp(TAPPE_LIBRARY_PATTERN);

/** The empty name is the unnamed library. */
export const isLibraryName = (name: string): boolean =>
  name === "" || (name.length <= MAX_TAPPE_LIBRARY_LENGTH && LIBRARY_NAME.test(name));

/** Compares drawings only. The write also compares names, kinds and trace facts. */
export function previewRows(
  tiles: readonly ParsedTile[],
  stored: readonly StoredTile[],
  library: string,
): PreviewRow[] {
  const inLibrary = stored.filter((tile) => tile.active && (tile.library ?? "") === library);
  const byCode = new Map(inLibrary.map((tile) => [tile.code.toLowerCase(), tile]));
  return tiles.map((tile) => ({ tile, status: statusOf(tile, byCode.get(tile.code.toLowerCase())) }));
}

function statusOf(tile: ParsedTile, holder: StoredTile | undefined): PreviewRow["status"] {
  if (tile.problems.length > 0) return "blocked";
  if (!holder) return "new";
  const sameSize = holder.widthUnits === tile.widthUnits && holder.heightUnits === tile.heightUnits;
  const samePaths =
    holder.paths.length === tile.paths.length && holder.paths.every((path, i) => path === tile.paths[i]);
  return sameSize && samePaths ? "same" : "changed";
}

/** Batches the valid tiles, in order. A batch exceeds the size limit only if it holds a single tile. */
export function batchTiles(tiles: readonly ParsedTile[], kind: ImportKind): WireTile[][] {
  const batches: { tiles: WireTile[]; chars: number }[] = [];
  for (const tile of tiles.filter(({ problems }) => problems.length === 0)) {
    let batch = batches.at(-1);
    if (!batch || batch.tiles.length === BATCH_TILES || batch.chars + tile.bytes > BATCH_CHARS) {
      batch = { tiles: [], chars: 0 };
      batches.push(batch);
    }
    batch.tiles.push(wireTile(tile, kind));
    batch.chars += tile.bytes;
  }
  return batches.map((batch) => batch.tiles);
}

function wireTile(tile: ParsedTile, kind: ImportKind): WireTile {
  const { name, code, widthUnits, heightUnits, paths, meta } = tile;
  return {
    name,
    code,
    kind: kind === "auto" ? tile.kind : kind,
    widthUnits,
    heightUnits,
    paths,
    ...(meta && { meta }),
  };
}
