import { firstValueFrom, type Observable, switchMap } from "rxjs";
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

/** The line's sets, and the one that an ordered garment was drawn from even if head office has deleted it. */
export const garmentSets$ = (
  database: TillDatabase,
  { ownSetId, ...line }: BrandLine & { readonly ownSetId?: string | undefined },
): Observable<readonly TappeSet[]> =>
  tappeSets$(database, line).pipe(
    switchMap(async (sets) => {
      if (ownSetId === undefined || sets.some(({ id }) => id === ownSetId)) return sets;
      const deleted = await database.tappe_sets.get(ownSetId);
      return deleted ? [...sets, { ...deleted, active: false }] : sets;
    }),
  );

export const tappeTiles$ = (database: TillDatabase, brandId: string): Observable<readonly TappeTile[]> =>
  database.tappe_tiles.find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] }).$;

export const readTappeSetsOnce = (database: TillDatabase, line: BrandLine): Promise<readonly TappeSet[]> =>
  firstValueFrom(tappeSets$(database, line));

/** Costs no read while a screen shows the tiles, which can be many megabytes. */
export const readTappeTilesOnce = (database: TillDatabase, brandId: string): Promise<readonly TappeTile[]> =>
  firstValueFrom(tappeTiles$(database, brandId));

/** From the index, without reading a drawing. */
export const readTileCodes = (
  database: TillDatabase,
  brandId: string,
): Promise<readonly Pick<TappeTile, "id" | "code">[]> =>
  database.tappe_tiles.findKeys({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId", "code"] });
