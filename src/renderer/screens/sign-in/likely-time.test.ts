/*
 * Checks the guessed day and time for four pairs of last known time and present clock, with `%s`
 * taking the name of each case from its first column.
 */
import { expect, test } from "vitest";
import { likelyTime } from "#ui/screens/sign-in/likely-time.ts";

test.each([
  ["the shop closed in the evening", "2026-12-26T20:10", "2015-01-01T00:01", "2026-12-27", "09:00"],
  ["or worked past midnight", "2026-12-27T01:30", "2015-01-01T00:01", "2026-12-27", "09:00"],
  ["the power failed at noon", "2026-12-27T12:05", "2015-01-01T00:01", "2026-12-27", "12:05"],
  ["somebody set back a clock that was a day ahead", "2026-12-28T19:00", "2026-12-27T20:15", "2026-12-27", "20:15"],
])("%s", (_, last, clock, day, time) => {
  // The offset stands in the text, so the machine's own time zone has no influence.
  const inTehran = (text: string) => Date.parse(`${text}+03:30`);
  const reading = { time: inTehran(last), clock: inTehran(clock) };
  expect(likelyTime(reading, { kind: "offset", minutes: 210 })).toEqual({ day, time });
});
