import { useMemo, useSyncExternalStore } from "react";
import { isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import { type BusinessDate, isNightIn, todayBusinessDate } from "#shared/utils/business-date.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { type TradingZone, tradingZoneFor } from "#shared/utils/trading-zone.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { findBrand$, findDevice$, findStore$ } from "#ui/db/readers.ts";
import { subscribeToBusinessDate } from "#ui/hooks/business-date.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The terminal's brand. `undefined` while it loads, and on an unpaired terminal. */
export const useBrand = (): Brand | undefined => useStream(findBrand$, useBoot().terminal.brandId);

/** The store that the signed-in user works in. `undefined` while it loads, and before one is chosen. */
export const useActiveStore = (): Store | undefined => useStream(findStore$, useSession().session?.activeStoreId);

/** Whether head office has revoked this till, which can then issue no number of an order or a receipt. */
export function useIsTillRevoked(): boolean {
  const device = useStream(findDevice$, useBoot().terminal.deviceId);
  return useReplication().connection.failureCode === "DEVICE_REVOKED" || device?.status === "revoked";
}

export const useInventoryOn = (): boolean => isInventoryEnabled(useBrand());

/** The active store's time zone, as a stable reference. */
export const useStoreZone = (): TradingZone | undefined => useStoreZoneOf(useBrand(), useActiveStore());

export function useStoreZoneOf(brand: Brand | undefined, store: Store | undefined): TradingZone | undefined {
  const country = brand?.countryCode;
  const brandZone = brand?.timeZone;
  const storeZone = store?.timeZone;
  const hasStore = store !== undefined;
  return useMemo(() => {
    if (!country) return undefined;
    const zone = tradingZoneFor(country, storeZone, brandZone);
    // In a country with one time zone there is no need to wait for the store.
    return hasStore || zone.kind === "offset" ? zone : undefined;
  }, [country, brandZone, storeZone, hasStore]);
}

/** Today's date at the active store. The component renders again at the store's midnight. */
export const useBusinessDate = (): BusinessDate | undefined => useBusinessDateIn(useStoreZone());

export function useBusinessDateIn(zone: TradingZone | undefined): BusinessDate | undefined {
  return useSyncExternalStore(subscribeToBusinessDate, () => zone && todayBusinessDate(zone));
}

/** Whether it is after midnight, and not morning yet. The component renders again when that changes. */
export const useIsNightIn = (zone: TradingZone): boolean =>
  useSyncExternalStore(subscribeToBusinessDate, () => isNightIn(currentInstant(), zone));
