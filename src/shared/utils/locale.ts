import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";

/** Numbers and numeric dates are written with the digits 0 to 9 in every language. */
export const FORMATTING_LOCALE = "en";

/** The fallback for a language without texts. */
export const DEFAULT_LANGUAGE: LanguageCode = "en";

const UNICODE_CALENDARS = { jalali: "persian", gregorian: "gregory" } as const satisfies Record<CalendarSystem, string>;

export const unicodeCalendarFor = (calendarSystem: CalendarSystem) => UNICODE_CALENDARS[calendarSystem];
