/*
 * Gives a time zone to propose for an address in the United States, and tells whether that
 * proposal is enough or the user has to choose. A row found by its code answers both: Ohio gives
 * America/New_York with `split` false, so the zone can stand, while Texas gives America/Chicago
 * with `split` true, so the zone is only a first suggestion. The District of Columbia and Puerto
 * Rico have rows too, so the table is longer than the fifty states. It is constant data in an
 * array, not a map keyed by code, so a reader has to search it.
 */
import type { UsTimeZone } from "#shared/constants/countries.ts";

/**
 * The shape that `satisfies` checks each row of the table against: a row without `split`, or with
 * a zone outside `UsTimeZone`, does not compile. Because the table is also `as const`, the check
 * does not widen it, and the codes, names and zones keep their literal types for code that derives
 * a union from them. The compiler does not compare rows with each other, so a code entered twice
 * would pass, and a search from the start would then return the earlier row.
 */
interface UsState {
  /** The postal code. */
  readonly code: string;
  /**
   * The rows are sorted by this, not by `code`: Delaware, District of Columbia, Florida run DE,
   * DC, FL. Put a new row at its name's place, and do not search the codes as if they were in
   * order.
   */
  readonly name: string;
  /** The zone proposed for a location in the state. */
  readonly defaultZone: UsTimeZone;
  /** Part of the state is in another zone, so the user who sets up a location there must be asked. */
  readonly split: boolean;
}

/** The states of a United States address, by name, with their time zones. */
export const US_STATE_TIME_ZONES = [
  { code: "AL", name: "Alabama", defaultZone: "America/Chicago", split: false },
  { code: "AK", name: "Alaska", defaultZone: "America/Anchorage", split: false },
  { code: "AZ", name: "Arizona", defaultZone: "America/Phoenix", split: true },
  { code: "AR", name: "Arkansas", defaultZone: "America/Chicago", split: false },
  { code: "CA", name: "California", defaultZone: "America/Los_Angeles", split: false },
  { code: "CO", name: "Colorado", defaultZone: "America/Denver", split: false },
  { code: "CT", name: "Connecticut", defaultZone: "America/New_York", split: false },
  { code: "DE", name: "Delaware", defaultZone: "America/New_York", split: false },
  { code: "DC", name: "District of Columbia", defaultZone: "America/New_York", split: false },
  { code: "FL", name: "Florida", defaultZone: "America/New_York", split: true },
  { code: "GA", name: "Georgia", defaultZone: "America/New_York", split: false },
  { code: "HI", name: "Hawaii", defaultZone: "Pacific/Honolulu", split: false },
  { code: "ID", name: "Idaho", defaultZone: "America/Denver", split: true },
  { code: "IL", name: "Illinois", defaultZone: "America/Chicago", split: false },
  { code: "IN", name: "Indiana", defaultZone: "America/New_York", split: true },
  { code: "IA", name: "Iowa", defaultZone: "America/Chicago", split: false },
  { code: "KS", name: "Kansas", defaultZone: "America/Chicago", split: true },
  { code: "KY", name: "Kentucky", defaultZone: "America/New_York", split: true },
  { code: "LA", name: "Louisiana", defaultZone: "America/Chicago", split: false },
  { code: "ME", name: "Maine", defaultZone: "America/New_York", split: false },
  { code: "MD", name: "Maryland", defaultZone: "America/New_York", split: false },
  { code: "MA", name: "Massachusetts", defaultZone: "America/New_York", split: false },
  { code: "MI", name: "Michigan", defaultZone: "America/New_York", split: true },
  { code: "MN", name: "Minnesota", defaultZone: "America/Chicago", split: false },
  { code: "MS", name: "Mississippi", defaultZone: "America/Chicago", split: false },
  { code: "MO", name: "Missouri", defaultZone: "America/Chicago", split: false },
  { code: "MT", name: "Montana", defaultZone: "America/Denver", split: false },
  { code: "NE", name: "Nebraska", defaultZone: "America/Chicago", split: true },
  { code: "NV", name: "Nevada", defaultZone: "America/Los_Angeles", split: false },
  { code: "NH", name: "New Hampshire", defaultZone: "America/New_York", split: false },
  { code: "NJ", name: "New Jersey", defaultZone: "America/New_York", split: false },
  { code: "NM", name: "New Mexico", defaultZone: "America/Denver", split: false },
  { code: "NY", name: "New York", defaultZone: "America/New_York", split: false },
  { code: "NC", name: "North Carolina", defaultZone: "America/New_York", split: false },
  { code: "ND", name: "North Dakota", defaultZone: "America/Chicago", split: true },
  { code: "OH", name: "Ohio", defaultZone: "America/New_York", split: false },
  { code: "OK", name: "Oklahoma", defaultZone: "America/Chicago", split: false },
  { code: "OR", name: "Oregon", defaultZone: "America/Los_Angeles", split: true },
  { code: "PA", name: "Pennsylvania", defaultZone: "America/New_York", split: false },
  { code: "PR", name: "Puerto Rico", defaultZone: "America/Puerto_Rico", split: false },
  { code: "RI", name: "Rhode Island", defaultZone: "America/New_York", split: false },
  { code: "SC", name: "South Carolina", defaultZone: "America/New_York", split: false },
  { code: "SD", name: "South Dakota", defaultZone: "America/Chicago", split: true },
  { code: "TN", name: "Tennessee", defaultZone: "America/Chicago", split: true },
  { code: "TX", name: "Texas", defaultZone: "America/Chicago", split: true },
  { code: "UT", name: "Utah", defaultZone: "America/Denver", split: false },
  { code: "VT", name: "Vermont", defaultZone: "America/New_York", split: false },
  { code: "VA", name: "Virginia", defaultZone: "America/New_York", split: false },
  { code: "WA", name: "Washington", defaultZone: "America/Los_Angeles", split: false },
  { code: "WV", name: "West Virginia", defaultZone: "America/New_York", split: false },
  { code: "WI", name: "Wisconsin", defaultZone: "America/Chicago", split: false },
  { code: "WY", name: "Wyoming", defaultZone: "America/Denver", split: false },
] as const satisfies readonly UsState[];
