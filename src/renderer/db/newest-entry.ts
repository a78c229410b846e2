import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { asDateString, type DateString } from "#ui/db/ids.ts";

/**
 * The timestamp for a new entry in a history where the newest entry counts. It is now, unless an earlier entry came
 * from a clock that was ahead: then it is just after that entry, so that the new one still counts.
 */
export const instantOfNewest = (earlier: readonly string[]): DateString =>
  asDateString(new Date(Math.max(currentTime(), ...earlier.map((instant) => Date.parse(instant) + 1))).toISOString());

/** For the garment's next trial, and for the end of the changes that its latest one asked for. */
export const instantAfterTrials = ({ trials = [] }: Pick<OrderDetail, "trials">): DateString =>
  instantOfNewest(trials.map(({ at }) => at));
