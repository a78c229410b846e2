import { useCallback, useState } from "react";
import { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";

/** The search and the filters of a list. `none` are the filters that leave nothing out. */
export function useListFilters<Filters extends object>(none: Filters, start = none) {
  const search = useSettledTerm();
  const [filters, setFilters] = useState(start);
  const clearOthers = () => setFilters(none);
  return {
    search,
    filters,
    /** A stable reference. */
    filter: useCallback((change: Partial<Filters>) => setFilters((current) => ({ ...current, ...change })), []),
    ...appliedCounts(search, filters),
    clearOthers,
    clearAll() {
      search.settle("");
      clearOthers();
    },
  };
}

/** `filters` are those in force, if they are not all that were chosen. */
export function appliedCounts({ settled }: { readonly settled: string }, filters: object) {
  const others = countFilters(filters);
  return { appliedCount: others + Number(settled.trim() !== ""), hasOtherFilters: others > 0 };
}

export const countFilters = (filters: object): number =>
  Object.values(filters).filter((filter) => (Array.isArray(filter) ? filter.length > 0 : filter)).length;
