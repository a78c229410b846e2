import { useBoot } from "#ui/boot/boot-value.ts";
import { comparedWithHeadOffice$ } from "#ui/db/replication/pull-state.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** Whether the first pull has ended. Until then the waiting writes may lack those of a restored backup. */
export function useIsCompared(): boolean | undefined {
  const { brandId, storeId } = useBoot().terminal;
  return useTolerantStream("the first pull", comparedWithHeadOffice$, brandId && storeId && { brandId, storeId });
}
