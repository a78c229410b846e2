/*
 * Combines the list filters, the brand, the rack and the live station data into one model for the
 * shelves screen. The settled search term and the chosen filters flow from `useListFilters` into
 * the station stream.
 */
import { type ShelfFilters, type ShelfStation, shelfStation$ } from "#ui/db/shelves/shelf-station.ts";
import { useShelfRack } from "#ui/features/shelves/useShelfRack.ts";
import { useBrand, useBusinessDate } from "#ui/hooks/frame.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useListFilters } from "#ui/hooks/useListFilters.ts";
import { useStationInput } from "#ui/hooks/workshop.ts";

const NO_FILTERS: ShelfFilters = { businessLines: [], overdueOnly: false };

export type ShelvesModel = ReturnType<typeof useShelves>;

export function useShelves() {
  const filtering = useListFilters(NO_FILTERS);
  return {
    ...filtering,
    brand: useBrand(),
    rack: useShelfRack(),
    station: useShelfStation(filtering.search.settled, filtering.filters),
  };
}

function useShelfStation(term: string, filters: ShelfFilters): ShelfStation | undefined {
  const input = useStationInput();
  const today = useBusinessDate();
  // Until both the input and the business date are there, the stream receives a falsy value
  // instead of a query.
  return useStream(shelfStation$, input && today && { ...input, ...filters, today, term });
}
