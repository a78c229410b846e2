import { useMemo } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { RoutingContext, WorkshopContext } from "#ui/db/workshop/context.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

/** What the pool writers take. The brand is the pairing's: a platform administrator belongs to none. */
export function useRoutingContext(): RoutingContext | undefined {
  const { brandId } = useBoot().terminal;
  const { session, user, roleConfigs, authorizationReady } = useSession();
  const getActor = useActor();
  const storeId = session?.activeStoreId ?? "";
  return useMemo(
    () =>
      authorizationReady && user && brandId ? { actor: getActor(), user, roleConfigs, brandId, storeId } : undefined,
    [authorizationReady, user, roleConfigs, brandId, storeId, getActor],
  );
}

/** What the workshop writers take, as a stable reference. `undefined` while the user or the brand loads. */
export function useWorkshopContext(): WorkshopContext | undefined {
  const { deviceId } = useBoot().terminal;
  const routing = useRoutingContext();
  const brand = useBrand();
  return useMemo(() => {
    if (!routing || !brand) return undefined;
    const { businessLineWorkflow: workflow, currencyCode, handDesignerCommissionRate } = brand;
    return { ...routing, deviceId, workflow, currencyCode, handDesignerCommissionRate };
  }, [routing, brand, deviceId]);
}
