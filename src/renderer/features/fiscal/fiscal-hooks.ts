import { useSyncExternalStore } from "react";
import { hasFinal } from "#shared/business/fiscal/fiscal-records.ts";
import { hasFbrLine, type SoldLine } from "#shared/business/fiscal/order-lines.ts";
import { resolveFbrStanding } from "#shared/business/tax/standing.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { lacksPosId$ } from "#ui/db/fiscal/counter.ts";
import { imsDownSince, imsDownSince$ } from "#ui/db/fiscal/health.ts";
import { orderRecords$ } from "#ui/db/fiscal/records.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { rowsDeclaredToFbr } from "#ui/db/payments/record-payments.ts";
import { useActiveStore, useBrand } from "#ui/hooks/frame.ts";
import { useStream, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Whether the active store declares to the FBR. False while the brand or the store loads. */
export const useFbrTier3 = (): boolean => useTaxStanding()?.tier === 3;

/** Why this till can neither take nor return money, whoever works at it. */
export function useTillRefusal(): string | undefined {
  const t = useStrings();
  const { deviceId } = useBoot().terminal;
  const isIntegrated = useFbrTier3();
  const lacksPosId = useStream(lacksPosId$, isIntegrated && deviceId);
  return lacksPosId ? t.fbrNoPosId : undefined;
}

/** Whether the active store declares any of these lines to the FBR. */
export function useIsDeclared(businessLine: BusinessLine | undefined, lines: readonly SoldLine[]): boolean {
  const standing = useTaxStanding();
  return standing?.tier === 3 && businessLine !== undefined && hasFbrLine(standing.tax, businessLine, lines);
}

function useTaxStanding() {
  const brand = useBrand();
  const store = useActiveStore();
  return brand && store && resolveFbrStanding(brand, store);
}

/** Whether paying what an order still owes is declared to the FBR, by the rule that declares it, and costs the fee. */
export function useBalanceDeclaration({ order, garments, totals }: OrderView) {
  const standing = useTaxStanding();
  const { id, brandId, businessLine, discount: orderDiscount } = order;
  const read = useTolerantStreamState("an order's fiscal records", orderRecords$, { id, brandId });
  const records = (read.status !== "loading" && read.value) || [];
  const { computedAmountPaid: paidBefore, computedBalanceDue: balance } = totals;
  if (standing?.tier !== 3 || balance.amount === 0) return { isDeclared: false, hasFee: false };
  const sale = { businessLine, tax: standing.tax, garments, orderDiscount, paidBefore, records };
  const isDeclared = rowsDeclaredToFbr(sale, [balance], id).length > 0;
  return { isDeclared, hasFee: isDeclared && !hasFinal(records) };
}

export const useImsDownSince = (): number | undefined => useSyncExternalStore(subscribeToHealth, imsDownSince);

function subscribeToHealth(listener: () => void): () => void {
  const subscription = imsDownSince$.subscribe(listener);
  return () => subscription.unsubscribe();
}
