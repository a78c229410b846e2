/*
 * Changes, retires and restores single tiles for a user. Each write finds the tile within the
 * user's brand, checks the change against the stored state and then patches it with the acting
 * user. Checks refuse by throwing, and the surrounding `runWrite` turns that into a result with a
 * code, so callers get no rejection. Only active tiles compete for a code, which decides when the
 * code check is needed.
 */
import { setsUsingTile } from "#shared/business/tappe/sets.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { appError } from "#shared/errors.ts";
import { patchWithAudit } from "#ui/db/audit.ts";
import { readTappeSetsOnce, readTappeTilesOnce } from "#ui/db/tappe/reads.ts";
import { checkTile, tileKey } from "#ui/db/tappe/tile-checks.ts";
import { ofBrand, runWrite, type TappeWriteResult, type TappeWriteContext } from "#ui/db/tappe/write-result.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * Codes are checked against the shared live list and not inside the write's transaction, which would read every drawing
 * of the brand. Head office settles a clash that slips through.
 */

/** `library: null` is the unnamed library, `meta: null` removes the trace facts. */
export type TileChanges = Partial<Pick<TappeTile, "name" | "code" | "widthUnits" | "heightUnits" | "paths">> & {
  readonly library?: string | null;
  readonly meta?: TappeTile["meta"] | null;
};

type TileResult = Promise<TappeWriteResult<TappeTile>>;

const CHANGEABLE_FIELDS = ["name", "code", "library", "widthUnits", "heightUnits", "paths", "meta"] as const;

export const updateTile = (database: TillDatabase, userId: string, tileId: string, changes: TileChanges): TileResult =>
  runWrite("tile update", database, userId, async (scope) => {
    const stored = await findTile(database, scope, tileId);
    const patch = patchOf(changes);
    // The whole tile is checked, not just the patch, because limits such as the total size depend
    // on all fields together. A removed field is present in the patch as `undefined` and so hides
    // the stored value.
    const candidate = { ...stored, ...patch };
    const { problem } = checkTile(candidate);
    if (problem) throw appError("VALIDATION_FAILED", problem.constraint, { ...problem });
    // A retired tile may take any code. It is checked when it is restored.
    const isRenamed = candidate.code !== stored.code || candidate.library !== stored.library;
    // Changing only the case, "A1" to "a1", counts as a rename here but doesn't clash, since the
    // tile is not compared with itself.
    if (stored.active && isRenamed) await assertCodeFree(database, candidate);
    return patchWithAudit(database.tappe_tiles, tileId, patch, scope.actor);
  });

export const retireTile = (database: TillDatabase, userId: string, tileId: string): TileResult =>
  runWrite("tile retire", database, userId, async (scope) => {
    const stored = await findTile(database, scope, tileId);
    // Retiring twice returns the stored tile without a new write, as restoring an active one does.
    if (!stored.active) return stored;
    // The sets query covers a single business line, while a tile belongs to the whole brand, so
    // each line has to be read.
    const lines = TAPPE_SET_BUSINESS_LINES.map((businessLine) =>
      readTappeSetsOnce(database, { brandId: scope.brandId, businessLine }),
    );
    const blockingCount = setsUsingTile((await Promise.all(lines)).flat(), tileId).length;
    if (blockingCount > 0) {
      const params = { collection: "tappe_tiles", relatedCollection: "tappe_sets", blockingCount };
      throw appError("BLOCKED_BY_CHILDREN", "Active sets still use this tile.", params);
    }
    return patchWithAudit(database.tappe_tiles, tileId, { active: false }, scope.actor);
  });

export const restoreTile = (database: TillDatabase, userId: string, tileId: string): TileResult =>
  runWrite("tile restore", database, userId, async (scope) => {
    const stored = await findTile(database, scope, tileId);
    if (stored.active) return stored;
    // While the tile was retired, an import or another tile may have taken its code, and its own
    // code may have been changed without a check.
    await assertCodeFree(database, stored);
    return patchWithAudit(database.tappe_tiles, tileId, { active: true }, scope.actor);
  });

const findTile = async (database: TillDatabase, scope: TappeWriteContext, id: string) =>
  ofBrand(await database.tappe_tiles.get(id), scope, { collection: "tappe_tiles", id });

/** Keeps the changeable fields that are given, texts trimmed. `null` becomes `undefined`, which removes a field. */
const patchOf = (changes: TileChanges): Partial<TappeTile> =>
  Object.fromEntries(
    CHANGEABLE_FIELDS.flatMap((field) => {
      const value = changes[field];
      // An absent field is left out, so it can't overwrite the stored one. For example `{ code: "
      // A1 ", library: null }` gives the code "A1" and a library of `undefined`, and no other
      // keys.
      return value === undefined ? [] : [[field, typeof value === "string" ? value.trim() : (value ?? undefined)]];
    }),
  );

async function assertCodeFree(database: TillDatabase, tile: TappeTile): Promise<void> {
  const tiles = await readTappeTilesOnce(database, tile.brandId);
  // Keys ignore case and outer spaces but include the library, so the same code may exist in two
  // libraries. Leaving out the tile's own id lets an active tile keep its code when only its
  // library changes.
  if (tiles.some((other) => other.active && other.id !== tile.id && tileKey(other) === tileKey(tile))) {
    throw appError("DUPLICATE", "Another tile of this library has that code.", {
      collection: "tappe_tiles",
      field: "code",
    });
  }
}
