import { useBoot } from "#ui/boot/boot-value.ts";
import { type AssignableRoster, assignableRoster$ } from "#ui/db/workshop/roster.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The active store, as the input of a live read. */
export function useBranch() {
  const { brandId } = useBoot().terminal;
  const storeId = useSession().session?.activeStoreId;
  return brandId && storeId ? { brandId, storeId } : undefined;
}

/** What every list of the workshop is read with. */
export function useStationInput() {
  const thisDeviceId = useBoot().terminal.deviceId;
  const branch = useBranch();
  const brand = useBrand();
  const zone = useStoreZone();
  if (!branch || !brand || !zone) return undefined;
  return { ...branch, thisDeviceId, zone, workflow: brand.businessLineWorkflow, currencyCode: brand.currencyCode };
}

export const useAssignableRoster = (): AssignableRoster | undefined => useStream(assignableRoster$, useBranch());
