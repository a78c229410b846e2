import type { PayoutLedger } from "#shared/business/pay/payout-ledger.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { payoutLedger$ } from "#ui/db/pay/ledger.ts";
import type { PayContext } from "#ui/db/pay/pay-context.ts";
import { usePaymentContext } from "#ui/features/payments/usePaymentContext.ts";
import { useBrand, useBusinessDateIn, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";

/** What every pay screen needs before it can read anything. */
export interface PayDesk {
  readonly context: PayContext;
  readonly brand: Brand;
  /** Changes at the branch's midnight. */
  readonly today: BusinessDate;
}

export function usePayDesk(): PayDesk | undefined {
  const context = usePaymentContext();
  const brand = useBrand();
  const zone = useStoreZone();
  const today = useBusinessDateIn(zone);
  if (!context || !brand || !zone || !today) return undefined;
  return { context: { ...context, zone, calendarSystem: brand.calendarSystem }, brand, today };
}

/** `null` while the till is still receiving its data; `undefined` while it loads or is not `enabled`. */
export function usePayoutLedger(
  { context, today }: PayDesk,
  { enabled = true, designerId }: { readonly enabled?: boolean; readonly designerId?: string } = {},
): PayoutLedger | null | undefined {
  const { brandId, storeId, currencyCode, calendarSystem } = context;
  return useStream(payoutLedger$, enabled && { brandId, storeId, currencyCode, calendarSystem, today, designerId });
}
