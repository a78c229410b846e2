import { firstValueFrom } from "rxjs";
import type { StockSources } from "#shared/business/stock/stock-line.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { type GoodsCatalogue, goodsCatalogue$, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { isSyncOnline } from "#ui/db/replication/replication.ts";
import { type OnHandByVariant, onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface StockReads extends Pick<StockSources, "currencyCode" | "online"> {
  readonly catalogue: GoodsCatalogue | undefined;
  /** `undefined` while it is being read. */
  readonly onHand: OnHandByVariant | undefined;
}

export const stockSourcesFrom = ({ catalogue, onHand, ...rest }: StockReads): StockSources => ({
  ...rest,
  sourceOf: (variantId) => catalogue && saleSourceOf(catalogue, variantId),
  onHandOf: (variantId) => onHand && (onHand.get(variantId) ?? 0),
});

/** The branch's catalogue and stock as they stand now: the same that the screens show. */
export async function readStockSources(
  database: TillDatabase,
  branch: Branch & { readonly currencyCode: CurrencyCode },
): Promise<StockSources> {
  const [catalogue, onHand] = await Promise.all([
    firstValueFrom(goodsCatalogue$(database, branch)),
    firstValueFrom(onHandByVariant$(database, branch)),
  ]);
  return stockSourcesFrom({ catalogue, onHand, currencyCode: branch.currencyCode, online: isSyncOnline() });
}
