import { useMemo, useSyncExternalStore } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { isSyncOnline, subscribeToReplicationStatus } from "#ui/db/replication/replication.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { stockSourcesFrom } from "#ui/db/stock/stock-sources.ts";
import { useFreshStream } from "#ui/hooks/streams.ts";

export type Stock = ReturnType<typeof useStock>;

/** Renders again when the connection comes or goes, and not for every document that replication moves. */
export const useIsOnline = (): boolean => useSyncExternalStore(subscribeToReplicationStatus, isSyncOnline);

/** The branch's goods, live. The till keeps them for the whole session, so this costs a screen nothing. */
export function useStock({ id: brandId, currencyCode }: Pick<Brand, "id" | "currencyCode">, storeId: string) {
  const branch = { brandId, storeId };
  const catalogue = useFreshStream(goodsCatalogue$, branch);
  const onHand = useFreshStream(onHandByVariant$, branch);
  const online = useIsOnline();
  return useMemo(
    () => ({ catalogue, onHand, sources: stockSourcesFrom({ catalogue, onHand, currencyCode, online }) }),
    [catalogue, onHand, currencyCode, online],
  );
}
