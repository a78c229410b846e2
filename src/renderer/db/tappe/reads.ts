import { firstValueFrom, map, type Observable, switchMap } from "rxjs";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* Active and retired documents alike. Equal queries share one live read, and unchanged rows stay the same objects. */

interface BrandLine {
  readonly brandId: string;
  readonly businessLine: BusinessLine;
}

export const lineSetsQuery = ({ brandId, businessLine }: BrandLine) =>
  ({ selector: { deletedAt: "", brandId, businessLine }, index: ["deletedAt", "brandId", "businessLine"] }) as const;

export const tappeSets$ = (database: TillDatabase, line: BrandLine): Observable<readonly TappeSet[]> =>
  database.tappe_sets.find(lineSetsQuery(line)).$;

/** The line's sets, and those of `usedIds` that head office has deleted: garments were drawn from them. */
export const garmentSets$ = (
  database: TillDatabase,
  { usedIds, ...line }: BrandLine & { readonly usedIds: readonly string[] },
): Observable<readonly TappeSet[]> =>
  tappeSets$(database, line).pipe(
    switchMap(async (sets) => {
      const missingIds = usedIds.filter((usedId) => !sets.some(({ id }) => id === usedId));
      if (missingIds.length === 0) return sets;
      const missing = await database.tappe_sets.getMany(missingIds);
      // A new one may only not have arrived in the live read yet.
      return [...sets, ...missing.filter(({ deletedAt }) => deletedAt).map((set) => ({ ...set, active: false }))];
    }),
  );

export const tappeTiles$ = (database: TillDatabase, brandId: string): Observable<readonly TappeTile[]> =>
  database.tappe_tiles.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] }).$;

export const readTappeSetsOnce = (database: TillDatabase, line: BrandLine): Promise<readonly TappeSet[]> =>
  firstValueFrom(tappeSets$(database, line));

/** Costs no read while a screen shows the tiles, which can be many megabytes. */
export const readTappeTilesOnce = (database: TillDatabase, brandId: string): Promise<readonly TappeTile[]> =>
  firstValueFrom(tappeTiles$(database, brandId));

/** With their drawings, so ask for few. `ids` tells which ones a result is about. */
export const tilesWithIds$ = (database: TillDatabase, ids: readonly string[]): Observable<TilesWithIds> =>
  database.tappe_tiles.find({ selector: { deletedAt: "", id: { $in: ids } } }).$.pipe(map((tiles) => ({ ids, tiles })));

interface TilesWithIds {
  readonly ids: readonly string[];
  readonly tiles: readonly TappeTile[];
}

/** From the index, without reading a drawing. */
export const tileCodes$ = (
  database: TillDatabase,
  brandId: string,
): Observable<readonly Pick<TappeTile, "id" | "code">[]> =>
  database.tappe_tiles.findKeys$({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId", "code"] });
