import { useBoot } from "#ui/boot/boot-value.ts";
import type { ActingUser } from "#ui/db/acting.ts";
import type { LeaveContext } from "#ui/db/attendance/leave.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

/** The clock belongs to the branch that the till is paired with, so it works while nobody is signed in. */
export function usePairedBranch(): Branch | undefined {
  const { brandId, storeId } = useBoot().terminal;
  return brandId && storeId ? { brandId, storeId } : undefined;
}

/** `undefined` while nobody is signed in, or their rights are still loading. */
export function useClockContext(branch: Branch | undefined): ActingUser | undefined {
  const { status, user, roleConfigs, authorizationReady } = useSession();
  const actor = useActor()();
  if (!branch || status !== "signed-in" || !authorizationReady || !user) return undefined;
  return { ...branch, actor, user, roleConfigs };
}

/** For the active store. `undefined` while the user or the brand loads. */
export function useLeaveContext(): LeaveContext | undefined {
  const brand = useBrand();
  const storeId = useSession().session?.activeStoreId;
  const context = useClockContext(brand && storeId ? { brandId: brand.id, storeId } : undefined);
  return brand && context && { ...context, countryCode: brand.countryCode };
}
