import { merge } from "rxjs";
import type { Branch } from "#ui/db/branch-reads.ts";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Reads the catalogue and the stock before anybody asks, so that the day's first scan is as fast as the tenth. */
export function prepareGoods(database: TillDatabase, branch: Branch): void {
  // Whoever asks later starts a failed read again, and hears of the failure then.
  merge(goodsCatalogue$(database, branch), onHandByVariant$(database, branch)).subscribe({ error: () => {} });
}
