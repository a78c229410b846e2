import { useState } from "react";
import { type ShelfFilters, type ShelfStation, shelfStation$ } from "#ui/db/shelves/shelf-station.ts";
import { useShelfRack } from "#ui/features/shelves/useShelfRack.ts";
import { useBrand, useBusinessDate } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useSettledTerm } from "#ui/hooks/useSettledTerm.ts";
import { useStationInput } from "#ui/hooks/workshop.ts";

const NO_FILTERS: ShelfFilters = { businessLines: [], overdueOnly: false };

export type ShelvesModel = ReturnType<typeof useShelves>;

export function useShelves() {
  const search = useSettledTerm();
  const [filters, setFilters] = useState(NO_FILTERS);
  const otherCount = [filters.businessLines.length > 0, filters.overdueOnly, filters.binId].filter(Boolean).length;
  const clearOthers = () => setFilters(NO_FILTERS);
  return {
    brand: useBrand(),
    rack: useShelfRack(),
    station: useShelfStation(search.settled, filters),
    search,
    filters,
    appliedCount: otherCount + Number(search.settled.trim() !== ""),
    hasOtherFilters: otherCount > 0,
    filter: (change: Partial<ShelfFilters>) => setFilters((current) => ({ ...current, ...change })),
    clearOthers,
    clearAll() {
      search.settle("");
      clearOthers();
    },
  };
}

function useShelfStation(term: string, filters: ShelfFilters): ShelfStation | undefined {
  const input = useStationInput();
  const today = useBusinessDate();
  return useStream(shelfStation$, input && today && { ...input, ...filters, today, term });
}
