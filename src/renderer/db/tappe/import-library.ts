import type { ParsedTile } from "#shared/business/tappe/library-file.ts";
import { batchTiles, type ImportKind } from "#shared/business/tappe/library-import.ts";
import { importTiles } from "#ui/db/tappe/import-tiles.ts";
import type { TappeWriteCode } from "#ui/db/tappe/write-result.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const COUNTS = ["created", "updated", "skipped", "failed"] as const;

export interface LibraryImport {
  readonly tiles: readonly ParsedTile[];
  /** Empty for the unnamed library. */
  readonly library: string;
  readonly kind: ImportKind;
  readonly onProgress?: (done: number, total: number) => void;
}

export interface LibraryImportOutcome {
  readonly totals: Readonly<Record<(typeof COUNTS)[number], number>>;
  /** Of the tiles that only the write refused: the preview does not check everything. */
  readonly failedCodes: readonly string[];
  /** The refusal that ended the import early. What earlier batches wrote stays written. */
  readonly stoppedBy?: TappeWriteCode;
}

/** Writes the good tiles of a parsed file, one batch after another. */
export async function importLibrary(
  database: TillDatabase,
  userId: string,
  { tiles, library, kind, onProgress }: LibraryImport,
): Promise<LibraryImportOutcome> {
  const batches = batchTiles(tiles, kind);
  const total = batches.flat().length;
  const totals = { created: 0, updated: 0, skipped: 0, failed: 0 };
  const failedCodes: string[] = [];
  let done = 0;
  onProgress?.(done, total);
  for (const batch of batches) {
    const result = await importTiles(database, userId, { library: library || undefined, tiles: batch });
    if (!result.ok) return { totals, failedCodes, stoppedBy: result.code };
    for (const count of COUNTS) totals[count] += result.value[count];
    failedCodes.push(...result.value.items.flatMap(({ status, code }) => (status === "failed" && code) || []));
    done += batch.length;
    onProgress?.(done, total);
  }
  return { totals, failedCodes };
}
