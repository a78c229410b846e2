/*
 * Checks a leave's range, settles which holidays apply to a person's branches, and counts the days
 * that the leave uses up. `resolveHolidays` merges the stored records into plain ranges, which
 * `leaveDayCount` takes together with the work patterns. Dates are compared directly with `<` and
 * `<=`, so a later date must compare as greater.
 */
import { patternInForce } from "#shared/business/attendance/work-pattern.ts";
import type { Holiday } from "#shared/collections/holiday/holiday.schema.ts";
import type { LeaveMark } from "#shared/collections/leave-mark/leave-mark.schema.ts";
import type { WorkPattern } from "#shared/collections/work-pattern/work-pattern.schema.ts";
import type { LeaveTypePay } from "#shared/constants/attendance.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { type BusinessDate, businessDateSpan, isoWeekdayOf, shiftBusinessDate } from "#shared/utils/business-date.ts";

/** Both ends are included. */
type Days = Pick<LeaveMark, "from" | "to">;
export type LeaveRange = Pick<LeaveMark, "from" | "to" | "portion">;

export function leaveMarkProblem({ from, to, portion }: LeaveRange): string | undefined {
  if (to < from) return "The last day is before the first.";
  // `leaveDayCount` halves the whole total, so a half portion over two working days would count as
  // one full day.
  return portion === "half" && to !== from ? "A half day is a single date." : undefined;
}

/**
 * Ranges that merely touch do overlap: the 1st to 3rd and the 3rd to 5th share the 3rd.
 */
export const sharesADay = (one: Days, other: Days): boolean => one.from <= other.to && other.from <= one.to;

/** Returns `undefined` when the leave type leaves the choice to the manager, who has not chosen yet. */
export const leaveMarkPaid = (pay: LeaveTypePay, chosen: boolean | undefined): boolean | undefined =>
  chosen ?? (pay === "ask" ? undefined : pay === "paid");

interface ResolvedHoliday extends Days {
  readonly name: string;
}

interface HolidayScope {
  readonly brandId: string;
  readonly countryCode: CountryCode;
  /**
   * Matched against `storeId`. With an empty list only the closed days of the whole brand remain.
   */
  readonly branches: readonly string[];
}

/**
 * Returns the country's holidays with the brand's changes applied, plus the closed days of the brand and the branches.
 */
export function resolveHolidays(holidays: readonly Holiday[], scope: HolidayScope): ResolvedHoliday[] {
  // Done before changes are looked up, so deleting a brand's change brings the country's day back.
  const live = holidays.filter(({ deletedAt }) => deletedAt === "");
  const own = live.filter(({ brandId }) => brandId === scope.brandId);
  const countryDays = live
    .filter(({ kind, brandId, countryCode }) => kind === "country" && !brandId && countryCode === scope.countryCode)
    .flatMap((day): Partial<ResolvedHoliday>[] => {
      const change = own.find(({ kind, countryHolidayId }) => kind === "brand_change" && countryHolidayId === day.id);
      if (!change) return [day];
      if (change.change === "remove") return [];
      // Both ends come from the same record. If a holiday from the 10th to the 12th is moved to
      // the 15th without a `to`, it becomes the 15th alone and does not keep the 12th as its end.
      const { from, to } = change.from ? change : day;
      return [{ from, to, name: change.name ?? day.name }];
    });
  const closedDays = own.filter(
    ({ kind, storeId }) => kind === "closed_day" && (storeId === undefined || scope.branches.includes(storeId)),
  );
  // A record without `from` is dropped, and one without `to` lasts a single day.
  return [...countryDays, ...closedDays].flatMap(({ from, to, name = "" }) =>
    from ? [{ from, to: to ?? from, name }] : [],
  );
}

type UncountedDay =
  | { readonly date: BusinessDate; readonly reason: "holiday"; readonly name: string }
  | { readonly date: BusinessDate; readonly reason: "day_off" };

export interface LeaveCount {
  readonly days: number;
  readonly uncounted: readonly UncountedDay[];
}

/**
 * `patterns` are the person's work patterns. If none is in force, no day is off. A holiday on a day off is listed as a
 * holiday.
 */
export function leaveDayCount(
  { from, to, portion }: LeaveRange,
  patterns: readonly Pick<WorkPattern, "id" | "from" | "week" | "cancelledAt">[],
  holidays: readonly ResolvedHoliday[],
): LeaveCount {
  const dates = Array.from({ length: businessDateSpan(from, to) }, (_, days) => shiftBusinessDate(from, days));
  const uncounted = dates.flatMap((date): UncountedDay[] => {
    // Looked up before the work pattern, so a date is listed once at most. Where holidays overlap,
    // the first in the list gives the name.
    const holiday = holidays.find((one) => one.from <= date && date <= one.to);
    if (holiday) return [{ date, reason: "holiday", name: holiday.name }];
    // `week` lists the working weekdays, so a day is off when no entry matches it. Without a
    // pattern the result is `undefined` and the day counts, whereas an empty `week` makes every
    // day off.
    const isOff = patternInForce(patterns, date)?.week.every(({ weekday }) => weekday !== isoWeekdayOf(date));
    return isOff ? [{ date, reason: "day_off" }] : [];
  });
  // Five dates with one holiday and one day off give 3. A half day gives 0.5, or 0 when its date
  // is uncounted.
  return { days: (dates.length - uncounted.length) * (portion === "half" ? 0.5 : 1), uncounted };
}
