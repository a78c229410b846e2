import { TIME_OF_DAY_PATTERN } from "#shared/constants/calendars.ts";
import { minutesOfDay } from "#shared/utils/business-date.ts";

interface WorkingDay {
  readonly weekday: number;
  readonly start: string;
  readonly end: string;
}

const TIME_OF_DAY = new RegExp(TIME_OF_DAY_PATTERN);

/** The first thing that is wrong with a weekly work pattern. */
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
