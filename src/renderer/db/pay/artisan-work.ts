import { map, type Observable } from "rxjs";
import { promisedDateFor } from "#shared/business/workshop/trials.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type DayRange, instantBounds, isOverdue } from "#ui/db/workshop/garment-rows.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

const ARTISAN_SPELL_CEILING = 5000;

export interface ArtisanAtBranch extends Branch {
  readonly designerId: string;
}

interface ArtisanSpells {
  /** Newest end first. */
  readonly spells: readonly DesignerAssignment[];
  /** The period holds more spells than were read. */
  readonly capped: boolean;
}

interface HeldGarment extends GarmentWithOrder {
  readonly dueDate: BusinessDate | undefined;
  readonly overdue: boolean;
}

/** Includes a removed or inactive user. Emits `null` when there is none. */
export const artisanById$ = (database: TillDatabase, designerId: string) =>
  database.users.get$(designerId).pipe(map((user) => user ?? null));

/** The artisan's spells at the branch that ended in the period, whatever their outcome. */
export const artisanSpells$ = (
  database: TillDatabase,
  {
    brandId,
    storeId,
    designerId,
    zone,
    range,
  }: ArtisanAtBranch & { readonly zone: TradingZone; readonly range: DayRange },
): Observable<ArtisanSpells> =>
  database.designer_assignments
    .find({
      selector: { brandId, designerId, endedAt: instantBounds(range, zone) },
      index: ["brandId", "designerId", "endedAt"],
      sort: { endedAt: "desc" },
      limit: ARTISAN_SPELL_CEILING + 1,
    })
    .$.pipe(
      map((rows) => ({
        spells: rows.filter((spell) => spell.storeId === storeId),
        capped: rows.length > ARTISAN_SPELL_CEILING,
      })),
    );

/**
 * By garment id; `null` when the garment or its order is not at this branch. Garments are large, so ask only for the
 * rows on screen.
 */
export function spellSubjects$(
  database: TillDatabase,
  { brandId, storeId, garmentIds }: Branch & { readonly garmentIds: readonly string[] },
): Observable<ReadonlyMap<string, GarmentWithOrder | null>> {
  const garments = database.order_details.find({
    selector: { id: { $in: garmentIds }, brandId, storeId },
    index: ["brandId", "storeId", "status"],
  });
  return withOrders$(database, garments.$).pipe(
    map((subjects) => new Map(garmentIds.map((id) => [id, subjects.find(({ garment }) => garment.id === id) ?? null]))),
  );
}

/** Oldest first. A garment whose order is not on this till is left out. */
export function artisanHolding$(
  database: TillDatabase,
  { brandId, storeId, designerId, today }: ArtisanAtBranch & { readonly today: BusinessDate },
): Observable<readonly HeldGarment[]> {
  const garments = database.order_details.find({
    selector: { designerId, status: "with_designer", brandId, storeId },
    index: ["designerId", "status"],
    sort: { createdAt: "asc" },
  });
  return withOrders$(database, garments.$).pipe(
    map((rows) =>
      rows.map(({ garment, order }) => {
        const dueDate = promisedDateFor(garment, order);
        return { garment, order, dueDate, overdue: isOverdue({ dueDate }, today) };
      }),
    ),
  );
}
