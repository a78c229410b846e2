import { useMemo } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Acting } from "#ui/db/acting.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

/** What the writers take, as a stable reference. `undefined` while the user, the store or the brand loads. */
export function useActing(): Acting | undefined {
  const { deviceId } = useBoot().terminal;
  const { session, user, roleConfigs, authorizationReady } = useSession();
  const getActor = useActor();
  const storeId = session?.activeStoreId;
  // The brand is the pairing's: a platform administrator belongs to none.
  const { id: brandId, currencyCode } = useBrand() ?? {};
  return useMemo(
    () =>
      authorizationReady && user && storeId && brandId && currencyCode
        ? { actor: getActor(), user, roleConfigs, brandId, storeId, deviceId, currencyCode }
        : undefined,
    [authorizationReady, user, roleConfigs, storeId, brandId, deviceId, currencyCode, getActor],
  );
}
