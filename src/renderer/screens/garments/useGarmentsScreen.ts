/*
 * Turns the user's filter choice and search term into the query for the garment list, and gathers
 * the other reads the screen shows beside it. The choice may hold relative values such as "today",
 * which are resolved against the business date on each render. The unresolved choice is returned
 * as well, and the check for a narrowed list compares that one with the defaults.
 */
import { sameJson } from "#ui/db/store/plain.ts";
import type { GarmentFilters } from "#ui/db/workshop/garment-list.ts";
import { useBrand, useBusinessDate, useStoreZone } from "#ui/hooks/frame.ts";
import { useListFilters } from "#ui/hooks/useListFilters.ts";
import { useAssignableRoster } from "#ui/hooks/workshop.ts";
import { useAskedView } from "#ui/routes/asked-view.ts";
import {
  DEFAULT_FILTERS,
  dueRangeOf,
  isOnlyNarrowedStart,
  LAST_DAY,
  NO_FILTERS,
  OVERDUE,
} from "#ui/screens/garments/garment-filters.ts";
import { useGarmentList, useHeldBacklog, useReturnedFromArtisan } from "#ui/screens/garments/garment-reads.ts";
import { useQuarantine } from "#ui/screens/garments/useQuarantine.ts";

export type GarmentsModel = ReturnType<typeof useGarmentsScreen>;

/** The garment list's filters and what they read. What is done to the garments is in `useGarmentActions`. */
export function useGarmentsScreen() {
  const today = useBusinessDate();
  const { filters: choice, ...filtering } = useListFilters(NO_FILTERS, DEFAULT_FILTERS);
  const { search, filter, hasOtherFilters, clearOthers } = filtering;
  const roster = useAssignableRoster();
  const quarantine = useQuarantine(roster);

  useAskedView((view) => {
    if (view !== "overdue") return;
    filter(OVERDUE);
    search.settle("");
  });

  const { taken, due, stuckOnly, ...chosen } = choice;
  // "today" becomes a range of that single day, or null while the business date is not known. This
  // range also goes to the backlog and the caller; only the list gets the later end.
  const takenRange = taken === "today" ? (today ? { from: today, to: today } : null) : taken;
  // `quarantined` is null when `stuckOnly` is off or the quarantine is still loading. An empty id
  // list is truthy and so stays a list.
  const filters: GarmentFilters = {
    ...chosen,
    // What was taken while the clock was ahead bears a later day, and waits at the counter today.
    takenRange: taken === "today" && takenRange ? { ...takenRange, to: LAST_DAY } : takenRange,
    dueRange: dueRangeOf(due, today),
    quarantined: (stuckOnly && quarantine?.ids) || null,
  };
  // A term of spaces alone counts as no search.
  const hasTerm = search.settled.trim() !== "";
  const keepsSome = !hasTerm && isOnlyNarrowedStart(choice);

  return {
    ...filtering,
    brand: useBrand(),
    zone: useStoreZone(),
    roster,
    list: useGarmentList(search.settled, filters),
    backlog: useHeldBacklog(takenRange?.from),
    returned: useReturnedFromArtisan(),
    quarantine,
    choice,
    takenRange,
    /** Offered when nothing is listed. */
    clearing: {
      search,
      hasOtherFilters,
      keepsSome,
      clearOthers: () => (keepsSome ? filter({ taken: null, release: null }) : clearOthers()),
    },
    isNarrowed: hasTerm || !sameJson(choice, DEFAULT_FILTERS),
  };
}
