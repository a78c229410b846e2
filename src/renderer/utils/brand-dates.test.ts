/*
 * Checks days and instants as brands of four countries show them. Most cases go through the brand
 * functions; a few call `day-text.ts` directly for refusals, month names and the 12-hour clock.
 * The zones are fixed in the test, so the results do not depend on the computer's own.
 */
import { describe, expect, it } from "vitest";
import {
  type BrandDateSettings,
  dayIn,
  dayForFiles,
  dayText,
  dayWithWeekdayText,
  instantIn,
  instantText,
  weekdayDayText,
} from "#ui/utils/brand-dates.ts";
import { formatCalendarDay, formatCalendarMonth, formatTimeOfDayInZone } from "#ui/utils/day-text.ts";

const IRAN: BrandDateSettings = { calendarSystem: "jalali", countryCode: "IR" };
const PAKISTAN: BrandDateSettings = { calendarSystem: "gregorian", countryCode: "PK" };
const US: BrandDateSettings = { calendarSystem: "gregorian", countryCode: "US" };
const EMIRATES: BrandDateSettings = { calendarSystem: "gregorian", countryCode: "AE" };
/**
 * Three and a half hours ahead of UTC.
 */
const TEHRAN = { kind: "offset", minutes: 210 } as const;
const NEW_YORK = { kind: "iana", name: "America/New_York" } as const;

describe("a day", () => {
  // The first day of the Jalali year 1405, so a shift by one day would also change the month and
  // the year.
  const day = "2026-03-21";

  it("is written as the country writes it", () => {
    expect([IRAN, PAKISTAN, US, EMIRATES].map((brand) => dayText(day, brand))).toEqual([
      "1405/01/01",
      "2026/03/21",
      "03/21/2026",
      "21/03/2026",
    ]);
    // No country order applies here: the American brand gets the year first as well.
    expect([IRAN, US].map((brand) => dayForFiles(day, brand))).toEqual(["1405-01-01", "2026-03-21"]);
  });

  it("has its names in the interface language", () => {
    expect(weekdayDayText(day, EMIRATES, "en")).toBe("Sat 21/03");
    // The Jalali form names the month instead of using a slash, and the day loses its leading
    // zero.
    expect(weekdayDayText("2026-12-27", IRAN, "fa")).toBe("یکشنبه 6 دی");
    expect(dayWithWeekdayText("2026-03-25", IRAN, "fa")).toBe("چهارشنبه 5 فروردین");
    expect(dayWithWeekdayText("2026-03-05", US, "en")).toBe("Thursday, March 5");
    expect(dayWithWeekdayText("2026-03-05", EMIRATES, "ur")).toBe("جمعرات, 5 مارچ");
    // An Urdu interface still gets the Persian spelling of a Jalali month.
    expect(formatCalendarMonth(day, "jalali", "ur")).toBe("فروردین 1405");
  });

  // The first has the wrong shape and gets the hint. The other two have the right shape: 30
  // February rolls over into March, and month 13 cannot be parsed.
  it.each([
    ["2026-03-21T10:00:00Z", "Use formatInstantAsDayInZone()"],
    ["2026-02-30", "is not a real one"],
    ["2026-13-01", "is not a real one"],
  ])("is refused as %s", (text, reason) => {
    expect(() => formatCalendarDay(text, "gregorian")).toThrow(reason);
  });
});

describe("an instant", () => {
  it("falls on the day of the shop", () => {
    // 20:45 UTC plus 3:30 is 00:15 on the next day, which here is also the next Jalali year.
    expect(instantText("2026-03-20T20:45:00.000Z", IRAN, TEHRAN)).toBe("1405/01/01 00:15");
    // Clocks went forward on 8 March.
    expect(instantText("2026-03-08T12:00:00.000Z", US, NEW_YORK)).toBe("03/08/2026 8:00 AM");
  });

  it("has a noon and a midnight on the 12-hour clock", () => {
    const utc = { kind: "offset", minutes: 0 } as const;
    const at = (time: string) => formatTimeOfDayInZone(`2026-01-01T${time}:00Z`, utc, "12h");
    // Hours 0 and 12 both leave 0 when divided by 12, and must be written as 12.
    expect(["00:05", "12:00", "13:07"].map(at)).toEqual(["12:05 AM", "12:00 PM", "1:07 PM"]);
  });

  it("is shown unchanged while the shop is unknown or when it is invalid", () => {
    // Without a zone the instant is not even parsed. The two cases below have a zone, fail to
    // parse and come back through the `catch` of `instantIn`.
    expect(dayIn(IRAN, undefined, "2026-03-20T20:45:00.000Z")).toBe("2026-03-20T20:45:00.000Z");
    expect(instantIn(IRAN, TEHRAN, "")).toBe("");
    expect(instantIn(IRAN, TEHRAN, "soon")).toBe("soon");
  });
});
