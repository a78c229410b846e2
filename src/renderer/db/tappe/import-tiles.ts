/*
 * Stores one batch of untrusted library tiles and reports what became of each. Batches wait for
 * each other in a queue, and each reads the brand's tiles once before its loop. Every entry is
 * then put into the shape of a tile, checked, matched by library and code, and inserted, redrawn,
 * skipped or failed. A bad entry becomes a failed item in the result, while a failure outside the
 * loop, such as an unknown user, refuses the whole batch.
 */
import { log } from "#bridge/page/client.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { TappeTileKind } from "#shared/constants/patterns.ts";
import { toAppError } from "#shared/errors.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { isObject } from "#shared/utils/unknown-values.ts";
import { createdBy, patchWithAudit } from "#ui/db/audit.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import { readTappeTilesOnce } from "#ui/db/tappe/reads.ts";
import { type CheckedTile, checkTile, tileKey } from "#ui/db/tappe/tile-checks.ts";
import { runWrite, type TappeWriteResult, type TappeWriteContext } from "#ui/db/tappe/write-result.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface TileImportBatch {
  /** The default for items that name no library. */
  readonly library?: string | undefined;
  readonly kind?: TappeTileKind | undefined;
  /** As a library file holds them: nothing about them is trusted. */
  readonly tiles: readonly unknown[];
}

interface Outcome {
  readonly status: "created" | "updated" | "skipped" | "failed";
  /** The tile that was written, or that it conflicts with. */
  readonly id?: string;
  /**
   * Set on failed outcomes only.
   */
  readonly reason?: string;
}

interface TileImportItem extends Outcome {
  readonly index: number;
  readonly code: string | null;
  readonly library: string | null;
}

type TileImportResult = Readonly<Record<Outcome["status"], number>> & {
  readonly items: readonly TileImportItem[];
};

/** Two batches at once would each create the codes that neither found. */
const inTurn = createQueue();

/** Creates the tiles of new codes and redraws those of known ones. An item that fails never stops the others. */
export const importTiles = (
  database: TillDatabase,
  userId: string,
  batch: TileImportBatch,
): Promise<TappeWriteResult<TileImportResult>> =>
  inTurn(() => runWrite("tile import", database, userId, (scope) => importBatch(database, scope, batch)));

async function importBatch(
  database: TillDatabase,
  scope: TappeWriteContext,
  batch: TileImportBatch,
): Promise<TileImportResult> {
  // Retired tiles don't hold their code, so importing a code that only a retired tile has creates
  // a new tile.
  const active = (await readTappeTilesOnce(database, scope.brandId)).filter((tile) => tile.active);
  const holders = groupBy(active, tileKey);
  // `holders` is not updated while the batch is written, so this set is what catches a code that
  // comes twice. With no library, "A1" and "a1" both give the key "|a1", and the second one fails.
  const seen = new Set<string>();

  const importOne = async (candidate: object): Promise<Outcome> => {
    const checked = checkTile(candidate);
    if (checked.problem) {
      const { field, constraint } = checked.problem;
      return { status: "failed", reason: field === "document" ? constraint : `${field}: ${constraint}` };
    }
    const key = tileKey(checked.tile);
    if (seen.has(key)) return { status: "failed", reason: "The same code appears twice in this file." };
    // Added only after the check, so an invalid entry doesn't use up its code for a valid one
    // further down.
    seen.add(key);
    // The catch turns a rejected write into a failed outcome. Without it one refused tile would
    // reject the whole batch and lose the counts of those already written.
    return storeTile(database, scope, checked.tile, holders.get(key)?.[0]).catch(unsaved);
  };

  const counts = { created: 0, updated: 0, skipped: 0, failed: 0 };
  const items: TileImportItem[] = [];
  for (const [index, raw] of batch.tiles.entries()) {
    const candidate = candidateOf(raw, batch);
    const outcome = await importOne(candidate);
    counts[outcome.status]++;
    // Code and library are shown as the file gave them or the batch filled them in, before
    // trimming. A code that is not text becomes null, and the library import then counts the
    // failure without naming it.
    items.push({ index, code: textOrNull(candidate.code), library: textOrNull(candidate.library), ...outcome });
  }
  log.info("tappe", "tiles imported locally", counts);
  return { ...counts, items };
}

function candidateOf(raw: unknown, batch: TileImportBatch) {
  const item = isObject(raw) ? raw : {};
  // The first of the three that is not null or undefined wins, so an id of 0 is kept and becomes
  // the code "0". An empty text also counts as given.
  const code = item.code ?? item.id ?? item.name;
  return {
    name: item.name,
    kind: item.kind ?? batch.kind ?? "strip",
    code: typeof code === "number" ? String(code) : code,
    library: item.library ?? batch.library,
    widthUnits: item.widthUnits,
    heightUnits: item.heightUnits,
    paths: item.paths,
    meta: item.meta ?? undefined,
  };
}

/** `holder` is the active tile that has the code already. Its code, library and kind never change. */
async function storeTile(
  database: TillDatabase,
  { brandId, actor }: TappeWriteContext,
  tile: CheckedTile,
  holder: TappeTile | undefined,
): Promise<Outcome> {
  if (!holder) {
    // The fields after the tile's own override them. The empty `deletedAt` is what the brand's
    // tile query selects on, so later batches find this tile.
    const { id } = await database.tappe_tiles.insert({
      ...createdBy(actor),
      ...tile,
      deletedAt: "",
      brandId,
      active: true,
    });
    return { status: "created", id };
  }
  const { id } = holder;
  // The key leaves out the kind, so a holder can be of another kind. This comes before the
  // comparison, or an equal drawing of the wrong kind would be reported as skipped.
  if (holder.kind !== tile.kind) {
    return {
      status: "failed",
      id,
      reason: `A ${holder.kind} with this code already exists; a tile's kind cannot change. Use another code.`,
    };
  }
  // Importing an unchanged file again therefore writes nothing.
  if (sameJson(drawingOf(holder), drawingOf(tile))) return { status: "skipped", id };
  await patchWithAudit(database.tappe_tiles, id, drawingOf(tile), actor);
  return { status: "updated", id };
}

const drawingOf = ({ name, widthUnits, heightUnits, paths, meta }: TappeTile | CheckedTile) => ({
  name,
  widthUnits,
  heightUnits,
  paths,
  ...(meta && { meta }),
});

function unsaved(failure: unknown): Outcome {
  log.warn("tappe", "tile import write failed", { code: toAppError(failure).code });
  return { status: "failed", reason: "The tile could not be saved." };
}

const textOrNull = (value: unknown) => (typeof value === "string" ? value : null);
