import { type Branch, startAhead } from "#ui/db/branch-reads.ts";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Preloads the catalogue and the stock, so that the day's first scan is as fast as later ones. */
export const prepareGoods = (database: TillDatabase, branch: Branch): Promise<void> =>
  startAhead(goodsCatalogue$(database, branch), onHandByVariant$(database, branch));
