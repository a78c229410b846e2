import { map, type Observable, of, switchMap } from "rxjs";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { instantsOf, type Period } from "#ui/db/pay/period.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

const ARTISAN_SPELL_CEILING = 5000;

export interface ArtisanAtBranch extends Branch {
  readonly designerId: string;
}

export interface ArtisanSpells {
  /** Newest end first. */
  readonly spells: readonly DesignerAssignment[];
  /** The period holds more spells than were read. */
  readonly capped: boolean;
}

/** `order` is absent when it is not on this till. */
export interface SpellSubject {
  readonly garment: OrderDetail;
  readonly order: Order | undefined;
}

export interface HeldGarment {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly dueDate: BusinessDate | undefined;
  readonly overdue: boolean;
}

/** Also a removed or inactive user. `null` when there is none. */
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
  }: ArtisanAtBranch & { readonly zone: TradingZone; readonly range: Period },
): Observable<ArtisanSpells> =>
  database.designer_assignments
    .find({
      selector: { brandId, designerId, endedAt: instantsOf(range, zone) },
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

/** By garment id; `null` for one that is not at this branch. Garments are large, so ask only for the rows on screen. */
export const spellSubjects$ = (
  database: TillDatabase,
  { brandId, storeId, garmentIds }: Branch & { readonly garmentIds: readonly string[] },
): Observable<ReadonlyMap<string, SpellSubject | null>> =>
  database.order_details.find({ selector: { id: { $in: garmentIds } } }).$.pipe(
    map((garments) => garments.filter((garment) => garment.brandId === brandId && garment.storeId === storeId)),
    switchMap((garments) => withOrders$(database, garments)),
    map((subjects) => new Map(garmentIds.map((id) => [id, subjects.find(({ garment }) => garment.id === id) ?? null]))),
  );

/** Oldest first. A garment whose order is not on this till is left out. */
export const artisanHolding$ = (
  database: TillDatabase,
  { brandId, storeId, designerId, today }: ArtisanAtBranch & { readonly today: BusinessDate },
): Observable<readonly HeldGarment[]> =>
  database.order_details
    .find({ selector: { designerId, status: "with_designer", brandId, storeId }, index: ["designerId", "status"] })
    .$.pipe(
      map((garments) => garments.toSorted((a, b) => compareInstants(a.createdAt, b.createdAt))),
      switchMap((garments) => withOrders$(database, garments)),
      map((rows) =>
        rows.flatMap(({ garment, order }) => {
          if (!order) return [];
          const dueDate = garment.promisedDeliveryDate ?? order.promisedDeliveryDate;
          return { garment, order, dueDate, overdue: dueDate !== undefined && dueDate < today };
        }),
      ),
    );

function withOrders$(database: TillDatabase, garments: readonly OrderDetail[]): Observable<SpellSubject[]> {
  if (garments.length === 0) return of([]);
  const orderIds = [...new Set(garments.map(({ orderId }) => orderId))];
  return database.orders.find({ selector: { id: { $in: orderIds } } }).$.pipe(
    map((orders) => {
      const byId = new Map(orders.map((order) => [order.id, order]));
      return garments.map((garment) => ({ garment, order: byId.get(garment.orderId) }));
    }),
  );
}
