import { map, type Observable } from "rxjs";
import { mayNeedWork, type WorkNote, workNotesFor } from "#shared/business/workshop/work-notes.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

type Garment = Pick<OrderDetail, "id" | "status" | "trials" | "cutAt">;
/** By the garment's id. */
type SpellsOfGarments = ReadonlyMap<string, readonly DesignerAssignment[]>;

/** Has an entry for each of the garments. */
export const spellsOfGarments$ = (
  database: TillDatabase,
  { garmentIds }: { readonly garmentIds: readonly string[] },
): Observable<SpellsOfGarments> =>
  spellsOf(database, garmentIds).$.pipe(
    map((spells) => {
      const found = byGarment(spells);
      return new Map(garmentIds.map((id) => [id, found.get(id) ?? []]));
    }),
  );

/** Garments without a note are left out. */
const collectWorkNotes = (
  garments: readonly Garment[],
  spells: SpellsOfGarments,
): ReadonlyMap<string, readonly WorkNote[]> =>
  new Map(
    garments
      .map((garment) => [garment.id, workNotesFor(garment, spells.get(garment.id) ?? [])] as const)
      .filter(([, notes]) => notes.length > 0),
  );

export async function readWorkNotes(
  database: TillDatabase,
  garments: readonly Garment[],
): Promise<ReadonlyMap<string, readonly WorkNote[]>> {
  const garmentIds = garments.filter(mayNeedWork).map(({ id }) => id);
  // A new order is printed while the customer waits.
  if (garmentIds.length === 0) return new Map();
  return collectWorkNotes(garments, byGarment(await spellsOf(database, garmentIds).exec()));
}

const spellsOf = (database: TillDatabase, garmentIds: readonly string[]) =>
  database.designer_assignments.find({
    selector: { orderDetailId: { $in: garmentIds } },
    index: ["orderDetailId", "outcome"],
  });

const byGarment = (spells: readonly DesignerAssignment[]) => groupBy(spells, ({ orderDetailId }) => orderDetailId);
