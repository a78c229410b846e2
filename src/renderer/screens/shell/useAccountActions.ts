import { useBoot } from "#ui/boot/boot-value.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useSession } from "#ui/session/session-value.ts";

/** What the account menu offers. Its keys and the list of keys go by the same. */
export function useAccountActions() {
  const { session, user } = useSession();
  const brand = useTolerantStream("quick switch", findBrand$, useBoot().terminal.brandId);
  return {
    switchStaff: brand?.quickSwitchEnabled === true && user !== null && session?.activeStoreId !== undefined,
  };
}
