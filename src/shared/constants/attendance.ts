/** `half` is allowed only for a single day's leave. */
export const LEAVE_PORTIONS = ["whole", "half"] as const;
export type LeavePortion = (typeof LEAVE_PORTIONS)[number];

/** Whether a leave type is paid. `ask` leaves it to the person who marks the leave. */
export const LEAVE_TYPE_PAY = ["paid", "unpaid", "ask"] as const;
export type LeaveTypePay = (typeof LEAVE_TYPE_PAY)[number];

export const HOLIDAY_KINDS = {
  /**
   * Belongs to no brand and is edited in place, so moving a lunar holiday moves it for every brand that has not changed
   * it.
   */
  country: { code: "country", description: "A public holiday on the vendor’s country list." },
  /** The brand's values win over any later move of the country's day. */
  brand_change: { code: "brand_change", description: "A brand’s removal or edit of a country day." },
  closed_day: { code: "closed_day", description: "A day the brand or one branch is closed." },
} as const;

/** What a brand does to a country's holiday: stays open, or gives it dates or a name of its own. */
export const HOLIDAY_CHANGES = ["remove", "edit"] as const;

export const PUNCH_KINDS = ["in", "out"] as const;
export type PunchKind = (typeof PUNCH_KINDS)[number];

export const PUNCH_SOURCES = ["till", "phone", "dashboard"] as const;
