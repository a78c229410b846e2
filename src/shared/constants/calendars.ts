import type { CountryCode } from "#shared/constants/country-code.ts";

/** How a brand's dates are shown and where its months begin. Stored dates are always Gregorian. */
export const CALENDAR_SYSTEMS = {
  jalali: { code: "jalali", name: "Persian (Jalali)", nativeName: "هجری شمسی" },
  gregorian: { code: "gregorian", name: "Gregorian", nativeName: "میلادی" },
} as const;
export type CalendarSystem = keyof typeof CALENDAR_SYSTEMS;

/** 1 is Monday and 7 is Sunday, in every stored weekday. */
export const ISO_WEEKDAYS = [1, 2, 3, 4, 5, 6, 7] as const;
export type IsoWeekday = (typeof ISO_WEEKDAYS)[number];

/** Only prefills the choice of a day off. */
export const DEFAULT_DAY_OFF_BY_COUNTRY = {
  PK: 7,
  IR: 5,
  US: 7,
  AE: 7,
} as const satisfies Record<CountryCode, IsoWeekday>;

export const MAX_WEEKLY_DAYS_OFF = 6;

/** `HH:MM` on the 24-hour clock. */
export const TIME_OF_DAY_PATTERN = "^([01]\\d|2[0-3]):[0-5]\\d$";
