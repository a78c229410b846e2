import type { PayoutLedger } from "#shared/business/pay/payout-ledger.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Acting } from "#ui/db/acting.ts";
import { payoutLedger$ } from "#ui/db/pay/ledger.ts";
import { useBrand, useBusinessDateIn, useStoreZone } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useActing } from "#ui/hooks/useActing.ts";

/** What every pay screen needs before it can read anything. */
export interface PayDesk {
  readonly context: Acting;
  readonly brand: Brand;
  readonly zone: TradingZone;
  /** Changes at the branch's midnight. */
  readonly today: BusinessDate;
}

export function usePayDesk(): PayDesk | undefined {
  const context = useActing();
  const brand = useBrand();
  const zone = useStoreZone();
  const today = useBusinessDateIn(zone);
  if (!context || !brand || !zone || !today) return undefined;
  return { context, brand, zone, today };
}

/** `null` while the till is still receiving its data; `undefined` while it loads or is not `enabled`. */
export function usePayoutLedger(
  { context, brand: { calendarSystem }, today }: PayDesk,
  { enabled = true, designerId }: { readonly enabled?: boolean; readonly designerId?: string } = {},
): PayoutLedger | null | undefined {
  const { brandId, storeId, currencyCode } = context;
  return useStream(payoutLedger$, enabled && { brandId, storeId, currencyCode, calendarSystem, today, designerId });
}
