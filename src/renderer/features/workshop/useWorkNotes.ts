import { useMemo } from "react";
import { mayNeedWork, type WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { collectWorkNotes, spellsOfGarments$ } from "#ui/db/workshop/work-notes.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** What is to be put right on each garment, by its id. Garments without a note are left out. */
export function useWorkNotes(garments: readonly OrderDetail[]): ReadonlyMap<string, readonly WorkNote[]> {
  const garmentIds = garments.filter(mayNeedWork).map(({ id }) => id);
  const spells = useTolerantStream("work notes", spellsOfGarments$, garmentIds.length > 0 && { garmentIds });
  return useMemo(() => (spells ? collectWorkNotes(garments, spells) : new Map()), [garments, spells]);
}
