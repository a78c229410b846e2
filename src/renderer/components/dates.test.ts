/*
 * Checks the date arithmetic of the pickers against known days in the Gregorian and Persian
 * calendars. Presets start from the current day, so their tests freeze the clock, which is
 * restored after each test. The other functions take their day as an argument, or need none.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { todayBusinessDate } from "#shared/utils/business-date.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import {
  type DatePreset,
  monthGrid,
  presetRange,
  shiftMonth,
  startOfWeek,
  weekdayNames,
} from "#ui/components/dates.ts";

afterEach(() => {
  vi.useRealTimers();
});

describe("presets", () => {
  const range = (now: string, preset: DatePreset, calendar: CalendarSystem, country: CountryCode) => {
    // Has to come first, because `presetRange` reads today's date from the clock itself.
    vi.useFakeTimers({ now: new Date(now) });
    const { from, to } = presetRange(preset, calendar, country, tradingZoneFor(country));
    return `${from} ${to}`;
  };

  // 20:45 UTC is already 00:15 on the 21st in Tehran, but 16:45 on the 20th in New York.
  it("change the day at the shop's midnight, not at midnight UTC", () => {
    vi.useFakeTimers({ now: new Date("2026-03-20T20:45:00Z") });
    expect(todayBusinessDate(tradingZoneFor("IR"))).toBe("2026-03-21");
    expect(todayBusinessDate(tradingZoneFor("US", "America/New_York"))).toBe("2026-03-20");
  });

  // Both ends count, so `last_30_days` goes back 29 days: from 1 March to 31 January.
  it.each([
    // A Friday ends the Iranian week, which began on the Saturday before.
    ["2026-12-25T08:00:00Z", "this_week", "jalali", "IR", "2026-12-19 2026-12-25"],
    // A Sunday begins the American one.
    ["2026-12-27T18:00:00Z", "this_week", "gregorian", "US", "2026-12-27 2026-12-27"],
    // 10 Dey 1405: the Persian month began on 22 December and the one before it on 22 November.
    ["2026-12-31T08:00:00Z", "this_month", "jalali", "IR", "2026-12-22 2026-12-31"],
    ["2026-12-31T08:00:00Z", "last_month", "jalali", "IR", "2026-11-22 2026-12-21"],
    ["2026-12-31T08:00:00Z", "this_month", "gregorian", "PK", "2026-12-01 2026-12-31"],
    // Esfand 1403 has 30 days: it is a leap year.
    ["2025-03-21T08:00:00Z", "last_month", "jalali", "IR", "2025-02-19 2025-03-20"],
    ["2026-03-01T08:00:00Z", "last_month", "gregorian", "AE", "2026-02-01 2026-02-28"],
    ["2026-03-01T08:00:00Z", "last_30_days", "gregorian", "AE", "2026-01-31 2026-03-01"],
  ] as const)("at %s the preset %s gives the right range (%s, %s)", (now, preset, calendar, country, expected) => {
    expect(range(now, preset, calendar, country)).toBe(expected);
  });
});

// `shiftMonth` goes to the first of the month before it adds, so the way back from February ends
// on 1 January, not on the 31st.
it("pages by months without drifting", () => {
  const next = shiftMonth("2026-01-31", "gregorian", 1);
  expect([next, shiftMonth(next, "gregorian", -1)]).toEqual(["2026-02-01", "2026-01-01"]);
  // 21 March 2026 is 1 Farvardin. The month before it has 29 days and began on 20 February.
  expect(shiftMonth("2026-03-21", "jalali", -1)).toBe("2026-02-20");
});

it("lays a month out in six weeks, starting on the country's first weekday", () => {
  // 1 August 2026 is a Saturday: the last but one day of a Pakistani week, the last of an American one.
  const { weeks } = monthGrid("2026-08-15", "gregorian", "US", "en");
  expect(weeks.map((week) => week.length)).toEqual([7, 7, 7, 7, 7, 7]);
  // Saturday is six days into a week that starts on Sunday, so six blanks come before the 1st.
  expect(weeks[0]?.filter((day) => day !== undefined)).toEqual(["2026-08-01"]);
  // The last row starts at cell 35; less the six blanks that is 29 days after the 1st, the 30th.
  expect(weeks[5]?.slice(0, 3)).toEqual(["2026-08-30", "2026-08-31", undefined]);

  const farvardin = monthGrid("2026-03-25", "jalali", "IR", "fa");
  expect(farvardin.label).toBe("فروردین 1405");
  // This 1 Farvardin is a Saturday, the first weekday in Iran, so no blank precedes it.
  expect(farvardin.weeks[0]?.[0]).toBe("2026-03-21");
  expect(farvardin.weeks.flat().filter((day) => day !== undefined)).toHaveLength(31);
});

it("names the weekdays in the interface language, starting with the country's first weekday", () => {
  expect(weekdayNames("IR", "fa").map((day) => day.narrow)).toEqual(["ش", "ی", "د", "س", "چ", "پ", "ج"]);
  // Urdu uses the short name as the narrow one, and for Monday it equals the full name.
  expect(weekdayNames("PK", "ur")[0]).toEqual({ narrow: "پیر", full: "پیر" });
  expect(weekdayNames("US", "en")[0]?.full).toBe("Sunday");
  // Friday is (5 - 6 + 7) % 7 = 6 days into the Iranian week.
  expect(startOfWeek("2026-12-25", "IR")).toBe("2026-12-19");
});
