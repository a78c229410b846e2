/*
 * Works out which account actions are on offer: `clock` passes on what the attendance hook says,
 * while `switchStaff` needs a brand with quick switching enabled, a signed-in user and a session
 * with an active store, all at once.
 */
import { useBoot } from "#ui/boot/boot-value.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import { useAttendanceOn } from "#ui/features/attendance/useAttendanceOn.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { isQuickSwitchEnabled } from "#ui/session/reach.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The account menu's actions, shared with their shortcuts and the shortcut list. */
export function useAccountActions() {
  const { session, user } = useSession();
  const brand = useTolerantStream("quick switch", findBrand$, useBoot().terminal.brandId);
  return {
    clock: useAttendanceOn(),
    switchStaff: isQuickSwitchEnabled(brand) && user !== null && session?.activeStoreId !== undefined,
  };
}
