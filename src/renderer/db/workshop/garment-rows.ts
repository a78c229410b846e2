import { calculateLineTotal, garmentContributionOf } from "#shared/business/orders/order-figures.ts";
import { type BusinessLineWorkflow, resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import { promisedDateFor } from "#shared/business/workshop/trials.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import { type Money, money } from "#shared/utils/money.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/** What every list of the workshop shows of a garment. */
export interface GarmentRow extends GarmentWithOrder {
  /** The garment's id. It lets an unchanged row keep its reference when the rows around it move. */
  readonly id: string;
  /** Resolved now: a rush garment of a line that no longer prices rush work reads `normal`. */
  readonly tier: PricingTier;
  readonly dueDate: BusinessDate | undefined;
  readonly lineTotal: Money;
}

/** Both days are included. */
export interface DayRange {
  readonly from: BusinessDate;
  readonly to: BusinessDate;
}

export const garmentRowOf = (
  { garment, order }: GarmentWithOrder,
  workflow: BusinessLineWorkflow | undefined,
  currencyCode: CurrencyCode,
): GarmentRow => ({
  id: garment.id,
  garment,
  order,
  tier: resolvePricingTier(workflow, order.businessLine, garment.pricingTier),
  dueDate: promisedDateFor(garment, order),
  lineTotal: money(calculateLineTotal(garmentContributionOf(garment)), currencyCode),
});

export const isOverdue = ({ dueDate }: Pick<GarmentRow, "dueDate">, today: BusinessDate): boolean =>
  dueDate !== undefined && dueDate < today;

/** A garment without a due day fails every range. */
export const matchesDue = ({ dueDate }: Pick<GarmentRow, "dueDate">, range: DayRange | null | undefined): boolean =>
  !range || (dueDate !== undefined && range.from <= dueDate && dueDate <= range.to);

/** The instants of a range of days at a store, as a condition of a selector. */
export const instantBounds = ({ from, to }: DayRange, zone: TradingZone) => ({
  $gte: businessDateRangeInZone(from, zone).from,
  $lt: businessDateRangeInZone(to, zone).to,
});

export const isWithinBounds = (instant: string, { $gte, $lt }: ReturnType<typeof instantBounds>): boolean =>
  $gte <= instant && instant < $lt;

/** A filter of chips with none chosen passes everything. */
export const isChosen = <T>(chosen: readonly T[] | undefined, value: T): boolean =>
  !chosen?.length || chosen.includes(value);
