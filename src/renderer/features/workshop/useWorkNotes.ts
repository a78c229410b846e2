import { useMemo } from "react";
import { mayNeedWork, type WorkNote, workNotesFor } from "#shared/business/workshop/work-notes.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { spellsOfGarments$ } from "#ui/db/workshop/work-notes.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";

/** A stable reference, so that a garment without notes is not rendered again. */
const NONE: readonly WorkNote[] = [];

/**
 * What is to be put right on each garment, by its id. A garment is left out until that is known: in a list it waits for
 * its notes, which would push the next one's buttons down under the pointer.
 */
export function useWorkNotes(garments: readonly OrderDetail[]): ReadonlyMap<string, readonly WorkNote[]> {
  const garmentIds = garments.filter(mayNeedWork).map(({ id }) => id);
  const { status, value } = useTolerantStreamState(
    "work notes",
    spellsOfGarments$,
    garmentIds.length > 0 && { garmentIds },
  );
  return useMemo(() => {
    const spellsOf = (garment: OrderDetail) =>
      value?.get(garment.id) ?? (status === "failed" || !mayNeedWork(garment) ? [] : undefined);
    return new Map(
      garments.flatMap((garment) => {
        const spells = spellsOf(garment);
        if (!spells) return [];
        const notes = workNotesFor(garment, spells);
        return [[garment.id, notes.length > 0 ? notes : NONE]];
      }),
    );
  }, [garments, status, value]);
}
