import type { InventorySettings } from "#shared/business/stock/inventory-settings.ts";
import { businessDateInZone, businessDateSpan } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

export type ReturnWindowKind = "return" | "exchange";

export interface WindowVerdict {
  readonly daysSince: number;
  /** Absent when the brand sets no limit. */
  readonly windowDays?: number;
  readonly within: boolean;
}

/** Counts the store's calendar days: the day of the sale is day 0, and the window's last day is still inside it. */
export function returnWindowFor(question: {
  readonly settings: Pick<InventorySettings, "returnWindowDays" | "exchangeWindowDays">;
  readonly kind: ReturnWindowKind;
  readonly line: { readonly createdAt: string };
  readonly now: string;
  readonly zone: TradingZone;
}): WindowVerdict {
  const { settings, kind, line, now, zone } = question;
  const span = businessDateSpan(businessDateInZone(line.createdAt, zone), businessDateInZone(now, zone));
  const daysSince = Math.max(0, span - 1);
  const windowDays = kind === "return" ? settings.returnWindowDays : settings.exchangeWindowDays;
  return windowDays === undefined
    ? { daysSince, within: true }
    : { daysSince, windowDays, within: daysSince <= windowDays };
}

export const returnWindowKindFor = (
  entryId: string,
  exchangeLines: readonly { readonly returnEntryIds: readonly string[] }[],
): ReturnWindowKind =>
  exchangeLines.some(({ returnEntryIds }) => returnEntryIds.includes(entryId)) ? "exchange" : "return";
