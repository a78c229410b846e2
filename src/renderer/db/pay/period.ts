import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

/** Both days are included. */
export interface Period {
  readonly from: BusinessDate;
  readonly to: BusinessDate;
}

/** The period as a query's condition on an instant. */
export const instantsOf = ({ from, to }: Period, zone: TradingZone) => ({
  $gte: businessDateRangeInZone(from, zone).from,
  $lt: businessDateRangeInZone(to, zone).to,
});
