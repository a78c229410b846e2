import { map, type Observable, switchMap } from "rxjs";
import { IN_SHOP_STATUSES, type InShopStatus } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { type Branch, keptForSession } from "#ui/db/branch-reads.ts";
import { type GarmentNarrowing, garmentTermSelector$ } from "#ui/db/orders/ticket-lookup.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type GarmentWithOrder, withOrders$ } from "#ui/db/workshop/with-orders.ts";

type Rows$ = Observable<readonly GarmentWithOrder[]>;

/**
 * The garments that are still in the shop are few, however old the shop is. They are read once, with their orders, and
 * then kept up to date for the session, so that a station opens and filters without reading again. One read for all
 * statuses, so that a garment that moves is in exactly one of them at any moment. The oldest first.
 */
const garmentsInShop$ = keptForSession((database, branch) => {
  const query = database.order_details.find({
    selector: { ...branch, status: { $in: IN_SHOP_STATUSES } },
    index: ["brandId", "storeId", "status"],
  });
  return withOrders$(database, query.$).pipe(map((rows) => rows.toSorted(oldestFirst)));
});

/** The oldest first. */
export const garmentsInStatuses$ = (database: TillDatabase, branch: Branch, statuses: readonly InShopStatus[]): Rows$ =>
  garmentsInShop$(database, branch).pipe(
    map((rows) => rows.filter(({ garment }) => (statuses as readonly string[]).includes(garment.status))),
  );

/**
 * The garments of some statuses that a search term means, the oldest first. An order number
 * brings the order's garments of every status.
 */
export const garmentsOfTerm$ = (
  database: TillDatabase,
  search: Branch & { readonly term: string },
  statuses: readonly InShopStatus[],
): Rows$ =>
  garmentTermSelector$(database, search).pipe(
    switchMap((narrowing) => {
      if (narrowing.kind === "ticket") return garmentsOfTicket$(database, search, narrowing);
      return garmentsInStatuses$(database, search, statuses).pipe(map((rows) => narrow(rows, narrowing)));
    }),
  );

export function garmentsOfTicket$(
  database: TillDatabase,
  { storeId }: Branch,
  { orderIds, detailNumber }: Extract<GarmentNarrowing, { kind: "ticket" }>,
): Rows$ {
  const selector = { orderId: { $in: orderIds }, storeId, ...(detailNumber !== undefined && { detailNumber }) };
  const garments$ = database.order_details.find({ selector, index: ["orderId", "detailNumber"] }).$;
  return withOrders$(database, garments$).pipe(map((rows) => rows.toSorted(oldestFirst)));
}

export function narrow(
  rows: readonly GarmentWithOrder[],
  narrowing: Exclude<GarmentNarrowing, { kind: "ticket" }>,
): readonly GarmentWithOrder[] {
  if (narrowing.kind === "all") return rows;
  const orderIds = new Set(narrowing.orderIds);
  const customerIds = new Set(narrowing.customerIds);
  return rows.filter(
    ({ order }) => orderIds.has(order.id) || customerIds.has(order.customerId) || narrowing.isOnTicket(order),
  );
}

/** Garments taken at the same instant are sorted by their number. */
const oldestFirst = ({ garment: a }: GarmentWithOrder, { garment: b }: GarmentWithOrder): number =>
  compareBy("createdAt", a, b) || compareBy("orderId", a, b) || a.detailNumber - b.detailNumber;

export const newestFirst = ({ garment: a }: GarmentWithOrder, { garment: b }: GarmentWithOrder): number =>
  compareBy("createdAt", b, a) || compareBy("orderId", b, a) || a.detailNumber - b.detailNumber;

const compareBy = (field: "createdAt" | "orderId", a: OrderDetail, b: OrderDetail): number =>
  a[field] < b[field] ? -1 : Number(a[field] > b[field]);
