import { asDateString, type DateString } from "#ui/db/ids.ts";

/**
 * The instant of an entry that joins a history of which the newest one counts. That is now, unless an earlier entry was
 * written by a clock that stood ahead: what is recorded last counts all the same.
 */
export const instantOfNewest = (earlier: readonly string[]): DateString =>
  asDateString(new Date(Math.max(Date.now(), ...earlier.map((instant) => Date.parse(instant) + 1))).toISOString());
