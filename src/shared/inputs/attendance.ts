/*
 * Checks the input for attendance: a brand's settings, working weeks and punches. A time of day
 * goes into a work day, work days into a week, and both the one-person and the many-people schema
 * take that same week. The shapes of single fields are judged here, while the rules between the
 * days of a week are left to workPatternProblem.
 */
import { workPatternProblem } from "#shared/business/attendance/work-pattern.ts";
import { PUNCH_KINDS } from "#shared/constants/attendance.ts";
import { ISO_WEEKDAYS, TIME_OF_DAY_PATTERN } from "#shared/constants/calendars.ts";
import {
  businessDateSchema,
  clientIdSchema,
  dateStringSchema,
  id,
  plainObject,
  reasonSchema,
  strictObject,
  versioned,
} from "#shared/inputs/blocks.ts";
import { eachOnce, list } from "#shared/inputs/blocks/lists.ts";
import { z } from "#shared/inputs/zod.ts";

export const weekdaySchema = z.literal(ISO_WEEKDAYS);

// ── Settings of a brand ──────────────────────────────────────────────────────

export const attendanceSettingsSchema = plainObject({
  tracksSalaried: z.boolean(),
  tracksPerPiece: z.boolean(),
  defaultDayOff: weekdaySchema,
});

/** Replaces the stored settings. */
export const updateAttendanceSettingsSchema = strictObject({
  enabled: z.boolean().optional(),
  settings: attendanceSettingsSchema.optional(),
});

// ── Working weeks ────────────────────────────────────────────────────────────

const MAX_PEOPLE = 200;

export const timeOfDaySchema = z.string().regex(new RegExp(TIME_OF_DAY_PATTERN), "A time is HH:MM, 24-hour.");

export const workDaySchema = plainObject({ weekday: weekdaySchema, start: timeOfDaySchema, end: timeOfDaySchema });

/** Weekdays that it leaves out are days off. */
export const weekSchema = list(workDaySchema)
  .max(ISO_WEEKDAYS.length)
  .superRefine((week, context) => {
    // Bounds and pattern faults do not stop this step, so workPatternProblem can be handed too
    // many days or a time that is not HH:MM. Only a fault such as a wrong type keeps the week from
    // reaching it.
    const message = workPatternProblem(week);
    if (message !== undefined) context.addIssue({ code: "custom", message, input: week });
  });

/** The person's id is in the URL. */
export const setWorkPatternSchema = plainObject({
  from: businessDateSchema,
  week: weekSchema,
  tracksAttendance: z.boolean(),
});

/**
 * One week for 1 to 200 different people; a repeated id is refused. Unlike the schema for one
 * person, this one lets tracksAttendance be left out.
 */
export const setWorkPatternsSchema = plainObject({
  userIds: list(id("person")).min(1).max(MAX_PEOPLE).superRefine(eachOnce),
  from: businessDateSchema,
  week: weekSchema,
  tracksAttendance: z.boolean().optional(),
});

export const removeWorkPatternSchema = plainObject(versioned("pattern"));

// ── Punches ──────────────────────────────────────────────────────────────────

const punchShape = {
  clientPunchId: clientIdSchema,
  storeId: id("branch"),
  userId: id("person"),
  kind: z.enum(PUNCH_KINDS),
};

/** Nobody chooses the time of a punch: the writer stamps it. */
export const createTimePunchSchema = plainObject(punchShape);

/**
 * Shares punchShape with a normal punch, but here the caller must give the time.
 */
export const createPunchCorrectionSchema = plainObject({
  ...punchShape,
  at: dateStringSchema,
  reason: reasonSchema,
  /** Absent when the correction adds a missed punch. */
  replacesPunchId: id("punch").optional(),
});
