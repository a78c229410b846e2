/*
 * Ties the workshop's streams to the station or branch in use. Each hook builds the input for its
 * stream and hands it to `useStream`, so a change of station, filter or term reaches the query
 * through that input.
 */
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { declines$ } from "#ui/db/workshop/declines.ts";
import { heldBacklog$, pooledGarments$, returnedFromArtisan$ } from "#ui/db/workshop/garment-counts.ts";
import { type GarmentFilters, garmentList$ } from "#ui/db/workshop/garment-list.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useBranch, useStationInput } from "#ui/hooks/workshop.ts";

/* The garment list's live reads at the active store. Each returns `undefined` while it loads. */

export function useGarmentList(term: string, filters: GarmentFilters) {
  const input = useStationInput();
  return useStream(garmentList$, input && { ...input, ...filters, term });
}

export function useHeldBacklog(from: BusinessDate | undefined) {
  const input = useStationInput();
  // Both the station and the day must be known first; until then a falsy value stands in for the
  // input.
  return useStream(heldBacklog$, input && from && { ...input, from });
}

export const useReturnedFromArtisan = () => useStream(returnedFromArtisan$, useStationInput());
export const usePooledGarments = () => useStream(pooledGarments$, useStationInput());
export const usePoolDeclines = () => useStream(declines$, useBranch());
