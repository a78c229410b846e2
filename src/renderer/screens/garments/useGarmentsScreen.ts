import { useState } from "react";
import type { GarmentFilters } from "#ui/db/workshop/garment-list.ts";
import { useBrand, useBusinessDate, useStoreZone } from "#ui/hooks/frame.ts";
import { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";
import { useAssignableRoster } from "#ui/hooks/workshop.ts";
import { useAskedView } from "#ui/routes/asked-view.ts";
import {
  DEFAULT_FILTERS,
  dueRangeOf,
  type FilterChoice,
  filterCount,
  isNarrowedBeyondDefaults,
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
  const search = useSettledTerm();
  const [choice, setChoice] = useState(DEFAULT_FILTERS);
  const roster = useAssignableRoster();
  const quarantine = useQuarantine(roster);

  useAskedView((view) => {
    if (view !== "overdue") return;
    setChoice(OVERDUE);
    search.settle("");
  });

  const { taken, due, stuckOnly, ...chosen } = choice;
  const takenRange = taken === "today" ? (today ? { from: today, to: today } : null) : taken;
  const filters: GarmentFilters = {
    ...chosen,
    // What was taken while the clock was ahead bears a later day, and waits at the counter today.
    takenRange: taken === "today" && takenRange ? { ...takenRange, to: LAST_DAY } : takenRange,
    dueRange: dueRangeOf(due, today),
    quarantined: (stuckOnly && quarantine?.ids) || null,
  };
  const hasTerm = search.settled.trim() !== "";
  const otherCount = filterCount(filters);
  const filter = (change: Partial<FilterChoice>) => setChoice((current) => ({ ...current, ...change }));
  const clearOthers = () => setChoice(NO_FILTERS);
  const keepsSome = !hasTerm && isOnlyNarrowedStart(choice, filters);

  return {
    brand: useBrand(),
    zone: useStoreZone(),
    roster,
    list: useGarmentList(search.settled, filters),
    backlog: useHeldBacklog(takenRange?.from),
    returned: useReturnedFromArtisan(),
    quarantine,
    search,
    choice,
    takenRange,
    filter,
    appliedCount: otherCount + Number(hasTerm),
    hasOtherFilters: otherCount > 0,
    /** Offered when nothing is listed. */
    clearing: {
      search,
      hasOtherFilters: otherCount > 0,
      keepsSome,
      clearOthers: () => (keepsSome ? filter({ taken: null, release: null }) : clearOthers()),
    },
    isNarrowed: hasTerm || isNarrowedBeyondDefaults(choice, filters),
    clearOthers,
    clearAll() {
      search.settle("");
      clearOthers();
    },
  };
}
