import { combineLatest, defaultIfEmpty, map, type Observable, of, switchMap } from "rxjs";
import { type OrderNumberParts, parseOrderNumber } from "#shared/business/orders/order-number.ts";
import type { InShopStatus } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { withoutDirectionMarks } from "#shared/utils/text-folding.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { type GarmentNarrowing, garmentTermSelector$ } from "#ui/db/orders/ticket-lookup.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

/*
 * The garments that are still in the shop are few, however old the shop is. Each status is read once, with its orders,
 * and then kept up to date for the session, so that a station opens and filters without reading again.
 */

type Rows$ = Observable<readonly GarmentWithOrder[]>;

/** The oldest first. */
export const garmentsInStatus$ = (database: TillDatabase, branch: Branch, status: InShopStatus): Rows$ =>
  KEPT[status](database, branch);

/** The oldest first. */
export const garmentsInStatuses$ = (database: TillDatabase, branch: Branch, statuses: readonly InShopStatus[]): Rows$ =>
  combineLatest(statuses.map((status) => garmentsInStatus$(database, branch, status))).pipe(
    map((lists) => latestOfEach(lists.flat()).sort(oldestFirst)),
    defaultIfEmpty([]),
  );

/**
 * The garments of some statuses that a search term means, the oldest first. A ticket is read by its order's id and
 * brings its garments of every status.
 */
export const garmentsOfTerm$ = (
  database: TillDatabase,
  search: Branch & { readonly term: string },
  statuses: readonly InShopStatus[],
): Rows$ =>
  garmentTermSelector$(database, search).pipe(
    switchMap((narrowing) => {
      if (!narrowing) return of([]);
      if (ticketIn(search.term)) return garmentsOfTicket$(database, search, narrowing);
      return garmentsInStatuses$(database, search, statuses).pipe(map((rows) => narrow(rows, narrowing)));
    }),
  );

export const ticketIn = (term: string): OrderNumberParts | undefined =>
  parseOrderNumber(withoutDirectionMarks(term).trim());

function garmentsOfTicket$(database: TillDatabase, { storeId }: Branch, narrowing: GarmentNarrowing): Rows$ {
  const { orderIds = [], detailNumber } = narrowing;
  const selector = { orderId: { $in: orderIds }, storeId, ...(detailNumber !== undefined && { detailNumber }) };
  const garments$ = database.order_details.find({ selector, index: ["orderId", "detailNumber"] }).$;
  return withOrders$(database, garments$).pipe(map((rows) => rows.toSorted(oldestFirst)));
}

export function narrow(rows: readonly GarmentWithOrder[], { orderIds }: GarmentNarrowing): readonly GarmentWithOrder[] {
  if (!orderIds) return rows;
  const wanted = new Set(orderIds);
  return rows.filter(({ order }) => wanted.has(order.id));
}

const keptRead = (status: InShopStatus) =>
  keptForSession((database, branch) => {
    const query = database.order_details.find({
      selector: { ...branch, status },
      index: ["brandId", "storeId", "status"],
    });
    return withOrders$(database, query.$).pipe(map((rows) => rows.toSorted(oldestFirst)));
  });

const KEPT = {
  pending: keptRead("pending"),
  with_designer: keptRead("with_designer"),
  returned_from_designer: keptRead("returned_from_designer"),
  ready_for_delivery: keptRead("ready_for_delivery"),
};

/** A garment that changes status reaches its two lists one after the other, and is briefly in both or neither. */
export function latestOfEach(rows: readonly GarmentWithOrder[]): GarmentWithOrder[] {
  const byId = new Map<string, GarmentWithOrder>();
  for (const row of rows) {
    const other = byId.get(row.garment.id);
    if (!other || other.garment.version < row.garment.version) byId.set(row.garment.id, row);
  }
  return [...byId.values()];
}

/** Garments taken at the same instant are sorted in ticket order. */
export const oldestFirst = ({ garment: a }: GarmentWithOrder, { garment: b }: GarmentWithOrder): number =>
  compareBy("createdAt", a, b) || compareBy("orderId", a, b) || a.detailNumber - b.detailNumber;

export const newestFirst = ({ garment: a }: GarmentWithOrder, { garment: b }: GarmentWithOrder): number =>
  compareBy("createdAt", b, a) || compareBy("orderId", b, a) || a.detailNumber - b.detailNumber;

const compareBy = (field: "createdAt" | "orderId", a: OrderDetail, b: OrderDetail): number =>
  a[field] < b[field] ? -1 : Number(a[field] > b[field]);
