/*
 * Writes the user's tiles to a JSON library file and reads such a file back. Each tile is checked
 * on its own when read, so a bad entry is counted while the others still come through.
 */
import { currentTime } from "#shared/utils/current-time.ts";
import { isRecord, parseJson, textOf } from "#shared/utils/unknown-values.ts";
import { arePaths, isNumber, kindOf, numberOrZero } from "#ui/builder/foreign.ts";
import { FORMAT } from "#ui/builder/library/constants.ts";
import { traceKindOf, type UserTile } from "#ui/builder/uploads/user-tile.ts";

export function libraryFile(
  uploads: readonly UserTile[],
  now = new Date(currentTime()),
): { name: string; text: string } {
  const tiles = uploads.map((tile) => ({ ...tile, kind: tile.kind && traceKindOf(tile) }));
  // Months count from 0, hence the added 1: 5 March 2024 gives 2024-03-05. This is the local date,
  // while `exportedAt` is in UTC and may fall on another day.
  const date = [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, "0"));
  const file = { format: FORMAT, version: 1, app: "tappe-set", exportedAt: now.toISOString(), tiles };
  return { name: `my-motifs-${date.join("-")}.json`, text: JSON.stringify(file) };
}

/** Returns the file's tiles that are not among `uploads`, still without ids, or `undefined` for another kind of file. */
export function parseUploadsFile(text: string, uploads: readonly UserTile[]) {
  const file = parseJson(text);
  if (!isRecord(file) || file.format !== FORMAT || !Array.isArray(file.tiles)) return undefined;
  const valid = file.tiles.flatMap((raw) => validTile(raw) ?? []);
  const known = new Set(uploads.map(signature));
  // `add` returns the set, which is truthy, so a new tile is kept and made known in one step. A
  // second copy within the same file therefore counts as a duplicate too.
  const tiles = valid.filter((tile) => !known.has(signature(tile)) && known.add(signature(tile)));
  return { tiles, dups: valid.length - tiles.length, failed: file.tiles.length - valid.length };
}

/**
 * The hash decides if there is one. Otherwise a tile "a" of 9 by 9 with the single path "M0 0"
 * gives `a|9|9|1|M0 0`.
 */
const signature = ({ hash, name, widthUnits, heightUnits, paths }: Omit<UserTile, "id">): string =>
  hash || [name, widthUnits, heightUnits, paths.length, paths[0]?.slice(0, 80)].join("|");

/** Unknown fields are carried along. Those that the builder reads are taken only in their own type. */
function validTile(raw: unknown): Omit<UserTile, "id"> | undefined {
  if (!isRecord(raw)) return undefined;
  const { name, widthUnits, heightUnits, paths, meta } = raw;
  const isSize = (value: unknown): value is number => isNumber(value) && value > 0;
  if (typeof name !== "string" || !isSize(widthUnits) || !isSize(heightUnits)) return undefined;
  // Faults in these fields refuse the whole tile, whereas the optional fields below are converted
  // one by one.
  if (!arePaths(paths) || paths.length === 0 || !isRecord(meta)) return undefined;
  return {
    ...raw,
    name,
    widthUnits,
    heightUnits,
    paths,
    kind: kindOf(raw.kind),
    group: textOf(raw.group),
    hash: textOf(raw.hash),
    srcName: textOf(raw.srcName),
    meta: {
      sourceWidthPx: numberOrZero(meta.sourceWidthPx),
      sourceHeightPx: numberOrZero(meta.sourceHeightPx),
      periodPx: numberOrZero(meta.periodPx),
      threshold: numberOrZero(meta.threshold),
      watermarkMasked: Boolean(meta.watermarkMasked),
    },
  };
}
