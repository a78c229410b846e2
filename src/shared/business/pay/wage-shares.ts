/*
 * Divides a salary accrual among the places that pay the wage, so that no unit of money is lost or
 * paid twice. Each accrued month is cut where the wage periods cut it, the pieces are priced day
 * by day, and the pieces of one place are then gathered into its share. Adjustments that no month
 * holds go to the place that pays today. Days, month amounts and the grand total are each checked
 * on the way, and a mismatch throws.
 */
import {
  type AccrualBasis,
  type AccruedMonth,
  type SalaryAccrual,
  sumWithAdjustments,
} from "#shared/business/pay/salary-accrual.ts";
import { HEAD_OFFICE, type WagePeriod, wagePlaceOn } from "#shared/business/pay/wage-places.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { appError } from "#shared/errors.ts";
import { businessDateSpan } from "#shared/utils/business-date.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { money } from "#shared/utils/money.ts";
import { multiplyDivide, sumOf } from "#shared/utils/whole-numbers.ts";

/** One place's part of an accrual. Its months hold only the days that this place pays. */
export interface WageShare extends SalaryAccrual {
  /** A store id, or `HEAD_OFFICE`. */
  readonly place: string;
}

/** The shares come in the order in which their places first pay. Throws unless they add up to the accrual. */
export function splitAccrualByPlace(
  accrual: SalaryAccrual,
  periods: readonly WagePeriod[],
  { today, currencyCode }: Pick<AccrualBasis, "today" | "currencyCode">,
): WageShare[] {
  const partsByPlace = groupBy(
    accrual.months.flatMap((month) => splitMonth(month, periods, currencyCode)),
    ({ place }) => place,
  );
  // Today can lie before the first period, for a person who has yet to start; the first place then
  // stands in.
  const paysToday = wagePlaceOn(periods, today) ?? periods[0]?.place ?? HEAD_OFFICE;
  // The place may have no accrued month yet. Without an empty entry the adjustments would reach no
  // share.
  if (accrual.unmatchedAdjustments.length > 0 && !partsByPlace.has(paysToday)) partsByPlace.set(paysToday, []);

  const shares = [...partsByPlace].map(([place, parts]) => {
    const months = parts.map(({ part }) => part);
    const unmatchedAdjustments = place === paysToday ? accrual.unmatchedAdjustments : [];
    const nets = months.map(({ net }) => net);
    return { place, months, unmatchedAdjustments, total: sumWithAdjustments(nets, unmatchedAdjustments, currencyCode) };
  });
  const sum = sumOf(shares.map(({ total }) => total.amount));
  if (sum !== accrual.total.amount) {
    throw appError("INTERNAL_ERROR", `The wage shares total ${sum} but the accrual is ${accrual.total.amount}.`);
  }
  return shares;
}

export const shareAt = (shares: readonly WageShare[], place: string): WageShare | undefined =>
  shares.find((share) => share.place === place);

/** Rounds the running total and not each part, so that the parts add up to the month. The last takes the adjustments. */
function splitMonth(month: AccruedMonth, periods: readonly WagePeriod[], currencyCode: CurrencyCode) {
  const segments = segmentsOf(month, periods);
  // In a 30-day month at 1000, pieces of 5, 5 and 20 days get 167, 333 - 167 = 166 and 1000 - 333
  // = 667. Rounded one by one they would make 1001.
  let days = 0;
  let handedOut = 0;
  const parts = segments.map(({ place, ...segment }, at) => {
    days += segment.daysCovered;
    const amount = money(multiplyDivide(month.rate.amount, days, month.daysInMonth) - handedOut, currencyCode);
    handedOut += amount.amount;
    const adjustments = at === segments.length - 1 ? month.adjustments : [];
    const net = sumWithAdjustments([amount], adjustments, currencyCode);
    const whole = segment.daysCovered === month.daysInMonth;
    // The order matters: the segment's dates and day count must overwrite those of the month.
    return { place, part: { ...month, ...segment, whole, amount, adjustments, net } };
  });
  if (handedOut !== month.amount.amount) {
    throw appError(
      "INTERNAL_ERROR",
      `${month.year}-${month.month} accrued ${month.amount.amount} but its place shares total ${handedOut}.`,
    );
  }
  return parts;
}

function segmentsOf(month: AccruedMonth, periods: readonly WagePeriod[]) {
  const segments = periods.flatMap((period) => {
    // Clips the period to the month; a last period without an end runs to the month's end. If the
    // start falls after the end, the two don't overlap.
    const from = period.from > month.from ? period.from : month.from;
    const to = period.to && period.to < month.to ? period.to : month.to;
    return from > to ? [] : [{ place: period.place, from, to, daysCovered: businessDateSpan(from, to) }];
  });
  const covered = sumOf(segments.map(({ daysCovered }) => daysCovered));
  if (covered !== month.daysCovered) {
    throw appError(
      "INTERNAL_ERROR",
      `${month.from} to ${month.to} is ${month.daysCovered} paid days but the wage places cover ${covered} of them. Every paid day must belong to exactly one place.`,
    );
  }
  return segments;
}
