import { map, type Observable } from "rxjs";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** By the bin's id. A retired bin keeps its label, so that a garment lying in one still shows where it is. */
export const shelfLabels$ = (
  database: TillDatabase,
  { storeId, ids }: { readonly storeId: string; readonly ids: readonly string[] },
): Observable<ReadonlyMap<string, string>> =>
  database.shelves
    .find({ selector: { id: { $in: ids }, storeId, deletedAt: "" } })
    .$.pipe(map((bins) => new Map(bins.map(({ id, label }) => [id, label]))));
