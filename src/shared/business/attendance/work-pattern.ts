import { TIME_OF_DAY_PATTERN } from "#shared/constants/calendars.ts";
import { type BusinessDate, minutesOfDay } from "#shared/utils/business-date.ts";

interface WorkingDay {
  readonly weekday: number;
  readonly start: string;
  readonly end: string;
}

const TIME_OF_DAY = new RegExp(TIME_OF_DAY_PATTERN);

/** Returns the first problem with a weekly work pattern. */
export function workPatternProblem(week: readonly WorkingDay[]): string | undefined {
  const weekdays = new Set<number>();
  for (const { weekday, start, end } of week) {
    if (!Number.isInteger(weekday) || weekday < 1 || weekday > 7) return "A weekday is Monday (1) to Sunday (7).";
    if (weekdays.has(weekday)) return "A weekday appears twice in the week.";
    weekdays.add(weekday);
    if (!TIME_OF_DAY.test(start) || !TIME_OF_DAY.test(end)) return "A time is HH:MM, 24-hour.";
    if (minutesOfDay(end) <= minutesOfDay(start)) return "A working day ends after it starts, on the same day.";
  }
  return undefined;
}

interface DatedPattern {
  readonly id: string;
  readonly from: BusinessDate;
  readonly cancelledAt?: string;
}

/**
 * Returns the person's last pattern to begin on or before the day. Of two that begin on the same day, the newer wins.
 */
export function patternInForce<P extends DatedPattern>(patterns: readonly P[], day: BusinessDate): P | undefined {
  let inForce: P | undefined;
  for (const pattern of patterns) {
    if (pattern.cancelledAt || pattern.from > day) continue;
    const isLater = !inForce || (pattern.from === inForce.from ? pattern.id > inForce.id : pattern.from > inForce.from);
    if (isLater) inForce = pattern;
  }
  return inForce;
}
