import type { SalaryAdjustment } from "#shared/collections/salary-adjustment/salary-adjustment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { SALARY_ADJUSTMENT_TYPES, type SalaryAdjustmentType } from "#shared/constants/staff-pay.ts";
import { type BusinessDate, businessDateSpan } from "#shared/utils/business-date.ts";
import {
  type CalendarMonth,
  calendarMonth,
  calendarMonthOf,
  isSameMonth,
  monthAfter,
  type YearMonth,
} from "#shared/utils/calendar-month.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import { type Money, money, sumMoney } from "#shared/utils/money.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

export interface SalaryTerms {
  /** The opening wage for a whole month. */
  readonly salaryAmount: Money;
  readonly salaryStartDate: BusinessDate;
  /** The last paid day. */
  readonly salaryEndDate?: BusinessDate;
  /** Cancelled ones included. */
  readonly salaryChanges: NonNullable<User["salaryChanges"]>;
}

/** The other inputs of an accrual: the branch's date, and the brand's calendar and currency. */
export interface AccrualBasis {
  readonly today: BusinessDate;
  readonly calendarSystem: CalendarSystem;
  readonly currencyCode: CurrencyCode;
}

export interface AccruedMonth extends YearMonth {
  /** The first and the last paid day. */
  readonly from: BusinessDate;
  readonly to: BusinessDate;
  readonly daysCovered: number;
  readonly daysInMonth: number;
  readonly whole: boolean;
  /** The wage for a whole month. */
  readonly rate: Money;
  /** The wage for the paid days. */
  readonly amount: Money;
  readonly adjustments: readonly SalaryAdjustment[];
  readonly net: Money;
}

export interface SalaryAccrual {
  /** Oldest first. */
  readonly months: readonly AccruedMonth[];
  /** Live adjustments for a month that has not accrued, such as the current one. They count in `total`. */
  readonly unmatchedAdjustments: readonly SalaryAdjustment[];
  readonly total: Money;
}

type Salaried = Pick<User, "salaryAmount" | "salaryStartDate" | "salaryEndDate" | "salaryChanges">;

export function salaryTermsOf(person: Salaried): SalaryTerms | undefined {
  const { salaryAmount, salaryStartDate, salaryEndDate, salaryChanges = [] } = person;
  if (!salaryAmount || !salaryStartDate) return undefined;
  return { salaryAmount, salaryStartDate, salaryChanges, ...(salaryEndDate && { salaryEndDate }) };
}

/** A month accrues at once, on its last paid day: the month's end, or the day on which the person leaves. */
export function accrueSalary(
  terms: SalaryTerms,
  adjustmentRows: readonly SalaryAdjustment[],
  { today, calendarSystem, currencyCode }: AccrualBasis,
): SalaryAccrual {
  const { salaryStartDate, salaryEndDate } = terms;
  const live = adjustmentRows.filter(({ cancelledAt }) => !cancelledAt);
  const months: AccruedMonth[] = [];
  for (let next = calendarMonthOf(salaryStartDate, calendarSystem); ; next = monthAfter(next, calendarSystem)) {
    const { year, month, first, last, daysInMonth } = next;
    const from = salaryStartDate > first ? salaryStartDate : first;
    const to = salaryEndDate && salaryEndDate < last ? salaryEndDate : last;
    if (from > to || to > today) break;

    const daysCovered = businessDateSpan(from, to);
    const rate = rateIn(next, terms);
    const amount = money(multiplyDivide(rate.amount, daysCovered, daysInMonth), rate.currencyCode);
    const adjustments = live.filter((adjustment) => isSameMonth(adjustment, { year, month }));
    const net = sumWithAdjustments([amount], adjustments, currencyCode);
    const whole = daysCovered === daysInMonth;
    months.push({ year, month, from, to, daysCovered, daysInMonth, whole, rate, amount, adjustments, net });
  }
  const unmatchedAdjustments = live.filter((adjustment) => !months.some((month) => isSameMonth(month, adjustment)));
  const nets = months.map(({ net }) => net);
  return { months, unmatchedAdjustments, total: sumWithAdjustments(nets, unmatchedAdjustments, currencyCode) };
}

export const signedAdjustmentAmount = (type: SalaryAdjustmentType, amount: Money): number =>
  SALARY_ADJUSTMENT_TYPES[type].direction === "in" ? amount.amount : -amount.amount;

export const sumWithAdjustments = (
  amounts: readonly Money[],
  adjustments: readonly SalaryAdjustment[],
  currencyCode: CurrencyCode,
): Money =>
  sumMoney(
    [
      ...amounts,
      ...adjustments.map(({ type, amount }) => money(signedAdjustmentAmount(type, amount), amount.currencyCode)),
    ],
    currencyCode,
  );

/** Of two changes for one month, the one recorded later wins. */
function rateIn({ first }: CalendarMonth, { salaryAmount, salaryChanges }: SalaryTerms): Money {
  const inForce = salaryChanges
    .filter(({ cancelledAt }) => !cancelledAt)
    .map((change) => ({ ...change, from: calendarMonth(change, change.calendarSystem).first }))
    .filter(({ from }) => from <= first)
    .sort((a, b) => compareInstants(a.from, b.from) || compareInstants(a.recordedAt, b.recordedAt));
  return inForce.at(-1)?.salaryAmount ?? salaryAmount;
}
