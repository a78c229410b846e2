import { useSyncExternalStore } from "react";
import { resolveFbrStanding } from "#shared/business/tax/standing.ts";
import { imsDownSince, imsDownSince$ } from "#ui/db/fiscal/health.ts";
import { orderHasFinal$ } from "#ui/db/fiscal/records.ts";
import { useActiveStore, useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";

/** Whether the active store declares to the FBR. False while the brand or the store loads. */
export function useFbrTier3(): boolean {
  const brand = useBrand();
  const store = useActiveStore();
  return brand !== undefined && store !== undefined && resolveFbrStanding(brand, store).tier === 3;
}

/** False until this very order is known to have its final. */
export function useOrderHasFinal(orderId: string | undefined, brandId: string | undefined): boolean {
  const order = orderId && brandId && { id: orderId, brandId };
  const read = useTolerantStreamState("whether an order has its FBR final", orderHasFinal$, order);
  return read.status !== "loading" && read.value === true;
}

export const useImsDownSince = (): number | undefined => useSyncExternalStore(subscribeToHealth, imsDownSince);

function subscribeToHealth(listener: () => void): () => void {
  const subscription = imsDownSince$.subscribe(listener);
  return () => subscription.unsubscribe();
}
