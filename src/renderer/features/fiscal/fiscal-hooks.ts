import { useSyncExternalStore } from "react";
import { hasFbrLine, type SoldLine } from "#shared/business/fiscal/order-lines.ts";
import { resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { imsDownSince, imsDownSince$ } from "#ui/db/fiscal/health.ts";
import { orderHasFinal$ } from "#ui/db/fiscal/records.ts";
import { useActiveStore, useBrand } from "#ui/hooks/frame.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";

/** Whether the active store declares to the FBR. False while the brand or the store loads. */
export const useFbrTier3 = (): boolean => useTaxStanding()?.tier === 3;

/** Whether the active store declares any of these lines to the FBR. */
export function useIsDeclared(businessLine: BusinessLine | undefined, lines: readonly SoldLine[]): boolean {
  const standing = useTaxStanding();
  return standing?.tier === 3 && businessLine !== undefined && hasFbrLine(standing.tax, businessLine, lines);
}

function useTaxStanding() {
  const brand = useBrand();
  const store = useActiveStore();
  return brand && store && resolveFbrStanding(brand, store);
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
