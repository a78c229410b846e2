/*
 * Checks the inputs for working weeks, punches, leave, holidays, attendance settings and the
 * choice of wage place. Valid samples are spread into the rows with a field or two changed, and
 * `outcomeOf` turns each parse into a value or a list of refusals for the comparison at the end.
 */
import { expect, test } from "vitest";
import {
  createPunchCorrectionSchema,
  createTimePunchSchema,
  setWorkPatternSchema,
  setWorkPatternsSchema,
  updateAttendanceSettingsSchema,
} from "#shared/inputs/attendance.ts";
import { changeCountryHolidaySchema, createClosedDaySchema } from "#shared/inputs/holidays.ts";
import { createLeaveMarkSchema } from "#shared/inputs/leave.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import { setBrandWagePlaceSchema, setPersonWagePlaceSchema } from "#shared/inputs/wage-places.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * The end must be later than the start: 09:00 to 09:00 is refused, and so is 22:00 to 02:00, since
 * a day cannot run over midnight.
 */
const monday = { weekday: 1, start: "09:00", end: "17:30" };
/**
 * An empty `week` is valid and means days off throughout. The schema for several people takes the
 * same fields plus `userIds`.
 */
const pattern = { from: "2026-03-02", week: [monday], tracksAttendance: false };
/**
 * Unknown keys are treated differently by depth: one inside `settings` is dropped, one beside it
 * is refused.
 */
const settings = { tracksSalaried: true, tracksPerPiece: false, defaultDayOff: 5 };
/**
 * Carries no time. A new punch that sends `at` parses to this object without it, so the sender
 * cannot set the time here; a correction can.
 */
const punch = { clientPunchId: "p1", storeId: "s1", userId: "u1", kind: "in" };
/**
 * The time is in UTC. The refused row writes the same moment as 09:00+03:30, which is 05:30Z, so
 * it is the notation that is refused and not the time.
 */
const correction = { ...punch, at: "2026-03-02T05:30:00.000Z", reason: "Forgot" };
/**
 * Has no `to`, which is accepted for a single day, while an explicit null is refused. A blank note
 * is dropped, so the row that adds one expects this object back.
 */
const mark = {
  clientLeaveMarkId: "m1",
  storeId: "s1",
  userId: "u1",
  from: "2026-03-05",
  portion: "half",
  leaveTypeId: "t1",
};
/**
 * Shared by both wage place schemas, so that only `choice` decides: "default" is refused for a
 * brand and accepted for a person.
 */
const month = { year: 1404, month: 12 };
/**
 * Appears twice for a start of "9:00": once on the field and once on the whole week.
 */
const NO_TIME = "A time is HH:MM, 24-hour.";
/**
 * Reported on `week`, not on the day at fault.
 */
const NO_DAY = "A working day ends after it starts, on the same day.";

// A weekday sent as text yields only its own refusal, although that day also ends at 08:00, before
// its start. Repeated people are marked at each position: u1, u2, u1 gives 0 and 2. Closed days
// from 5 to 1 March and an edit without changes pass unaltered, so a successful parse does not
// prove that a range is in order.
test.each<[string, z.ZodType, unknown, unknown]>([
  ["a brand that follows itself", setBrandWagePlaceSchema, { ...month, choice: "default" }, ["choice: invalid_value"]],
  [
    "a person who follows the brand",
    setPersonWagePlaceSchema,
    { ...month, choice: "default" },
    { ...month, choice: "default" },
  ],

  [
    "settings with a key too many",
    updateAttendanceSettingsSchema,
    { settings: { ...settings, other: 1 } },
    { settings },
  ],
  [
    "a setting beside the settings",
    updateAttendanceSettingsSchema,
    { settings, defaultDayOff: 5 },
    [": unrecognized_keys"],
  ],

  ["a week of days off", setWorkPatternSchema, { ...pattern, week: [] }, { ...pattern, week: [] }],
  [
    "a day twice",
    setWorkPatternSchema,
    { ...pattern, week: [monday, monday] },
    ["week: A weekday appears twice in the week."],
  ],
  [
    "a night shift",
    setWorkPatternSchema,
    { ...pattern, week: [{ ...monday, start: "22:00", end: "02:00" }] },
    [`week: ${NO_DAY}`],
  ],
  [
    "a day without length",
    setWorkPatternSchema,
    { ...pattern, week: [{ ...monday, end: "09:00" }] },
    [`week: ${NO_DAY}`],
  ],
  [
    "a time of one digit",
    setWorkPatternSchema,
    { ...pattern, week: [{ ...monday, start: "9:00" }] },
    [`week.0.start: ${NO_TIME}`, `week: ${NO_TIME}`],
  ],
  [
    "a weekday as text",
    setWorkPatternSchema,
    { ...pattern, week: [{ ...monday, weekday: "1", end: "08:00" }] },
    ["week.0.weekday: invalid_value"],
  ],
  ["a week for nobody", setWorkPatternsSchema, { ...pattern, userIds: [] }, ["userIds: too_small"]],
  [
    "a week for one person twice",
    setWorkPatternsSchema,
    { ...pattern, userIds: ["u1", "u2", "u1"] },
    ["userIds.0: duplicate", "userIds.2: duplicate"],
  ],

  [
    "days that end before they start",
    createClosedDaySchema,
    { from: "2026-03-05", to: "2026-03-01", name: "Eid" },
    { from: "2026-03-05", to: "2026-03-01", name: "Eid" },
  ],
  [
    "an edit that says nothing",
    changeCountryHolidaySchema,
    { countryHolidayId: "h1", change: "edit" },
    { countryHolidayId: "h1", change: "edit" },
  ],

  ["leave for a day", createLeaveMarkSchema, { ...mark, note: " " }, mark],
  [
    "leave without a type or an end",
    createLeaveMarkSchema,
    { ...mark, to: null, leaveTypeId: "" },
    ["to: Must be a valid date.", "leaveTypeId: A valid leave type is required."],
  ],

  ["a punch that names its time", createTimePunchSchema, { ...punch, at: correction.at }, punch],
  [
    "a corrected punch",
    createPunchCorrectionSchema,
    { ...correction, replacesPunchId: "p0" },
    { ...correction, replacesPunchId: "p0" },
  ],
  [
    "a correction in local time, without a reason",
    createPunchCorrectionSchema,
    { ...correction, at: "2026-03-02T09:00:00+03:30", reason: " " },
    ["at: Must be a valid date and time.", "reason: A reason is required."],
  ],
])("%s", (_, schema, input, outcome) => {
  // The strict comparison is what proves that extra keys, such as the time of a new punch, are
  // gone from the result.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
