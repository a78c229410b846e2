/*
 * Builds the schema fragments that describe one day of a working week.
 */
import { TIME_OF_DAY_PATTERN } from "#shared/constants/calendars.ts";
import { fragment } from "#shared/schema/fragment.ts";

/** An ISO weekday: Monday is 1 and Sunday 7. */
export const weekdayProperty = (description: string) =>
  fragment({ type: "integer", minimum: 1, maximum: 7, multipleOf: 1, description });

/** Hours and minutes on the 24-hour clock, `09:30`. */
export const timeOfDayProperty = (description: string) =>
  fragment({ type: "string", minLength: 5, maxLength: 5, pattern: TIME_OF_DAY_PATTERN, description });

/**
 * `end` falls on the same day as `start`, so a shift past midnight does not fit one entry. Times
 * have a fixed width and compare correctly as text: `09:30` sorts before `18:00`.
 */
export const workDayProperty = () =>
  fragment({
    type: "object",
    properties: {
      weekday: weekdayProperty("The ISO weekday worked."),
      start: timeOfDayProperty("When the working day begins."),
      end: timeOfDayProperty("When it ends, later on the same day."),
    },
    required: ["weekday", "start", "end"],
  });
