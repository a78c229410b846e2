import { distinctUntilChanged, map, type Observable, switchMap } from "rxjs";
import { unsentStockOf } from "#shared/business/stock/ledger.ts";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** By variant, what this branch has sold without head office knowing of it yet. */
export const unsentStock$ = (database: TillDatabase, storeId: string): Observable<ReadonlyMap<string, number>> =>
  unsentMovementIds$(database).pipe(
    switchMap(async (ids) => unsentStockOf(await database.stock_movements.getMany(ids), storeId)),
  );

export const unsentFor = (unsent: ReadonlyMap<string, number>, variantId: string): number => unsent.get(variantId) ?? 0;

/** The stock movements in the outbox, without those that head office has refused for good. */
export const unsentMovementIds$ = (database: TillDatabase): Observable<readonly string[]> =>
  database.sync_state
    .find({ selector: { collectionName: "stock_movements" }, index: ["collectionName", "status"] })
    .$.pipe(
      map((rows) => rows.filter(({ failureCode }) => !wasDeadLettered(failureCode)).map((row) => row.documentId)),
      distinctUntilChanged((before, after) => sameJson(before, after)),
    );
