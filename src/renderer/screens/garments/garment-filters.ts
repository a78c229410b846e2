import { type BusinessDate, shiftBusinessDate } from "#shared/utils/business-date.ts";
import type { GarmentFilters } from "#ui/db/workshop/garment-list.ts";
import type { DayRange } from "#ui/db/workshop/garment-rows.ts";
import { countFilters } from "#ui/hooks/useListFilters.ts";

/** The filters as the counter chose them. */
export interface FilterChoice extends Omit<GarmentFilters, "takenRange" | "dueRange" | "quarantined"> {
  /** "today" follows the clock; `null` is every day. */
  readonly taken: DayRange | "today" | null;
  /** "overdue" is every day before today. */
  readonly due: DayRange | "overdue" | null;
  /** Only the pooled garments that designers keep handing back. */
  readonly stuckOnly: boolean;
}

/** The end of a range that has none. */
export const LAST_DAY: BusinessDate = "9000-01-01";

export const NO_FILTERS: FilterChoice = {
  statuses: [],
  businessLines: [],
  tiers: [],
  taken: null,
  due: null,
  release: null,
  stuckOnly: false,
};

export const DEFAULT_FILTERS: FilterChoice = { ...NO_FILTERS, taken: "today", release: "held" };

/** Unfinished garments that were promised for an earlier day, whenever they were taken. */
export const OVERDUE: FilterChoice = {
  ...NO_FILTERS,
  due: "overdue",
  statuses: ["pending", "with_designer", "returned_from_designer"],
};

export const dueRangeOf = (due: FilterChoice["due"], today: BusinessDate | undefined): DayRange | null => {
  if (due !== "overdue") return due;
  return today ? { from: "0001-01-01", to: shiftBusinessDate(today, -1) } : null;
};

/** What the toggle of the garments that are back from an artisan sets. */
export const returnedToggle = (isOn: boolean): Partial<FilterChoice> =>
  isOn
    ? { release: null, taken: null, statuses: ["returned_from_designer"], stuckOnly: false }
    : { release: "held", taken: "today", statuses: [] };

export const isShowingReturned = ({ release, taken, statuses }: FilterChoice): boolean =>
  release === null && taken === null && statuses.length === 1 && statuses[0] === "returned_from_designer";

export const stuckToggle = (isOn: boolean, choice: FilterChoice): Partial<FilterChoice> =>
  isOn ? { stuckOnly: true, taken: null, release: "released", ...showingPending(choice) } : { stuckOnly: false };

/** What the toggle of the garments that are held since earlier days sets. */
export const backlogChoice = (choice: FilterChoice): Partial<FilterChoice> => ({
  taken: null,
  ...showingPending(choice),
  ...(choice.release === "released" && releaseChoice("held")),
});

/** A stuck or held garment is pending, and a choice of only other statuses would hide it. */
const showingPending = ({ statuses }: FilterChoice): Partial<FilterChoice> =>
  statuses.includes("pending") ? {} : { statuses: [] };

/** A held garment is never stuck in the pool. */
export const releaseChoice = (release: FilterChoice["release"]): Partial<FilterChoice> =>
  release === "held" ? { release, stuckOnly: false } : { release };

/** "Ready" finds nothing among what waits at the counter since today. Whoever pressed it wants only that dropped. */
export const isOnlyNarrowedStart = ({ taken, release, ...others }: FilterChoice): boolean =>
  (taken === "today" || release === "held") && countFilters(others) > 0;
