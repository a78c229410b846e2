import { expect, test } from "vitest";
import { workPatternProblem } from "#shared/business/attendance/work-pattern.ts";

const monday = { weekday: 1, start: "09:00", end: "18:00" };
test.each([
  [[], undefined],
  [[monday, { ...monday, weekday: 7, end: "23:59" }], undefined],
  [[{ ...monday, weekday: 0 }], "A weekday is Monday (1) to Sunday (7)."],
  [[monday, monday], "A weekday appears twice in the week."],
  [[{ ...monday, end: "24:00" }], "A time is HH:MM, 24-hour."],
  [[{ ...monday, end: "09:00" }], "A working day ends after it starts, on the same day."],
])("the work pattern %j has the problem: %s", (week, problem) => {
  expect(workPatternProblem(week)).toBe(problem);
});
