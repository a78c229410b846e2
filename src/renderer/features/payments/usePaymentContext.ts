import { useBoot } from "#ui/boot/boot-value.ts";
import type { PaymentWriteContext } from "#ui/db/payments/write-context.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

/** What the payment writers and `recordFinalInvoice` take. `undefined` while the user, the store or the brand loads. */
export function usePaymentContext(): PaymentWriteContext | undefined {
  const { deviceId } = useBoot().terminal;
  const { session, user, roleConfigs, authorizationReady } = useSession();
  const brand = useBrand();
  const actor = useActor()();
  const storeId = session?.activeStoreId;
  if (!authorizationReady || !user || !storeId || !brand) return undefined;
  return { actor, user, roleConfigs, brandId: brand.id, storeId, deviceId, currencyCode: brand.currencyCode };
}
